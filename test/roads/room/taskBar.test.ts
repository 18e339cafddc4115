import { expect, test } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { startTrialSchool } from '@test/support/trial/school';
import { Pupil } from './classes';

test.skipIf(!hasDisplay)('after a class, a click on its window in the task bar opens nothing', async () => {
  const school = await startTrialSchool();
  const display = await openDisplay();
  const pupil = await Pupil.start(school, display.name);
  const { client } = pupil;
  const visit = async (lessonId: number): Promise<string> => {
    await pupil.enter({ enter: pupil.roomUrl({ lessonId }) });
    const room = await pupil.inRoom(lessonId);
    await client.waitFor(() => display.activeWindow().width === 1280);
    const window = display.inFront();
    await pupil.leave(room);
    await pupil.atHome();
    await client.waitFor(() => display.activeWindow().width === 1078);
    return window;
  };
  const left = await visit(1);
  const home = display.inFront();
  display.bringBack(left);
  await client.waitFor(() => display.inFront() === home);
  // The next class uses the same window if its old pages have ended by then. Otherwise the class after that does.
  const next = await visit(2);
  expect(next === left ? next : await visit(3)).toBe(left);
  await school.close();
});
