import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { displayServer } from './displayServer';

test('Wayland shows the windows only where no X server answers', async () => {
  const server = createServer((socket) => socket.end()).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const running = (server.address() as AddressInfo).port - 6000;
  const WAYLAND_DISPLAY = 'wayland-0';
  const cases = [
    [{ DISPLAY: `127.0.0.1:${running}.0`, WAYLAND_DISPLAY }, 'x11'],
    // A setting that is left over from another session.
    [{ DISPLAY: ':59999', WAYLAND_DISPLAY }, 'wayland'],
    [{ DISPLAY: 'nonsense', WAYLAND_DISPLAY }, 'wayland'],
    [{ WAYLAND_DISPLAY }, 'wayland'],
    [{ DISPLAY: ':59999' }, 'x11'],
  ] as const;
  expect(await Promise.all(cases.map(([env]) => displayServer(env)))).toEqual(cases.map(([, shown]) => shown));
});
