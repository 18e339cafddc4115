// When pages are closed, they save where the pupil was, and leave their class.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { type Client, startClient } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { wineLacks } from '@test/support/clientSystem';
import { hasDisplay, openDisplay } from '@test/support/display';
import { homeWindow, ownFolder, schoolOfFile } from '@test/support/home';
import { patience, Pupil } from './classes';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

/**
 * These are in the order in which a browser fires them. The order matters, because savedBy()
 * filters this list and its result is compared with the whole list.
 */
const LAST_EVENTS = ['beforeunload', 'pagehide', 'unload'];
const ALL = ['beforeBwClose', 'closeClassWindow', ...LAST_EVENTS];

/** At each of a page's last events, increases a number in the client's store and in the page's own storage. */
const saving = (name: string): string => `
  const save = (moment) => {
    const { localData } = window.ZI2Dodeve ?? KCefClient;
    const key = ${name} + '-' + moment;
    localData.set(key, (localData.get(key) ?? 0) + 1);
    localStorage.setItem(key, Number(localStorage.getItem(key)) + 1);
  };
  for (const moment of ${JSON.stringify(LAST_EVENTS)}) addEventListener(moment, () => save(moment));`;

// The page saves under its lessonId. Each handler saves before it leaves, so the moment is counted
// even if leaving closes the page at once. Leaving on pagehide as well covers the ways that give
// neither of the two earlier signals.
school.answer('/classroom/player', {
  body: `<!doctype html><title>Player</title><p>Lesson</p><script>
    ${saving(`new URLSearchParams(location.search).get('lessonId')`)}
    const { invokeMethod, invokeEmitOn } = ZI2Dodeve;
    const leave = () => invokeMethod.exitClassRoom();
    invokeMethod.beforeBwClose(() => (save('beforeBwClose'), leave()));
    invokeEmitOn.on('closeClassWindow', () => (save('closeClassWindow'), leave()));
    addEventListener('pagehide', leave);
  </script>`,
});

/**
 * The lessonId is used as a free label here: it becomes the first part of the keys under which the
 * page saves.
 */
const lesson = (pupil: Pupil, lessonId: string): string => pupil.roomUrl({ lessonId }, '/classroom/player');

/** Enters a class with a view. The two pages save under "NAME" and "NAME_view". */
async function enter(pupil: Pupil, name: string): Promise<WindowInfo> {
  await pupil.enter({ enter: lesson(pupil, name) });
  const room = await pupil.inRoom(name);
  // The view loads the same player page with its own label, so its counts do not mix with those of
  // the room's page.
  await pupil.ask(room, `bvManager.createBrowserView({ name: 'room', url: '${lesson(pupil, `${name}_view`)}' })`);
  await pupil.client.waitFor(async () => (await pupil.rooms())[0].views[0].title === 'Player');
  return room;
}

/** The events at which the page has saved exactly once, according to the store's file. */
async function savedBy(client: Client, name: string, moments = ALL): Promise<string[]> {
  // The file is read directly, which also works after the client has ended. A moment that was
  // saved twice has the count 2 and is left out, just like one that was never saved.
  const store = JSON.parse(await readFile(join(ownFolder(client), 'config.json'), 'utf8')) as Record<string, unknown>;
  return moments.filter((moment) => store[`${name}-${moment}`] === 1);
}

/**
 * The view is checked only for the three browser events; the two signals for closing are required
 * of the room's page alone.
 */
async function expectSaved(client: Client, name: string): Promise<void> {
  expect(await savedBy(client, name), name).toEqual(ALL);
  expect(await savedBy(client, `${name}_view`, LAST_EVENTS), name).toEqual(LAST_EVENTS);
}

