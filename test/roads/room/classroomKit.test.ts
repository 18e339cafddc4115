// The pages of a class in real views: they open overlays, share their state, and leave together.
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { classPageScript } from '@test/support/classPageScript.mjs';
import type { ViewInfo } from '@test/support/control';
import { homeWindow, schoolOfFile, written } from '@test/support/home';
import { Person } from '@test/support/person';
import { expectPageFault } from '@test/support/tracks';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
// The pages ask for /kit.js in their body, so this answer has to be in place before the first view
// is opened.
school.answer('/kit.js', await classPageScript());
school.answer(/\/mix-room-live\//, {
  body: `<!doctype html><button onclick="clicks++">举手</button><script>clicks = 0</script><script src="/kit.js"></script>`,
});

let room: Room;
/** The main page of the class, which fills the window. */
let lead: number;
let whole: { x: number; y: number; width: number; height: number };

/**
 * Returns only when window.kit exists, so the callers can use the kit in their next call. The path
 * defaults to the name, and two views with different names can share one path, as the last test
 * does with "side".
 */
async function classPage(name: string, path = name, bounding?: object): Promise<number> {
  const page = await room.view({ name, url: school.url('course', `/mix-room-live/${path}`), bounding });
  await room.client.waitFor(() => room.client.run(page, 'Boolean(window.kit)'));
  return page;
}

// The window is measured first, because the main page is opened with exactly these bounds and
// later tests compare overlays with them.
beforeAll(async () => {
  room = await openRoom(school);
  whole = (await room.run('({ x: 0, y: 0, width: innerWidth, height: innerHeight })')) as typeof whole;
  lead = await classPage('room', 'room', whole);
});

const run = (page: number, code: string): Promise<unknown> => room.client.run(page, code);
/**
 * The added then() waits for the call and lets its errors through, but drops its result, so that
 * run() has no value to carry back. The default page is read at each call, after beforeAll has set
 * it.
 */
const open = (call: string, from = lead): Promise<unknown> => run(from, `kit.facade.${call}.then(() => {})`);

/**
 * Asks the view manager and not the screen, so views that exist but are hidden are listed as well.
 * The ids become string keys, which is how { [lead]: 'room' } can match.
 */
const names = async (): Promise<Record<string, string>> =>
  (await room.run('ZI2Dodeve.bvManager.getBrowserViews().then(({ data }) => Object.fromEntries(data))')) as Record<
    string,
    string
  >;

/** The visible overlays. */
const overlays = async (): Promise<ViewInfo[]> =>
  (await room.client.windows()).flatMap(({ views }) => views).filter(({ url }) => url.includes('common-ui'));

/**
 * The view is returned as it was when it first appeared, before its text was seen. Bounds that may
 * still change must be asked for again.
 */
async function showing(text: string): Promise<ViewInfo> {
  const view = await room.client.waitFor(async () => (await overlays())[0]);
  await new Person(room.client, view.pageId).sees(text);
  return view;
}

/** Checks that only the room's view is left, and that it gets clicks. */
async function classIsFree(): Promise<void> {
  // This compares all existing views, so an overlay that is merely hidden fails here, too. The
  // counter is then set back, since earlier checks have clicked the same button, and a single
  // click must give exactly 1.
  await expect.poll(names).toEqual({ [lead]: 'room' });
  await run(lead, 'clicks = 0');
  await new Person(room.client, lead).clicksAtOnce('举手');
  expect(await run(lead, 'clicks')).toBe(1);
}

/**
 * The extra properties come last, so they can replace the ones before them. With nothing added,
 * the text ends in a trailing comma, which an object literal allows.
 */
const dialog = (more = ''): string => `dialog({ useZI2Dodeve: false, title: 'T', msg: 'hello', ${more} })`;

