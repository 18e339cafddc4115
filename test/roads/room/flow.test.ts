/*
 * Runs one real client against one trial school and checks how a pupil gets into, between and out
 * of rooms, including when pages crash or the school fails. The school and the pupil are started
 * once and shared, so the hook before each test closes leftover rooms, empties the list of
 * requests and notes how much the client has already written. A test usually enters by a room's
 * URL, waits until the room is there, acts on its page or window, and then waits for the home
 * window. Tests that change the school's answers must take the change back, or later tests would
 * meet it too.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Answer } from '@school/answers';
import type { School } from '@school/server';
import { hosts } from '@school/names';
import { startTrialSchool } from '@test/support/trial/school';
import { Pupil, type RoomQuery } from './classes';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/**
 * The client asks here before it opens a class. An answer with `errNo: 1` refuses the class,
 * whereas a missing or broken answer does not keep the pupil out.
 */
const RULES = '/tevconf/cloud/reqctrl';

let school: School;
let pupil: Pupil;
beforeAll(async () => {
  school = await startTrialSchool();
  pupil = await Pupil.start(school);
});
afterAll(() => school.close());

/**
 * Length of the client's output when the current test began. The output keeps growing over all
 * tests, so `story` reads only from this point on.
 */
let seen = 0;
// Rooms are closed first, so that the requests and output of their closing fall before the two
// marks and not into the next test.
beforeEach(async () => {
  await pupil.closeRooms();
  school.requests.length = 0;
  seen = pupil.client.output.length;
});

/** All events and stages since the test began, in order. */
const story = (): string[] =>
  [...pupil.client.output.slice(seen).matchAll(/"(?:APP_GLOBAL_EVENTS: (\w+)|PCStageSwitch","(\w+))"/g)].map(
    ([, event, stage]) => event ?? `stage ${stage}`,
  );

const enter = (query: RoomQuery, more = {}): Promise<unknown> => pupil.enter({ enter: pupil.roomUrl(query), ...more });

/**
 * Messages of the dialogs the client has shown. They may include those of earlier tests, so a
 * caller notes the count first and looks only at what lies beyond it.
 */
const boxes = async (): Promise<unknown[]> => (await pupil.client.do('dialogs')).map(({ message }) => message);

test('a pupil enters a class and leaves it', async () => {
  const { client, home } = pupil;
  // The listener has to be in place before the class is entered, since the exit event is sent once
  // and `heard` is read only afterwards.
  await client.run(
    home.pageId,
    `window.heard = [];
     KCefClient.addEventListener('OnExitVideoShow', (payload) => heard.push(payload));
     KCefClient.invokeMethod('Login', '13800002222', '2222', 'cookie')`,
  );
  await enter({ lessonId: 7 });
  const { query } = await school.waitFor({ path: RULES });
  // Values in a query are strings, so the number 7 comes back as '7'. The test itself gives no
  // `courseId`.
  expect(query).toMatchObject({ lessonId: '7', courseId: '1' });
  const room = await pupil.inRoom(7);
  expect(await client.do('awake')).toHaveLength(1);

  await pupil.leave(room);
  await pupil.atHome();
  const arg = { bwId: room.id, bvId: room.pageId };
  // The event reaches the home page some time after the window is back, hence the poll. It must
  // name the room's window and page, whose ids were taken while the room was open.
  await expect
    .poll(() => client.run(home.pageId, 'heard'))
    .toEqual([{ name: 'OnExitVideoShow', arg, fromid: home.id }]);
  expect(await client.do('awake')).toEqual([]);
  const upload = await school.waitFor({ path: '/uploader/v1/upload' }, 30_000);
  expect(upload.body.includes('exitClassRoom')).toBe(true);
  // The two filtered events may come at any point, or not at all. The others must match in exact
  // order, including the second 'APP_BEFORE_CLASS_EXIT'.
  expect(story().filter((step) => !['APP_INDEXED_LAUNCHED', 'APP_USER_LOGGED_IN'].includes(step))).toEqual([
    'APP_BEFORE_CLASS_ENTER',
    'STAGE_CHANGED',
    'APP_BEFORE_CLASS_EXIT',
    'stage EXIT_ROOM',
    'APP_BEFORE_CLASS_EXIT',
    'stage BEFORE_CLASS',
    'APP_CLASS_OVER',
    'APP_CLASS_EXITED',
    'STAGE_CHANGED',
  ]);
});