test('on every way out of a class its pages can save, and the home page is told once that it has ended', async () => {
  const pupil = await Pupil.start(school);
  const { client, home } = pupil;
  // The final 0 gives run() a plain value as its result. The same is done wherever a listener is
  // added in this way.
  await client.run(home.pageId, `window.exits = 0; KCefClient.addEventListener('OnExitVideoShow', () => exits++); 0`);
  const ways: Record<string, (room: WindowInfo) => Promise<unknown>> = {
    call: (room) => pupil.leave(room),
    main: ({ id }) => client.do('close', { window: id }),
    cross: ({ id }) => client.do('cross', { window: id }),
  };
  // The name of each way is also the lesson's label, so every round counts from zero although all
  // rounds share one client and store. The exits are counted by the home page, which lives on, and
  // so must be set back.
  for (const [name, leave] of Object.entries(ways)) {
    await client.run(home.pageId, 'exits = 0');
    await leave(await enter(pupil, name));
    await pupil.atHome();
    await expectSaved(client, name);
    await expect.poll(() => client.run(home.pageId, 'exits')).toBe(1);
  }
});

test('the client waits for a closing page that asks the school first, and saves the answer', async () => {
  // The answer takes 200 ms, so the value can be stored only after the handler has returned. The
  // page must live, or its work must go on, until then.
  school.answer('/position', { body: { second: 42 }, delayMs: 200 });
  school.answer('/classroom/reporting', {
    body: `<!doctype html><h1>Lesson</h1><script>
      const report = (moment) => async () => {
        const { second } = await (await fetch('/position', { method: 'POST' })).json();
        ZI2Dodeve.localData.set(moment, second);
      };
      ZI2Dodeve.invokeEmitOn.on('closeClassWindow', report('told'));
      addEventListener('pagehide', report('hidden'));
    </script>`,
  });
  const pupil = await Pupil.start(school);
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }, '/classroom/reporting') });
  await pupil.leave(await pupil.inRoom(1));
  await pupil.atHome();
  // Both handlers ask the school separately, so both keys must hold the answer: one was started by
  // the message, the other while the page was being hidden.
  for (const get of ['told', 'hidden']) expect(await pupil.client.do('store', { get }), get).toBe(42);
});

test('a class that is replaced by the next can save first, and its exit does not end the next', async () => {
  const pupil = await Pupil.start(school);
  const room = await enter(pupil, 'first');
  // Watching starts before the switch, so that even a short appearance of the home page in between
  // is noticed.
  const seenHome = pupil.watchHome();
  // The option is turned into JSON here and once more below. The second time makes it a quoted
  // string in the code, because the method is given text and not an object.
  const option = JSON.stringify({ enter: lesson(pupil, 'second'), switchRoom: true });
  await pupil.ask(room, `invokeMethod.goClassRoom(${JSON.stringify(option)})`);
  const next = await pupil.inRoom('second');
  await expectSaved(pupil.client, 'first');
  // The next room has the same origin and can read what the first one left in localStorage. The
  // values there are strings, hence '1' and not 1.
  const counts = `${JSON.stringify(LAST_EVENTS)}.map((moment) => localStorage['first-' + moment])`;
  expect(await pupil.client.run(next.pageId, counts)).toEqual(['1', '1', '1']);
  // None of the second room's closing moments has happened, so the exit of the first has not been
  // taken for its own.
  expect(await savedBy(pupil.client, 'second')).toEqual([]);
  expect(seenHome()).toBe(false);
});

const ends: [string, (client: Client) => Promise<unknown>][] = [['quits', (client) => client.do('quit')]];
// Being ended by a signal is tested only where the system under test supports it.
if (!wineLacks('signals')) ends.push(['is ended by the system', (client) => client.kill('SIGTERM')]);

test.each(ends)('when the client %s, the class and the home page save; the next start finds it', async (_, end) => {
  const pupil = await Pupil.start(school);
  const { client, home } = pupil;
  // The block keeps the constant "save" out of the page's global scope. The inner quotes are
  // needed because saving() puts the name into the script as an expression.
  await client.run(home.pageId, `{ ${saving(`'home'`)} }`);
  await enter(pupil, 'last');
  await end(client);
  // The files are read only after the client has ended, so nothing can be written after the check.
  expect(await client.ended).toMatchObject({ code: 0 });
  await expectSaved(client, 'last');
  expect(await savedBy(client, 'home')).toEqual(LAST_EVENTS);

  // A second client with the same data folder shows that the page's own storage has reached the
  // disk, too, and not just the client's store.
  const later = await startClient({ school, dataDir: client.dataDir });
  expect(await later.run((await homeWindow(later)).pageId, `localStorage['home-unload']`)).toBe('1');
});

