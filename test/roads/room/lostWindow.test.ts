import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { startClient } from '@test/support/client';
import { hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { Pupil, patience } from './classes';

vi.setConfig({ testTimeout: 240_000 });

const school = await schoolOfFile();

/** Starts the client on a display, and waits until its home window is in front. */
async function startAtHome() {
  const display = await openDisplay({ panel: true });
  const pupil = await Pupil.start(school, display.name);
  const { client } = pupil;
  // Until the home window has come to the front, the launch window is there.
  await client.waitFor(() => display.activeWindow().width === 1078);
  const home = display.inFront();
  const enter = (): Promise<unknown> => pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  return { display, pupil, client, home, enter };
}

test.skipIf(!hasDisplay)('a class that has lost its window ends, and can be opened again', async () => {
  const { display, pupil, client, home, enter } = await startAtHome();

  // A person may close a window very early, even when the browser has only just made it.
  for (const ms of [0, 50, 150, 400, 1000]) {
    await enter();
    // On a busy desktop, the home window can come to the front once more before it is minimised.
    await client.waitFor(() => display.isMinimized(home) && display.inFront() !== home, patience);
    await pause(ms);
    display.press('alt+F4');
    await pupil.atHome();
    await client.waitFor(() => display.inFront() === home);
  }

  // The window's process ends: while the class opens, in the class, and at home.
  await enter();
  const { id } = await client.waitFor(async () => (await pupil.rooms())[0], patience);
  await client.do('crash', { window: id });
  await pupil.atHome();
  await enter();
  await client.do('crash', { window: (await pupil.inRoom(1)).id });
  await pupil.atHome();
  await enter();
  await pupil.leave(await pupil.inRoom(1));
  await pupil.atHome();
  await client.do('crash', { window: pupil.home.id });
  expect(await client.ended).toMatchObject({ code: 0, stderr: '' });
});

test.skipIf(!hasDisplay)('a second start of the client brings a minimised class back', async () => {
  const { display, pupil, client, home, enter } = await startAtHome();
  await enter();
  const { pageId } = await pupil.inRoom(1);
  await client.waitFor(() => display.inFront() !== home);
  const room = display.inFront();
  const ways = [async () => display.minimize(room), () => client.run(pageId, 'void ZI2Dodeve.invokeMethod.mini()')];
  for (const minimize of ways) {
    await minimize();
    await client.waitFor(() => display.isMinimized(room));
    const second = await startClient({ school, dataDir: client.dataDir });
    await second.ended;
    await client.waitFor(() => !display.isMinimized(room) && display.inFront() === room);
  }
});
