import { expect, test } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { startTrialSchool } from '@test/support/trial/school';
import { Pupil } from './classes';

test.skipIf(!hasDisplay)('what the task bar still shows of a class that is over opens nothing', async () => {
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
  // The window serves again once its pages have ended; a class that begins before that gets a new one.
  const next = await visit(2);
  expect(next === left ? next : await visit(3)).toBe(left);
  await school.close();
});
