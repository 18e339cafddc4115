// However a class ends, the client says so once, and whatever belongs to the class ends with it.
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { hosts } from '@school/names';
import type { WindowInfo } from '@test/support/control';
import { ask, schoolOfFile } from '@test/support/home';
import { patience, Pupil } from './classes';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const RULES = '/tevconf/cloud/reqctrl';
const UPLOAD = '/uploader/v1/upload';
const { course, velkina, www } = hosts;

const school = await schoolOfFile();
/**
 * One client serves all tests, so each test has to bring the pupil back home with no class open.
 */
let pupil: Pupil;
/**
 * The length of the client's output when the current test began, so that ends leaves out the
 * classes of earlier tests.
 */
let seen = 0;

beforeAll(async () => {
  // In each class, these requests go to a host of its own.
  school.answer(RULES, ({ query }) => {
    // The host of a request thus tells whose rules are in force: velkina for lesson 1, course for
    // any other lesson, and the home page's own www when there are none.
    const cfg = [{ domain: query.lessonId === '1' ? velkina : course, patterns: ['/of-class/'] }];
    return { body: { errNo: 0, data: { cfg } } };
  });
  school.answer(
    { path: /^\/classroom\/(player|older)/ },
    { body: '<!doctype html><title>Older room</title><p>Lesson</p>' },
  );
  pupil = await Pupil.start(school);
  await pupil.client.run(pupil.home.pageId, `KCefClient.invokeMethod('Login', '13800002222', 7, 'cookie')`);
  // The keys 7 and 9 are the pupil who has just logged in and the lesson, and the kept lesson
  // below is entered with the same uid and id.
  await pupil.client.do('store', { set: { OFFLINE_CACHE_DATA: { 7: { 9: { id: 9, type: 2, url: '', status: 6 } } } } });
});
afterAll(() => school.close());
beforeEach(() => void (seen = pupil.client.output.length));

/**
 * Splitting gives one piece more than there are messages: two messages make three pieces, so the
 * result is 2.
 */
const ends = (): number => pupil.client.output.slice(seen).split('APP_GLOBAL_EVENTS: APP_CLASS_OVER').length - 1;

/** The host to which the home page's request goes. */
async function hostOf(request: string): Promise<string> {
  // The address has no host, so it goes to the home page's own unless rules send it elsewhere. The
  // request is then found by its path, so a test that asks repeatedly needs a new name each time.
  const path = `/of-class/${request}`;
  await pupil.client.run(pupil.home.pageId, `fetch('${path}').then(() => 0)`);
  return (await school.waitFor({ path })).host;
}

const lessonId = 1;
/**
 * For an AI class and a kept lesson, requests stay at www, so there the host alone cannot show
 * whether a class is on.
 */
const kinds: Record<string, { enter: () => Promise<unknown>; hostInClass: string }> = {
  'a live class': { enter: () => pupil.enter({ enter: pupil.roomUrl({ lessonId }) }), hostInClass: velkina },
  'an AI class': {
    enter: () => pupil.enter({ enter: pupil.roomUrl({ lessonId, ai: 1, isTeacher: 1 }) }),
    hostInClass: www,
  },
  'an older live class': {
    enter: () => pupil.enter(pupil.roomUrl({ lessonId }, '/classroom/older')),
    hostInClass: velkina,
  },
  'a recorded lesson': {
    enter: () => pupil.enter(pupil.roomUrl({ lessonId }, '/classroom/player')),
    hostInClass: velkina,
  },
  'a kept lesson': {
    enter: () => pupil.enter({ offline: true, url: 'file:///loading/index.html', uid: 7, id: 9 }),
    hostInClass: www,
  },
};

/** Waits until the class is the only visible window. */
const inClass = (): Promise<WindowInfo> =>
  pupil.client.waitFor(async () => {
    const [room, ...more] = (await pupil.client.windows()).filter(({ id }) => id !== pupil.home.id);
    return room?.visible && more.length === 0 && !(await pupil.isHomeVisible()) ? room : null;
  }, patience);

/**
 * Counts all windows and not only rooms as pupil.atHome does, because that goes by the address,
 * and a kept lesson's address does not look like a room's.
 */
const atHome = (): Promise<unknown> =>
  pupil.client.waitFor(
    async () => (await pupil.client.windows()).length === 1 && (await pupil.isHomeVisible()),
    patience,
  );

/**
 * Older rooms may lack ZI2Dodeve and then leave through KCefClient. The final 0 gives the call a
 * plain result whatever the client returns.
 */
const exit = `(window.ZI2Dodeve ? ZI2Dodeve.invokeMethod.exitClassRoom() : KCefClient.invokeMethod('ExitClassRoom'), 0)`;
const ways: Record<string, (room: WindowInfo) => Promise<unknown>> = {
  'its page leaves': ({ pageId }) => pupil.client.run(pageId, exit).catch(() => undefined),
  'the pupil closes its window': ({ id }) => pupil.client.do('cross', { window: id }),
  'its window crashes': ({ id }) => pupil.client.do('crash', { window: id }),
};
/**
 * Five kinds and three ways make 15 cases, and each one starts and ends at home.
 */
