import { expect, test } from 'vitest';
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
