import { expect, test } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { homeWindow, schoolOfFile } from '@test/support/home';
import { openRoom } from './openRoom';

const school = await schoolOfFile();

test('two fingers enlarge neither a class nor the home window, on a screen and on a touch pad', async () => {
  const { client, window, run, view } = await openRoom(school, '<p>Class</p><iframe src="/home"></iframe>');
  await view({ name: 'A', bounding: { x: 300, y: 0, width: 500, height: 500 } });
  const pinch = async (id: number, x: number): Promise<number[]> => [
    await client.do('pinch', { window: id, x, y: 250, on: 'screen' }),
    await client.do('pinch', { window: id, x, y: 250, on: 'pad' }),
  ];
  expect(await pinch(window, 500)).toEqual([1, 1]);

  // A page may have a rule of its own that allows it.
  await run('document.documentElement.style.touchAction = "manipulation"');
  await pinch(window, 100);
  await expect.poll(() => client.do('pinch', { window, x: 100, y: 250, on: 'pad' })).toBe(1);

  await run('void ZI2Dodeve.invokeMethod.exitClassRoom()');
  expect(await pinch((await homeWindow(client)).id, 300)).toEqual([1, 1]);
});

test.skipIf(!hasDisplay)(
  'the wheel enlarges no class while Ctrl is held, wherever mouse and keyboard are',
  async () => {
    const frame = (left: number, content: string): string =>
      `<iframe ${content} style="position: fixed; left: ${left}px; top: 400px; width: 200px; height: 200px"></iframe>`;
    const keeps = `<script>addEventListener('wheel', (event) => event.stopImmediatePropagation(), true)</script>`;
    const frames = frame(0, `src="data:text/html,${keeps}"`) + frame(300, 'sandbox srcdoc="no scripts"');
    const display = await openDisplay();
    const { run, view } = await openRoom(school, frames, { display: display.name });
    await view({ name: 'A', bounding: { x: 700, y: 0, width: 500, height: 300 } });
    const places = { page: [100, 100], stranger: [100, 500], sandbox: [400, 500], view: [800, 100] };
    for (const [keyboard, [x, y]] of Object.entries(places)) {
      display.click(x, y);
      for (const [mouse, at] of Object.entries(places)) {
        display.turnWheel(at[0], at[1]);
        expect([keyboard, mouse, await run('devicePixelRatio')]).toEqual([keyboard, mouse, 1]);
      }
      display.press('ctrl+plus');
    }
    expect(await run('devicePixelRatio')).toBe(1);
  },
);