test('a dialog has its own view until its opener closes it, and is not covered by a page in full screen', async () => {
  // Only a page that has the keyboard gets the full screen.
  await room.client.click(room.window, 4, 400);
  await run(lead, 'document.documentElement.requestFullscreen()');
  // The button's handler only keeps its done callback in the opener and does not call it. This
  // lets the test look at the time between the click and the closing.
  await open(dialog(`confirmBtn: { text: '好的', onClick: (done) => (window.done = done) }`));
  const { pageId } = await showing('hello');
  const { data } = (await room.run(`ZI2Dodeve.bvManager.getBrowserViewInfo({ id: ${pageId} })`)) as { data: object };
  expect(data).toMatchObject({ type: 'UIBV', name: expect.stringMatching(/^dialog_\d+$/) as string });
  // The bounds are polled with a fresh list, because the dialog may not have its final size when
  // it is first seen.
  await expect.poll(async () => (await overlays())[0].bounds).toEqual(whole);
  const person = new Person(room.client, pageId);
  await person.sees('T');
  await expect.poll(() => run(lead, 'document.fullscreenElement === null')).toBe(true);
  await person.clicks('好的');
  await room.client.waitFor(() => run(lead, 'Boolean(window.done)'));
  // The opener has heard of the click but has not called done() yet, so the dialog must still be
  // there.
  expect(await overlays()).toHaveLength(1);
  await run(lead, 'done()');
  await classIsFree();

  const beacon = await room.client.waitFor(() =>
    school.requests.find(({ path }) => path.endsWith('h5_autotrack_zhibo')),
  );
  expect(beacon.query).toMatchObject({ zpID: 'DAV-IVOR-OZA' });
});

test('the energy board follows another page’s store, folds and unfolds, and survives its opener', async () => {
  const energy = (groupName: string): string =>
    JSON.stringify({ data: { isFinish: 0, groupInfo: [{ groupId: 1, groupName, score: 30, totalScore: 100 }] } });
  const chat = await classPage('chat');
  // The main page subscribes before the board opens, so that it also runs the action that the chat
  // page sends later.
  await run(lead, `kit.subscribeStoreSync(['setEnergyData'])`);
  await open(`energyShow(${energy('松鼠队')})`, chat);
  const { pageId, bounds } = await showing('松鼠队');
  // The top edge is at 24 % of the window's height, rounded: a height of 700 would give 168.
  expect(bounds).toEqual({ x: 0, y: Math.round(whole.height * 0.24), width: 230, height: 300 });

  // replace() changes only the first "30", which is the score, as nothing before it in the JSON
  // contains these digits. The score grows from 30 to 45, and the board shows the gain of 15.
  await run(chat, `kit.syncStoreAction('setEnergyData', ${energy('松鼠队').replace('30', '45')})`);
  await showing('15');
  const toggles = () => Promise.all([lead, chat].map((page) => run(page, 'kit.classroomStore.state.energyDataToggle')));
  // The action has changed the store of the main page, which subscribed, and not that of the chat
  // page, which sent it.
  await expect.poll(toggles).toEqual([true, false]);

  await run(lead, `ZI2Dodeve.invokeEmitOn.emit('closeEnergyShow')`);
  await expect.poll(overlays).toEqual([]);
  // The board is no longer visible but its view still exists. The next energyShow therefore has to
  // bring back the same page id and bounds.
  expect((await names())[pageId]).toBe('COMMON_UI_RESIDENT_SINGLE_EnergyShow');
  await open(`energyShow(${energy('海豚队')})`, chat);
  expect(await showing('海豚队')).toMatchObject({ pageId, bounds });

  // The chat page opened the board. Once it is destroyed, the main page must still get the same
  // view.
  await room.run(`ZI2Dodeve.bvManager.destroyBrowserView({ id: ${chat} })`);
  await open(`energyShow(${energy('熊猫队')})`);
  expect(await showing('熊猫队')).toMatchObject({ pageId, bounds });
  // The board stays alive when it is folded, so it is removed by hand. Otherwise classIsFree()
  // would find a second view in the tests below.
  await room.run(`ZI2Dodeve.bvManager.destroyBrowserView({ id: ${pageId} })`);
});

test('a toast from a frame is shown by the page around it', async () => {
  await run(
    lead,
    `kit.facade.createCommonUiBv(); document.body.append(Object.assign(document.createElement('iframe'), { src: 'frame' }))`,
  );
  // The address "frame" is relative to the main page's, so it also matches the class page's answer
  // and loads its own kit. The frame has the same origin, which lets the main page reach into it.
  await room.client.waitFor(() => run(lead, 'Boolean(frames[0].kit)'));
  await run(lead, `frames[0].kit.$toast('框里的话')`);
  await expect.poll(() => written(room.client, /fe\.log$/)).toMatch(/\[toast\].*框里的话/);
  await run(lead, `document.querySelector('iframe').remove()`);
});

/**
 * Goes to the hub directly, so that a test can choose a kind and an address that the facade's own
 * calls would not give.
 */
const ownRequest = (kind: string, url = ''): string =>
  `commonUIHub.open('${kind}', { name: 'odd', params: {}, url: '${url}', bounding: ${JSON.stringify(whole)} })`;

