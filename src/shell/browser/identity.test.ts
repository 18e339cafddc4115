import { PassThrough } from 'node:stream';
import { expect, test, vi } from 'vitest';
import { installApp, newOrigin } from './identity';
import { Pipe } from './pipe';

vi.mock('./patience', () => ({ HANGS_AFTER_MS: 10 }));

test.each([
  ['once', {}],
  ['again', { wasThere: true }],
] as const)('a browser that does not answer %s keeps the app, with all that pages have stored', async (_, noted) => {
  const [pipe, toBrowser, fromBrowser] = [new Pipe(), new PassThrough(), new PassThrough()];
  pipe.connect(toBrowser, fromBrowser);
  // It has come round when it gets another command.
  toBrowser.on('data', (command: Buffer) => {
    const { id } = JSON.parse(String(command).slice(0, -1)) as { id: number };
    if (id > 1) fromBrowser.write(`{"id":${id},"result":{}}\0`);
  });
  const app = { origin: newOrigin(), stamp: 'former', ...noted };
  const fresh = { origin: newOrigin(), stamp: 'present' };
  expect(await installApp(pipe, 'none', { ...app, isLost: true }, fresh)).toEqual(app);
});

test('a browser that does not answer at the very first start has no app', async () => {
  const installed = installApp(new Pipe(), 'none', null, { origin: newOrigin() });
  await expect(installed).rejects.toThrow('did not take the document');
});