const cases = Object.keys(kinds).flatMap((kind) => Object.keys(ways).map((way) => [kind, way] as const));

test.each(cases)('%s is over once when %s, and its rules and logs go with it', async (kind, way) => {
  const { enter, hostInClass } = kinds[kind];
  await enter();
  const room = await inClass();
  // With keepalive, the request can outlive the page that sends it. It is addressed to www, so it
  // reaches the class's host only if the rules still hold while the page closes.
  const saves = `addEventListener('pagehide', () => void fetch('${school.url('www', '/of-class/last')}', { keepalive: true })); 0`;
  await pupil.client.run(room.pageId, saves);
  expect([await hostOf('in'), (await pupil.client.do('awake')).length, ends()]).toEqual([hostInClass, 1, 0]);
  await ways[way](room);
  await atHome();
  // The same three values as before the end, now turned round: no rules, nothing that keeps the
  // display awake, and exactly one message.
  expect([await hostOf('out'), (await pupil.client.do('awake')).length, ends()]).toEqual([www, 0, 1]);
  // What a page sends while it closes still belongs to its class.
  if (!way.includes('crash')) expect((await school.waitFor('/of-class/last')).host).toBe(hostInClass);
  await school.waitFor(UPLOAD);
  expect(school.requests.filter(({ path }) => path === UPLOAD)).toHaveLength(1);
});

/**
 * Each of these replaces the room's window by another one, while the lesson stays the same.
 */
const goOn: Record<string, (room: WindowInfo) => Promise<unknown>> = {
  'its page crashes': ({ pageId }) => pupil.client.do('crash', { page: pageId }),
  'it moves on to other pages': (room) => {
    const url = JSON.stringify(pupil.roomUrl({ lessonId, page: 'split' }));
    return pupil.ask(room, `invokeMethod.PCStageSwitch('BEFORE_CLASS_LIVE', { url: ${url} })`);
  },
  'it goes to another room': (room) => pupil.switchTo(room, { lessonId, room: 2 }),
};

test.each(Object.entries(goOn))('a class is not over when %s', async (_, act) => {
  await kinds['a live class'].enter();
  const { id, ...room } = await pupil.inRoom(lessonId);
  await act({ id, ...room });
  // The old window also has this lesson in its address, so inRoom could return it by mistake if
  // the test did not wait for it to go.
  await pupil.client.waitFor(async () => (await pupil.rooms()).every((other) => other.id !== id), patience);
  const next = await pupil.inRoom(lessonId);
  // The new window goes on with the same class: the rules still hold, the display is kept awake
  // once and not twice, and no end has been reported.
  expect([await hostOf('next'), (await pupil.client.do('awake')).length, ends()]).toEqual([velkina, 1, 0]);
  await pupil.leave(next);
  await atHome();
  expect([await hostOf('out'), ends()]).toEqual([www, 1]);
});

test.each(['a live class', 'an older live class', 'a recorded lesson'])(
  '%s whose page crashes every time is over once, behind a message',
  async (kind) => {
    const { client } = pupil;
    // The list may hold messages from before, so only a longer one shows that a new message has
    // come.
    const { length } = await client.do('dialogs');
    // Sets the answer before the first crash, so that it is ready when the message appears.
    await client.do('dialog', { answer: 0 });
    await kinds[kind].enter();
    await client.waitFor(async () => {
      // A class comes back in a new window after a crash, so each round crashes whatever rooms are
      // open by then, until the client gives up and shows its message.
      for (const { pageId } of await pupil.rooms()) await client.do('crash', { page: pageId });
      return (await client.do('dialogs')).length > length;
    }, patience);
    await atHome();
    expect([await hostOf('out'), (await client.do('awake')).length, ends()]).toEqual([www, 0, 1]);
  },
);

test.each(['a live class', 'an AI class', 'a recorded lesson', 'a kept lesson'])(
  '%s is over before the next class begins, which has its own rules',
  async (kind) => {
    await kinds[kind].enter();
    const first = await inClass();
    const next = { lessonId: 2 };
    // A switch to another lesson ends the class, unlike the switch to another room of the same
    // lesson in goOn.
    if (kind === 'a live class') await pupil.switchTo(first, next);
    else await pupil.enter({ enter: pupil.roomUrl(next) });
    const second = await pupil.inRoom(2);
    // The host course belongs to the rules of lesson 2. One end is reported by now, that of the
    // first class, and leaving the second makes it two.
    expect([await hostOf('next'), (await pupil.client.do('awake')).length, ends()]).toEqual([course, 1, 1]);
    await pupil.leave(second);
    await atHome();
    expect([await hostOf('out'), (await pupil.client.do('awake')).length, ends()]).toEqual([www, 0, 2]);
  },
);