test('during a change of room the home window stays hidden and the display awake', async () => {
  const { client } = pupil;
  await enter({ lessonId: 1 });
  const first = await pupil.inRoom(1);
  const awake = await client.do('awake');
  // The watch starts before the first change and is read after the second, so it covers both.
  const seenHome = pupil.watchHome();

  await pupil.switchTo(first, { lessonId: 2 });
  const second = await pupil.inRoom(2);
  // A room that replaces another one asks for the rules again.
  const lessons = school.requests.filter(({ path }) => path === RULES).map(({ query }) => query.lessonId);
  expect(lessons).toEqual(['1', '2', '2']);

  // Moves on to the pages before class, which have another kind of window.
  const page = pupil.roomUrl({ lessonId: 3, page: 'split' });
  // The flow is registered before the page that belongs to its step 'next'. When the room later
  // reports 'init' as done, the client goes on to 'next' and opens lesson 3 there.
  await client.run(
    second.pageId,
    `ZI2Dodeve.invokeMethod.registerEnterRoomFlowConfig(['init', 'next'])
      .then(() => ZI2Dodeve.invokeMethod.registerEnterRoomPageConfig({ next: ${JSON.stringify(page)} }))`,
  );
  await pupil.ask(second, `invokeMethod.pageSwitch('init', '', { isSanLive: true })`);
  const third = await pupil.inRoom(3);
  expect(seenHome()).toBe(false);
  expect(await client.do('awake')).toEqual(awake);
  // The page may have changed its address before it closes its window.
  await client.run(
    third.pageId,
    `history.replaceState(null, '', '/classroom/after'); KCefClient.invokeMethod('VideoShowExit')`,
  );
  await pupil.atHome();
  expect(await client.do('awake')).toEqual([]);
});

test('the client itself can lead into a class: first page, download, room', async () => {
  const { client } = pupil;
  // Three different lessons show which stage is open: 11 is the first page, 12 the download and 13
  // the room. Reporting 'init' as ready leads from 11 to 12, and 'download' from 12 to 13.
  const [initUrl, downUrl, roomUrl] = ['11', '12', '13'].map((lessonId) => pupil.roomUrl({ lessonId }));
  await pupil.enter({ initUrl, downUrl, roomUrl });
  await pupil.ask(await pupil.inRoom(11), `invokeMethod.EV2ReadyPage('init')`);
  await pupil.ask(await pupil.inRoom(12), `invokeMethod.EV2ReadyPage('download')`);
  // The last stage is looked up among the views of the window. While there is no room, or no view
  // with a title yet, this gives undefined and the wait goes on.
  const view = await client.waitFor(async () => (await pupil.rooms())[0]?.views.find(({ title }) => title));
  expect(view.url).toContain('lessonId=13');
});

test.each(['the page of the window', 'the view "room"'])('a class is entered again when %s crashes', async (where) => {
  const { client } = pupil;
  await enter({ lessonId: 1 });
  // The school refuses another class, which must not affect the open one.
  const undo = school.answer({ path: RULES }, ({ query }) =>
    query.lessonId === '9' ? { body: { errNo: 1 } } : undefined,
  );
  const room = await pupil.inRoom(1);
  await pupil.switchTo(room, { lessonId: 9 });
  // The refusal must have been asked for before the crash. Otherwise the test would not show that
  // the open class survives it as the one to enter again.
  await school.waitFor((request) => request.path === RULES && request.query.lessonId === '9');
  // By default the window's own page is crashed. In the other case, the id of the new view takes
  // its place.
  let { pageId } = room;
  if (where.includes('view')) {
    const url = pupil.roomUrl({ lessonId: 1 }, '/classroom/view');
    await client.run(
      room.pageId,
      `ZI2Dodeve.bvManager.createBrowserView({ name: 'room', url: ${JSON.stringify(url)} })`,
    );
    pageId = (
      await client.waitFor(async () =>
        (await pupil.rooms())[0].views.find(({ title }) => title !== undefined && title !== null && true),
      )
    ).pageId;
    await client.waitFor(async () => client.run(pageId, 'document.readyState === "complete"'));
  }
  await client.do('crash', { page: pageId });
  // A new window id proves that the room was really replaced, and not just still listed.
  const again = await client.waitFor(async () => (await pupil.rooms()).find(({ id }) => id !== room.id), 60_000);
  undo();
  expect((await pupil.inRoom(1)).id).toBe(again.id);
  await pupil.leave(again);
  await pupil.atHome();
});

