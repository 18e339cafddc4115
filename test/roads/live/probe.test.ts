/*
 * Enters a class with the probe package as its course-ware, waits until the page in the
 * course-ware's view has worked through its list, and expects that nothing on it is missing.
 */
import { expect, test, vi } from 'vitest';
import { schoolOfFile } from '@test/support/home';
import { patience, Pupil } from '../room/classes';
import { Lecture } from './lecture';
import { probePackage } from './probePackage';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

test('course-ware in a class gets what every web server and browser give to a page', async () => {
  const pupil = await Pupil.start(school);
  const lecture = await Lecture.enter(pupil, { packages: [await probePackage()] });
  const view = async () => (await pupil.rooms())[0]?.views.find(({ url }) => url.includes('/81_'));
  const { pageId } = await pupil.client.waitFor(view, patience);
  // `isDone` is set even if some items failed, so those appear by name in the comparison below.
  await pupil.client.waitFor(() => pupil.client.run(pageId, 'window.isDone'), patience);
  expect(await pupil.client.run(pageId, 'missing')).toEqual([]);
  await lecture.leave();
});
