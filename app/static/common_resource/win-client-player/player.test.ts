// @vitest-environment jsdom
// Tests the whole page with a fake record player that notes its calls and reports when the test says so.
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ComponentPublicInstance } from 'vue';
import { marksOf } from './controls/marks';
import { readLesson, sourceOf } from './lesson/rooms';
import type { RecordPlayer } from './recordPlayer/RecordPlayer';
// Each test loads the page anew. These imports compile it beforehand, which takes too long for the first test.
import '@kit/widgets/chat';
import '@kit/widgets/update';
import './PlayerApp.vue';
import './VideoDialog.vue';

interface Message {
  method: string;
  parameters: Record<string, unknown>;
}

const LENGTH = 300;
const BROKEN = '该文件被损坏，请删除该文件并重新缓存';
const FINISHED = '本课程已播放完毕，恭喜你又完成了一次学习';

/**
 * `told` takes the object messages that are posted to embeds, `learning` the parsed text messages
 * of the logger. Both are emptied before each test, so counts and indexes begin at the page's
 * first message.
 */
let told: Message[];
let learning: Message[];

/**
 * Moves the fake clock and lets waiting promises settle. With 0 it serves to let the page render
 * before the document is read.
 */
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const page = (): string => document.body.textContent;
const last = (method: string) => told.findLast((message) => message.method === method)?.parameters;
const starts = () => told.filter(({ method }) => method === 'start_player').map(({ parameters }) => parameters);
const button = (label: string) => document.querySelector<HTMLElement>(`[aria-label=${label}]`)!;
const keep = (key: string, value: unknown): void => localStorage.setItem(key, JSON.stringify(value));
const kept = (key: string): unknown => JSON.parse(localStorage.getItem(key) ?? 'null');

/**
 * Speaks as the plug-in does: JSON text in a message event on the embed, which `hear` in
 * RecordPlayer reads.
 */
async function tell(callback: string, parameters: object): Promise<void> {
  const data = JSON.stringify({ callback, parameters });
  document.querySelector('#listener embed')!.dispatchEvent(new MessageEvent('message', { data }));
  await wait(0);
}
/**
 * The empty callback matches no branch of `hear`, so the report is handled by its type alone.
 */
const event = (type: string, more: object = {}) => tell('', { type, ...more });
const at = (dulation: number) => event('OnPlayerDulation', { dulation });

/** The plug-in reports that the video of the last start plays. */
async function plays(length = LENGTH): Promise<void> {
  // The answer clears `isStarting`. Before that, RecordPlayer drops reports of position and stop,
  // since they could belong to the previous video.
  await tell('abnormalHandler', { code: 0 });
  await event('OnPlayerMaxDulationTime', { max_dulation_time: length });
  await event('OnPlayerStart');
}

const room = (liveRoomId: number, liveStage: number) => ({
  liveRoomId,
  liveStage,
  liveRoomName: `第${liveStage}场`,
  path: `/kept/${liveRoomId}.m3u8`,
});

async function open({
  lesson = { path: '/kept/one.m3u8', liveRoomId: 7 },
  query = '',
  isSplit = false,
}: { lesson?: object; query?: string; isSplit?: boolean } = {}) {
  const offline = '&offinep=/elearning/course/local_videoplayer';
  // Set before the page is imported, so that the address is there when its modules first run. The
  // name decodes to "100%", which would throw a URIError if it were decoded a second time.
  history.replaceState(
    null,
    '',
    `/player?lessonId=12&lessonName=100%25&lessonVideo=%2Fkept%2Fone.m3u8${query}${offline}`,
  );
  keep('current_playback_cache', lesson);
  window.screenConfig = { screenSwitch: isSplit ? 1 : 0 };
  const places = ['js-player', 'js-avatar', 'js-chatroom', 'update-version'];
  document.body.innerHTML = places.map((id) => `<div id="${id}"></div>`).join('');
  // Without the reset, the import of main would return the module of the previous test and run
  // nothing.
  vi.resetModules();
  await import('./main');
  // Has to be imported after the reset as well, or it would be a registry other than the one the
  // new page has filled.
  const { request } = await import('@kit/widgets/base/registry');
  const view = request('win-client-player:widget/vod-player/vod-player') as ComponentPublicInstance;
  // Runs whether the test passes or fails, so no app stays mounted into the next test.
  onTestFinished(() => view.$.appContext.app.unmount());
  window.dispatchEvent(new Event('load'));
  await wait(0);
}