test('if a room’s page always crashes, the pupil gets a message, with the home window behind it', async () => {
  const { client } = pupil;
  const before = (await boxes()).length;
  // The answer is set beforehand, because the message appears at a moment the test does not
  // control.
  await client.do('dialog', { answer: 0 });
  await enter({ lessonId: 1 });
  // Ids of the windows already crashed. A crashed window can still be listed for a while, and
  // without this set it would be crashed and counted twice.
  const crashed = new Set<number>();
  await client.waitFor(async () => {
    const room = (await pupil.rooms()).find(({ id }) => !crashed.has(id));
    if (room) {
      await client.do('crash', { page: room.pageId });
      crashed.add(room.id);
    }
    return (await boxes()).length > before;
  }, 120_000);
  // The first room and three further attempts, after which the client gives up and shows its
  // message.
  expect(crashed.size).toBe(4);
  expect((await boxes()).slice(before)).toEqual(['直播间异常，请退出重新进入！']);
  await pupil.atHome();

  // The pupil may try again.
  await enter({ lessonId: 1 });
  await pupil.leave(await pupil.inRoom(1));
  await pupil.atHome();
});

test.each<[string, path: string, answer: object]>([
  ['refuses the rules of the next class', RULES, { body: { errNo: 1 } }],
  ['does not answer for the next class', '/classroom/room', { drop: true }],
  ['is down behind its gateway', '/classroom/room', { status: 502, body: '<h1>Bad Gateway</h1>' }],
])('the home window comes back when the school %s', async (_, path, answer) => {
  await enter({ lessonId: 1 });
  const room = await pupil.inRoom(1);
  let asked = 0;
  const undo = school.answer({ path }, ({ query }) => {
    // The first request for rules comes while the old room is still open, and is answered as usual.
    const isLate = path !== RULES || ++asked > 1;
    // Other lessons get the usual answer. For the rules, the first request makes `asked` 1 and
    // passes, and the second makes it 2 and gets the failure. For another path nothing is counted,
    // and the first request for lesson 2 already fails.
    return query.lessonId === '2' && isLate ? answer : undefined;
  });
  await pupil.client.do('dialog', { answer: 0 });
  await pupil.switchTo(room, { lessonId: 2 });
  await pupil.atHome();
  undo();
  expect(await pupil.client.do('awake')).toEqual([]);
});

// None of these answers is a refusal, so the class must open each time. The last one begins a body
// with '{' and never ends it, so the client has to stop waiting by itself.
test.each<[string, Answer]>([
  ['has none', { body: { errNo: 0, data: { cfg: null } } }],
  ['is down', { drop: true }],
  ['is down behind its gateway', { status: 502, body: '<h1>Bad Gateway</h1>' }],
  ['hangs', { body: '{', endless: true }],
])('a class is entered when the service for its rules %s', async (_, answer) => {
  // `school.answer` returns the function that takes the answer back. Handing it over here makes
  // that happen even if the test fails.
  onTestFinished(school.answer({ path: RULES }, answer));
  await enter({ lessonId: 1 });
  await pupil.leave(await pupil.inRoom(1));
  await pupil.atHome();
});

test('a class that the school refuses does not open, and the home page is told at once', async () => {
  onTestFinished(school.answer({ path: RULES }, { body: { errNo: 1 } }));
  const { client, home } = pupil;
  // The final 0 is the script's result, in place of whatever `on` returns.
  await client.run(home.pageId, `KCefClient.currentWindow.on('show', () => (window.isFree = true)); 0`);
  await enter({ lessonId: 1 });
  await client.waitFor(() => client.run(home.pageId, 'window.isFree'));
  expect([await pupil.rooms(), await pupil.isHomeVisible()]).toEqual([[], true]);
});

test('a room can be closed although its page floods the client and its views never load', async () => {
  const { client } = pupil;
  // The answer starts but never ends, so a view with this address stays in the middle of loading.
  const silent = school.answer({ host: hosts.course, path: '/classroom/silent' }, { body: 'x', endless: true });
  await enter({ lessonId: 1 });
  const room = await pupil.inRoom(1);
  const url = JSON.stringify(school.url('course', '/classroom/silent'));
  await pupil.ask(room, `bvManager.createBrowserView({ name: 'room', url: ${url} })`);
  await pupil.ask(room, `bvManager.createBrowserView({ name: 'other', url: ${url} })`);
  await client.waitFor(async () => (await pupil.rooms())[0].views.length === 2);
  const flood = `setInterval(() => {
    for (let n = 0; n < 2000; n++) ZI2Dodeve.invokeEmitOn.emit('flood', 'x'.repeat(100), 'mainProcess');
  })`;
  // `void` drops the timer's id. Each tick then sends 2000 messages of 100 characters to the main
  // process.
  await client.run(room.pageId, `void ${flood}`);
  await client.do('close', { window: room.id });
  await pupil.atHome();
  silent();
  // The home page must still answer after the flood.
  expect(await client.run(pupil.home.pageId, '1 + 1')).toBe(2);
});