const quick = ['a live class', 'an older live class', 'a kept lesson'];
test.each(quick)(
  '%s that opens while another class still closes has its own rules and keeps the display awake',
  async (kind) => {
    // All three rounds run in one test, so the ends add up: each round adds one for the class that
    // closes slowly and one for the class after it.
    for (const [n, last] of quick.entries()) {
      await kinds[last].enter();
      const { id, pageId } = await inClass();
      // Keeps the page busy for half a second while it closes, so that the next class opens before
      // the first one is quite gone.
      const saves = `addEventListener('pagehide', () => { for (const end = Date.now() + 500; Date.now() < end; ); }); 0`;
      await pupil.client.run(pageId, saves);
      await pupil.client.do('cross', { window: id });
      // Only then can the pupil ask for the next class. The page of the first one is still busy.
      await pupil.client.waitFor(() => pupil.isHomeVisible(), patience);
      await kinds[kind].enter();
      // The first window may still be there, and inClass could return it, so only a window with
      // another id counts.
      await pupil.client.waitFor(async () => (await inClass()).id !== id, patience);
      // With n = 2, two full rounds have left four ends and the slow class adds the fifth. The
      // late end of that class must not take away the rules of the new one or let the display
      // sleep.
      expect([await hostOf(`after-${n}`), (await pupil.client.do('awake')).length, ends()], last).toEqual([
        kinds[kind].hostInClass,
        1,
        2 * n + 1,
      ]);
      await pupil.client.do('cross', { window: (await inClass()).id });
      await atHome();
      expect(ends(), last).toBe(2 * n + 2);
    }
  },
);

test('a class that is refused during a kept lesson leaves no rules behind', async () => {
  const { client } = pupil;
  await kinds['a kept lesson'].enter();
  const { id } = await inClass();
  await kinds['an older live class'].enter();
  await client.waitFor(() => client.output.slice(seen).includes('当前打开教室请求被拒绝'));
  let asked = 0;
  // The refused class may have its rules for a moment, so this asks until they are gone. Each try
  // has a new name, or the school would find the request of an earlier one.
  await client.waitFor(async () => (await hostOf(`refused-${asked++}`)) === www);
  await client.do('cross', { window: id });
  await atHome();
  // Only the kept lesson counts as a class that ended; the refused one adds no message of its own.
  expect(ends()).toBe(1);
});

test('a class that has got its rules, but no window, is over, too', async () => {
  const { client } = pupil;
  // With these two room windows open, the live class below gets no window, although its rules have
  // already been fetched.
  const others = [await client.do('open', { url: school.url('course', '/classroom/older') })];
  others.push(await client.do('open', { url: school.url('course', '/classroom/older') }));
  await kinds['a live class'].enter();
  await client.waitFor(() => ends() === 1);
  expect(await hostOf('out')).toBe(www);
  for (const { id } of others) await client.do('close', { window: id });
  await atHome();
  // The two windows were opened directly and not entered as classes, so closing them reports no
  // further end.
  expect(ends()).toBe(1);
});

test('a refresh ends the rules of a class that nobody enters, but not of one that is about to open', async () => {
  const { client, home } = pupil;
  const refresh = async (): Promise<void> => {
    // The request gives no sign of when it is done, so the call after it, which does get an
    // answer, marks the end of the refresh.
    await client.run(home.pageId, `KCefClient.invokeMethod('RefreshCloudRules')`);
    // The client carries out the requests of a page in their order.
    await ask(client, home.pageId, 'RetIsNetWorkAlive', 'IsNetWorkAlive');
  };
  let asked = 0;
  // Asks for the rules again in each round until a request arrives at velkina, because a single
  // call may be ignored.
  await client.waitFor(async () => {
    // The client ignores this soon after it has fetched the rules of another class.
    const rules = `KCefClient.invokeMethod('GetCourseCloudReqCtrl', JSON.stringify({ lessonId: ${lessonId}, courseId: 1 }))`;
    await client.run(home.pageId, rules);
    return (await hostOf(`asked-${asked++}`)) === velkina;
  });
  await refresh();
  expect(await hostOf('refreshed')).toBe(www);

  // Between its rules and its window, a class waits for the service that knows the upgrades.
  let release = (): void => {};
  // The function given to a Promise runs at once, so release is already the real one when it is
  // called below.
  const isHeld = new Promise<void>((done) => (release = done));
  const undo = school.answer('/pellamui/switch/upgrade', () => isHeld.then(() => ({ body: { errNo: 0, data: {} } })));
  await kinds['a live class'].enter();
  // Once requests go to velkina, the class has its rules, but its window still waits for the held
  // answer. The refresh has to fall into this gap.
  await client.waitFor(async () => (await hostOf(`ready-${asked++}`)) === velkina);
  await refresh();
  expect(await hostOf('waiting')).toBe(velkina);
  release();
  const room = await pupil.inRoom(lessonId);
  await refresh();
  // The rules must also survive a refresh when the class is already open.
  expect(await hostOf('in')).toBe(velkina);
  await pupil.leave(room);
  await atHome();
  undo();
});