beforeEach(() => {
  // Comes before the page is opened, so that its timers and `Date.now()` follow the fake clock
  // from the start.
  vi.useFakeTimers();
  [told, learning] = [[], []];
  vi.stubGlobal('fetch', () => Promise.reject(new Error('no network')));
  // jsdom has no ResizeObserver. This one accepts the calls and never reports a size.
  vi.stubGlobal(
    'ResizeObserver',
    vi.fn(
      class {
        observe = vi.fn();
        disconnect = vi.fn();
      },
    ),
  );
  vi.spyOn(console, 'warn').mockReturnValue();
  // Placed on the prototype because the page creates its embeds itself. It must be configurable:
  // each test defines it again with a new function, which would otherwise throw.
  Object.defineProperty(HTMLEmbedElement.prototype, 'postMessage', {
    configurable: true,
    value(this: HTMLEmbedElement, message: Message | string) {
      // Commands to the player are objects and are noted for any embed. Text is noted just for the
      // logger; other text is ignored.
      if (typeof message === 'object') told.push(message);
      else if (this.type.endsWith('kpplogger')) learning.push(JSON.parse(message) as Message);
    },
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  localStorage.clear();
});

// A record of 14 seconds starts over, and 15 is resumed. A `signtime` of 20 wins over the record,
// while 10 is ignored. In the last row the whole lesson counts as played, so `position` tells
// where to resume.
test.for([
  [{ played: 14, totalTime: 300 }, '', 0],
  [{ played: 15, totalTime: 300 }, '', 15],
  [{ played: 200, totalTime: 300 }, '&signtime=20', 20],
  [{ played: 200, totalTime: 300 }, '&signtime=10', 200],
  // A room that has been watched starts from the beginning.
  [{ played: 298, totalTime: 300 }, '', 0],
  [{ played: 300, totalTime: 300, position: 200 }, '', 200],
] as const)('after %j%s a room starts at %d', async ([record, query, pos]) => {
  const others = Object.fromEntries(Array.from({ length: 20 }, (_, index) => [1000 + index, {}]));
  // The key joins lesson and room: lesson 12 and room 7 give 127. The twenty others belong to no
  // room of this lesson.
  keep('vod_player_record_list', { 127: record, ...others });
  await open({ query });
  expect(starts()).toMatchObject([{ pos, url: '/kept/one.m3u8', urlList: [], time_callback_spacing: 1000 }]);
  await plays();
  await at(60);
  // Objects list integer keys in ascending order, so 127 precedes 1000 to 1019 however they were
  // written. What is checked is that playing has dropped none of them.
  expect(Object.keys(kept('vod_player_record_list') as object)).toEqual(['127', ...Object.keys(others)]);
});

test('a lesson plays, too, if the school writes its lists as records and its numbers as text', () => {
  const stream = (name: string) => ({ 1: { 2: `https://school.test/${name}.m3u8` } });
  const files = {
    1: { liveRoomId: '6', liveStage: '2', url: stream('before') },
    3: { liveRoomId: '7', liveStage: '1', url: stream('class') },
  };
  keep('current_playback_cache', { files });
  const { rooms, first } = readLesson({ lessonId: '12', liveRoomId: null, isOffline: false })!;
  // The room of stage 1 comes first although it is listed second, and its stage is now a number.
  // The address is found two levels down in the nested record.
  expect([rooms.length, first.liveStage, sourceOf(first, false).url]).toEqual([2, 1, 'https://school.test/class.m3u8']);
});

test('a lesson that was watched whole stays so when it is watched again', async () => {
  keep('vod_player_record_list', { 127: { played: 298, totalTime: 300 } });
  await open();
  await plays();
  await at(60);
  // 298 of 300 already counts as whole, so `played` is filled up to 300 and the new place goes
  // into `position`. Writing 60 to `played` would make the lesson unwatched again.
  expect(kept('vod_player_record_list')).toEqual({ 127: { played: 300, totalTime: 300, position: 60 } });
});

const threeRooms = [room(5, 3), room(7, 1), room(6, 2)];

// A room in the address wins over the remembered one. Rooms 98 and 99 are not in the lesson, so
// the choice falls back to room 7, which has stage 1.
test.for([
  ['the class itself', {}, '', 7],
  ['the last room', { '12last': 6 }, '', 6],
  ['the room that is asked for', { '12last': 6 }, '&liveRoomId=5', 5],
  ['no room that the lesson lacks', { '12last': 99 }, '&liveRoomId=98', 7],
] as const)('a lesson of several rooms begins with %s', async ([, lastRooms, query, first]) => {
  keep('last_live_room_id_list', lastRooms);
  await open({ lesson: { files: threeRooms }, query, isSplit: true });
  expect(starts()).toMatchObject([{ url: `/kept/${first}.m3u8`, stream_w: 960, head_x: 960 }]);
  // Whatever led to the choice, the room that starts becomes the remembered one, even in place of
  // an unknown 99.
  expect(kept('last_live_room_id_list')).toEqual({ '12last': first });
});

test('the rooms follow one another, and only the end of the last is the end', async () => {
  keep('vod_player_record_list', { 125: { played: 100, totalTime: 300 } });
  // Room 8 has no path to play. The list below shows three rooms, so it is left out.
  const files = [...threeRooms, { ...room(8, 3), path: undefined }];
  // The second in the address belongs to the first room only.
  await open({ lesson: { files }, query: '&signtime=200', isSplit: true });
  expect(starts()).toMatchObject([{ pos: 200 }]);
  const { GLOBAL_VUE } = await import('@kit/widgets/base/bus');
  const inClass: number[] = [];
  GLOBAL_VUE.on('update_chat_record', (second) => inClass.push(second));
  await plays();
  expect(page()).toContain('点击下方按钮可以快速切换');
  document.querySelector<HTMLElement>('.room-select .current')!.click();
  await wait(0);
  expect([...document.querySelectorAll('.room-select li')].map((one) => one.textContent)).toEqual([
    '辅导第2场',
    '主讲第1场',
    '辅导第3场',
  ]);
  // A stop at 290 of 300 is not an end and starts nothing. At 298 it is one, and the next room
  // starts, at its own recorded 100 and not at the 200 of the address.
  await at(290);
  await event('OnPlayerStop');
  expect(starts()).toHaveLength(1);
  await at(298);
  await event('OnPlayerStop');
  expect(starts()[1]).toMatchObject({ url: '/kept/5.m3u8', pos: 100 });
  // Late reports about the last room must not count for this one.
  await at(299);
  await event('OnPlayerStop');
  expect([starts().length, page().includes(FINISHED)]).toEqual([2, false]);
  // This room lasts 200 seconds. A stop before its first position is no end either; the stop after
  // 199 is.
  await plays(200);
  await event('OnPlayerStop');
  expect(page()).not.toContain(FINISHED);
  await at(199);
  await event('OnPlayerStop');
  expect(page()).toContain(FINISHED);
  // Both records are filled up to the reported length, and the old total of 300 for room 5 gives
  // way to 200.
  const whole = { 125: { played: 200, totalTime: 200 }, 127: { played: 300, totalTime: 300 } };
  expect(kept('vod_player_record_list')).toEqual(whole);
  // The tutor's room must not replay the chat of the class.
  expect(inClass).toEqual([290, 298]);
  button('播放').click();
  expect(starts()[2]).toMatchObject({ url: '/kept/5.m3u8', pos: 0 });
});

test('a lesson that cannot start has not ended, and keeps its position', async () => {
  const records = { 127: { played: 100, totalTime: 300 } };
  keep('vod_player_record_list', records);
  await open();
  // Even a failed answer clears `isStarting`, so the stop that follows does reach the page and has
  // to be told apart from a real end.
  await tell('abnormalHandler', { code: 10001 });
  await event('OnPlayerStop');
  expect(page()).toContain(BROKEN);
  expect(page()).not.toContain(FINISHED);
  // A slow disk must not make the pupil delete the lesson.
  await event('OnError', { code: 10001, isSilent: true });
  expect([page().includes(BROKEN), page().includes('系统出现异常，请刷新重试')]).toEqual([false, true]);
  button('播放').click();
  document
    .querySelectorAll<HTMLElement>('.control-bar .tool')
    .forEach((one) => one.textContent === '刷新' && one.click());
  // One start each from opening the page, the play button and the refresh tool, all at the
  // recorded 100.
  expect(starts().map(({ pos }) => pos)).toEqual([100, 100, 100]);
  expect(kept('vod_player_record_list')).toEqual(records);
});

test('a lesson stays paused if the player reports a picture that it has shown just before', async () => {
  await open();
  await plays();
  button('暂停').click();
  await event('OnPlayerStart');
  await event('OnPlayerPause');
  // Finding this button is a check in itself: had the late start report turned the page back to
  // playing, the lookup would give null and the click would throw.
  button('播放').click();
  expect(told.at(-1)!.method).toBe('resume_player');
  await wait(0);
  expect(button('暂停')).not.toBeNull();
});

test('a picture that does not come back is told once, and the lesson goes on where it was', async () => {
  await open();
  await plays();
  await at(50);
  await event('OnBuffering');
  // 100 ms short of the five seconds after which the pupil is told. The start report cancels the
  // count, so the next 5000 ms stay quiet.
  await wait(4900);
  await event('OnPlayerStart');
  await wait(5000);
  expect(page()).not.toContain('请刷新重试');
  await event('OnBuffering');
  await wait(5000);
  expect(page()).toContain('系统出现异常，请刷新重试');
  button('播放').click();
  await wait(0);
  // The play button starts the video anew instead of resuming it, at the last reported position.
  expect([starts()[1].pos, page().includes('请刷新重试'), page().includes('加载中')]).toEqual([50, false, true]);
  await event('OnPlayerStart');
  expect(page()).not.toContain('加载中');
  // The cards return with the picture and are loaded again.
  const { GLOBAL_VUE } = await import('@kit/widgets/base/bus');
  for (let count = 0; count < 2; count++) GLOBAL_VUE.emit('get_exam_list', [{ startTime: 9 }]);
  await wait(0);
  expect(document.querySelectorAll('.mark')).toHaveLength(1);
});

const key = (type: 'keydown' | 'keyup', code: string, repeat = false) =>
  document.dispatchEvent(new KeyboardEvent(type, { code, repeat }));

test('a lesson that never plays is not watched, wherever the pupil seeks in it', async () => {
  await open();
  await tell('abnormalHandler', { code: 0 });
  await event('OnPlayerMaxDulationTime', { max_dulation_time: LENGTH });
  await event('OnError', { code: 10001 });
  // After the error there is no running video to move, so the seek leads to a second start.
  key('keydown', 'ArrowRight');
  key('keyup', 'ArrowRight');
  expect(starts()).toHaveLength(2);
  await tell('abnormalHandler', { code: 0 });
  // The answered start lets this position through RecordPlayer, but no `OnPlayerStart` has come,
  // so nothing may be recorded.
  await at(150);
  await event('OnError', { code: 10001 });
  expect(kept('vod_player_record_list')).toBeNull();
});

test('keys: a held arrow takes longer steps, and space is heard twice a second at most', async () => {
  await open();
  await plays();
  await at(100);
  for (const repeat of [false, true, true, true]) key('keydown', 'ArrowRight', repeat);
  key('keyup', 'ArrowRight');
  for (let count = 0; count < 12; count++) key('keydown', 'ArrowLeft', count > 0);
  key('keyup', 'ArrowLeft');
  const seeks = () => told.filter(({ method }) => method === 'seek').map(({ parameters }) => parameters.pos);
  // The first press moves by 10 and each repeat by 15: 100, 110, 125, 140, 155. Back from there it
  // goes 145, 130 and so on to 10, where a further step would give -5 and is held at 0.
  expect(seeks()).toEqual([110, 125, 140, 155, 145, 130, 115, 100, 85, 70, 55, 40, 25, 10, 0, 0]);

  const line = document.querySelector('.vod-line')!;
  // jsdom does no layout and reports a width of 0. With 1000 pixels for 300 seconds, pixel 10 is
  // second 3, and pixel 999 is 299.7, cut to 299.
  Object.defineProperty(line, 'clientWidth', { value: 1000 });
  // The last pixel is the last second, not the end.
  for (const clientX of [0, 10, 500, 999]) line.dispatchEvent(new MouseEvent('click', { bubbles: true, clientX }));
  expect(seeks().slice(-4)).toEqual([0, 3, 150, 299]);

  const toggles = () => told.filter(({ method }) => /pause|resume/.test(method)).map(({ method }) => method);
  // The pauses add up, so space is pressed at 0, 400 and 900 ms. The second press comes too early
  // and is ignored, as are the repeats.
  for (const pause of [0, 400, 500]) {
    await wait(pause);
    key('keydown', 'Space');
    key('keydown', 'Space', true);
    key('keyup', 'Space');
  }
  expect(toggles()).toEqual(['pause_player', 'resume_player']);
});

test('volume and speed are the pupil\u2019s own in every room, and muting is undone', async () => {
  localStorage.setItem('VOLUM_SIZE', '30');
  await open();
  await plays();
  expect(last('set_volumn')).toEqual({ volumn: 30 });
  button('静音').click();
  await wait(0);
  // Muting stores the 0 as well. The 30 survives in `prevVolume`, from which the next click takes
  // it.
  expect([last('set_volumn'), localStorage.getItem('VOLUM_SIZE')]).toEqual([{ volumn: 0 }, '0']);
  button('取消静音').click();
  expect(last('set_volumn')).toEqual({ volumn: 30 });
  button('倍速').click();
  await wait(0);
  document.querySelector<HTMLElement>('.speed li button')!.click();
  expect(last('set_speed')).toEqual({ speed: 2 });
});

test('only a picture that the pupil has asked for and that is written is offered', async () => {
  localStorage.setItem('cachePath', '/pictures/');
  await open();
  await plays();
  const { request } = await import('@kit/widgets/base/registry');
  const player = request('win-client-player:widget/common/player/player') as RecordPlayer;
  // Asked for by code and not by the pupil, so the page must stay silent even though the file is
  // written.
  const ofMark = player.snipping('/pictures/mark.jpg');
  await tell('getPicData', { code: 0, img_path: '/pictures/mark.jpg' });
  await ofMark;
  expect(page()).not.toContain('截图已保存');

  const shoot = () =>
    [...document.querySelectorAll<HTMLElement>('.tool')].find((one) => one.textContent === '截屏')!.click();
  const asked = () => told.filter(({ method }) => method === 'snipping').length;
  for (const code of [0, 1]) {
    shoot();
    shoot();
    await wait(300);
    await tell('getPicData', { code, img_path: last('snipping')!.img_path });
    expect(page().includes('截图已保存')).toBe(code === 0);
  }
  // The direct call and one for each round: a second click while a picture is awaited asks for
  // nothing.
  expect(asked()).toBe(3);
});

test('the tint for the eyes comes when the hand has waved, also in a window that is out of sight', async () => {
  const invokeMethod = vi.fn<(...call: unknown[]) => void>();
  const listeners = new Map<string, (answer: object) => void>();
  // `set` needs its map as receiver; unbound, it would throw when the page adds a listener.
  vi.stubGlobal('KCefClient', { invokeMethod, addEventListener: listeners.set.bind(listeners) });
  await open({ query: '&versionCode=69' });
  listeners.get('RetIsSupportEyepro')!({ IsSupport: true, EyeState: false });
  const icon = document.querySelector<HTMLElement>('.eye-protect-icon')!;
  const modes = () => invokeMethod.mock.calls.filter(([name]) => name === 'EyeproMode').map(([, ...mode]) => mode);
  icon.click();
  // Switching on is sent between 1.8 and 2 seconds after the click, switching off at once.
  await wait(1800);
  expect(modes()).toEqual([]);
  await wait(200);
  icon.click();
  expect(modes()).toEqual([[1, 1000, 255, 200, 150], [0]]);
});

test('the time that is spent watching is told in stretches', async () => {
  localStorage.setItem('win_student_userInfo', '{"uid":501}');
  await open();
  const begin = Date.now();
  await plays();
  await wait(400_000);
  await event('OnPlayerPause');
  await wait(400_000);
  // While the machine sleeps, its clock goes on and its timers do not.
  await event('OnPlayerResume');
  await wait(20_000);
  vi.setSystemTime(Date.now() + 3_600_000);
  await wait(10_000);
  // A wait for data begins a new stretch, and the time before it counts as well.
  await event('OnPlayerStart');
  await wait(4000);
  await event('OnPlayerPause');
  await wait(40_000);
  // A wait that the player reports again and again counts for a minute.
  await event('OnPlayerStart');
  for (let count = 0; count < 3; count++) {
    await event('OnBuffering');
    // The idle timer starts with the first report and is not renewed by the others. It fires after
    // 60 seconds, during the second round, so leaving the room later adds no report.
    await wait(40_000);
  }
  button('离开教室').click();
  // Parents precede their children in this list, so the last element with the text is the
  // innermost one.
  [...document.querySelectorAll<HTMLElement>('.quit-dialog-wrap.show *')]
    .findLast(({ textContent }) => textContent === '离开')!
    .click();
  expect(learning[0]).toEqual({ method: 'setUid', parameters: { uid: '501' } });
  // Offsets from `begin`. Two waits of 400 seconds give 800,000. Another 20 seconds and the hour
  // asleep give 4,420,000, and the first look at the clock comes 5 seconds later: there the old
  // stretch is closed at 820,000 and a new one begins.
  const [resumed, woken, playing, waiting] = [800_000, 4_425_000, 4_430_000, 4_474_000];
  const stretches = [
    [0, 180_000],
    [0, 360_000],
    [0, 400_000],
    [resumed, resumed + 20_000],
    [woken, playing],
    [playing, playing + 4000],
    [waiting, waiting + 60_000],
  ];
  expect(learning.slice(1).map(({ parameters }) => parameters.data)).toEqual(
    stretches.map(([from, to]) => ({ lessonId: '12', bt: begin + from, et: begin + to })),
  );
});

test.for([
  [11, '', []],
  [12, '当前版本过低，请升级后使用', [true]],
] as const)('told that the client lacks something, version %d offers "%s"', async ([version, text, asked]) => {
  const listeners = new Map<string, () => void>();
  const addEventListener = (name: string, listener: () => void) => listeners.set(name, listener);
  vi.stubGlobal('KCefClient', { invokeMethod: () => undefined, addEventListener });
  await open({ query: `&versionCode=${version}` });
  const { GLOBAL_VUE } = await import('@kit/widgets/base/bus');
  const checks: boolean[] = [];
  GLOBAL_VUE.on('checkUpdate', (installNow) => checks.push(installNow));
  // The optional calls let one body serve both rows, as version 11 shows no dialog to read or
  // click.
  listeners.get('MethodNotFound')?.();
  expect(document.querySelector('.quit-dialog-wrap.show .mainMsg')?.textContent ?? '').toBe(text);
  const links = [...document.querySelectorAll<HTMLElement>('.quit-dialog-wrap.show *')];
  links.findLast(({ textContent }) => textContent === '立即升级')?.click();
  expect([checks, document.querySelector('.quit-dialog-wrap.show')]).toEqual([asked, null]);
});

test('cards that lie close together share a mark', () => {
  const cards = [100, 150, 230, 400].map((startTime) => ({ startTime }));
  // 150 joins the mark at 100, which is 50 away. 230 is 80 beyond the nearest card and gets its
  // own.
  expect(marksOf(cards).map(({ startTime }) => startTime)).toEqual([100, 230, 400]);
  expect(marksOf([])).toEqual([]);
});