test('a page with the first page API can save and leave its class when its window is closed', async () => {
  const { client, home } = await Pupil.start(school);
  // The listener is added before the class is opened, so the end of the class cannot be missed.
  await client.run(home.pageId, `KCefClient.addEventListener('OnExitVideoShow', () => (window.isOver = true)); 0`);
  school.answer('/player', {
    body: `<!doctype html><script>
      ${saving(`'old'`)}
      addEventListener('unload', () => KCefClient.invokeMethod('ExitClassRoom'));
    </script>`,
  });
  // It takes a moment until the rules of a class are removed.
  const rules = `KCefClient.invokeMethod('GetCourseCloudReqCtrl', '{"lessonId":1,"courseId":1}')`;
  // The listener for the reply is added before the request is sent. Waiting for the reply makes
  // sure that the rules are there before the class window opens.
  await client.run(
    home.pageId,
    `new Promise((done) => (KCefClient.addEventListener('RetCourseCloudReqCtrl', done), ${rules}))`,
  );
  const player = await client.do('open', { url: school.url('course', '/player') }, patience);
  await client.do('cross', { window: player.id });
  await client.waitFor(() => client.run(home.pageId, 'window.isOver'));
  expect(await savedBy(client, 'old')).toEqual(LAST_EVENTS);
});

test.skipIf(!hasDisplay)('class and home window can save when the desktop closes them', async () => {
  const display = await openDisplay();
  const pupil = await Pupil.start(school, display.name);
  const { client, home } = pupil;
  await client.run(
    home.pageId,
    `{ ${saving(`'home'`)} }; KCefClient.invokeMethod('Login', '13800002222', 7, 'cookie')`,
  );
  await enter(pupil, 'desktop');
  // In this test, an active window 1280 wide is the class and one 1078 wide is the home window.
  // Keys go to the active window, so each key press has to wait for the right width.
  await client.waitFor(() => display.activeWindow().width === 1280);
  // The task bar can close the home window during a class, but the pupil needs it afterwards, so it stays. The browser
  // brings it to the front for a moment, in which the class would not get keys. The test waits until that is over.
  await client.run(home.pageId, `document.onvisibilitychange = () => { isBack = document.hidden }; isBack = false`);
  await client.do('cross', { window: home.id });
  await client.waitFor(() => client.run(home.pageId, 'isBack'));
  await client.waitFor(() => display.activeWindow().width === 1280);
  display.press('alt+F4');
  await pupil.atHome();
  await expectSaved(client, 'desktop');
  // The logs of a class that is closed by a key are sent, too.
  await school.waitFor('/uploader/v1/upload', patience);

  await client.waitFor(() => display.activeWindow().width === 1078);
  display.press('alt+F4');
  expect(await client.ended).toMatchObject({ code: 0 });
  // The home page's counts must be exactly 1, so the earlier attempt to close its window must not
  // have fired its last events.
  expect(await savedBy(client, 'home')).toEqual(LAST_EVENTS);
});

test.skipIf(!hasDisplay)('closing the home window while a class opens also ends the class', async () => {
  const display = await openDisplay();
  const pupil = await Pupil.start(school, display.name);
  await pupil.client.waitFor(() => display.activeWindow().width === 1078);
  // The class page is held back for five seconds. The key is pressed once the school has received
  // the request, and so falls into the time when the class is still opening.
  school.answer('/classroom/player', () => pause(5000).then(() => undefined));
  await pupil.enter({ enter: lesson(pupil, 'late') });
  await school.waitFor('/classroom/player', patience);
  display.press('alt+F4');
  expect(await pupil.client.ended).toMatchObject({ code: 0, stderr: '' });
});