test.each<[string, () => Promise<unknown>]>([
  ['an unknown kind', () => open(ownRequest('Fireworks'))],
  ['a page that is not the overlay page', () => open(ownRequest('Dialog', school.url('course', '/room')))],
  [
    'a page that does not come',
    () => {
      // Whatever answer() returns is run at the end of this case, so the dropped address does not
      // outlast it.
      onTestFinished(school.answer('/broken', { drop: true }));
      return open(ownRequest('Dialog', school.url('course', '/broken')));
    },
  ],
  [
    'an error in the overlay',
    async () => {
      // The fault is announced before it happens. It is thrown from a timer, so that it becomes an
      // error of the overlay and not of the run() call.
      expectPageFault('on purpose');
      await open('helpCenter()');
      await run((await showing('遇见问题')).pageId, `void setTimeout(() => { throw new Error('on purpose') })`);
    },
  ],
  [
    'a crash of its page',
    async () => {
      await open(dialog());
      await room.client.do('crash', { page: (await showing('hello')).pageId });
    },
  ],
  [
    'a reload of a dialog’s opener',
    async () => {
      await open(dialog());
      await showing('hello');
      // The mark disappears with the old document. A page that has the kit but not the mark must
      // be the reloaded one, so the wait cannot end too early.
      await run(lead, 'window.isOld = true; void setTimeout(() => location.reload())');
      await room.client.waitFor(() => run(lead, 'Boolean(window.kit && !window.isOld)'));
    },
  ],
])('after %s no view stays over the class', async (_, mishap) => {
  await mishap();
  await classIsFree();
});

test('before a change of room or an exit, all open pages can finish; no secrets are logged', async () => {
  await run(lead, `kit.CommonData.setStreamConf({ token: 'pssst-1234' }); kit.CommonData.getStreamConf()`);
  await run(lead, `kit.CommonData.setBaseData({ tel: '13800138000' }); kit.CommonData.getBaseData()`);
  await run(lead, `window.changes = 0; void kit.onEvent('canGoClassRoom', () => changes++)`);
  const [chat, quiz] = [await classPage('chat', 'side'), await classPage('quiz', 'side')];
  for (const page of [lead, chat, quiz]) {
    // Each task takes 50 ms. "end" is added before "plain", yet the log is expected to show
    // "plain" first, so the type decides the order and not the time of adding.
    const task = (name: string) =>
      `kit.classBeforeDestroy.add({ name: '${name}', type: '${name}', fn: () => new Promise((done) => setTimeout(done, 50)) })`;
    await run(page, `${task('end')}; ${task('plain')}; ZI2Dodeve.invokeMethod.isMax()`);
  }
  await run(chat, `ZI2Dodeve.invokeEmitOn.emit('classRoomBeforeDestroy', { autoClose: true, trigger: 'room-change' })`);
  await expect.poll(() => run(lead, 'changes')).toBe(1);

  // One page is gone before the second round, which must finish without it.
  await room.run(`ZI2Dodeve.bvManager.destroyBrowserView({ id: ${quiz} })`);
  // The timer lets run() return before the class, and this page with it, is closed.
  await run(chat, `void setTimeout(() => ZI2Dodeve.invokeEmitOn.emit('classRoomBeforeDestroy'))`);
  await homeWindow(room.client);

  await expect.poll(() => written(room.client, /fe\.log$/)).toContain('触发了exitClassRoom方法');
  const log = await written(room.client, /fe\.log$/);
  // Takes the view's name and the step from each matching log line, in the order of the log.
  const steps = [...log.matchAll(/【(\w+)】.*(plain 执行|end 执行|触发了exitClassRoom)/g)];
  const stepsOf = (view: string) => steps.filter((step) => step[1] === view).map((step) => step[2]);
  const round = ['plain 执行', 'end 执行'];
  // The change of room and the exit are one round each. The quiz page was there only for the
  // first, and only the main page leaves the class.
  expect(['room', 'chat', 'quiz'].map(stepsOf)).toEqual([
    [...round, ...round, '触发了exitClassRoom'],
    [...round, ...round],
    round,
  ]);
  expect(steps.at(-1)?.[2]).toBe('触发了exitClassRoom');
  // Proves that the base data did reach the log, so the check below does not pass merely because
  // nothing was written.
  expect(log).toContain('getBaseData 从端获取的值');
  expect(await written(room.client, /\.log$/)).not.toMatch(/pssst-1234|13800138000/);
});
