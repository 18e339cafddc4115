import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { patience, Pupil } from './classes';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

/** The pupil only listens, for longer than the screen stays on by itself. */
const LISTENS_MS = 6000;

test.skipIf(!hasDisplay)('the screen stays on during a class, and goes dark after it', async () => {
  const display = await openDisplay();
  const pupil = await Pupil.start(school, display.name);
  display.darkensAfter(3);
  await expect.poll(display.isDark).toBe(true);

  const lesson = pupil.roomUrl({ lessonId: 1 });
  // Older rooms are entered by their address alone.
  for (const door of [{ enter: lesson }, lesson]) {
    await pupil.enter(door);
    await pupil.client.waitFor(
      async () => (await pupil.rooms())[0]?.visible && !(await pupil.isHomeVisible()),
      patience,
    );
    display.wake();
    await pause(LISTENS_MS);
    expect(display.isDark()).toBe(false);
    await pupil.closeRooms();
    await expect.poll(display.isDark).toBe(true);
  }
});
