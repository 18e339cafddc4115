// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type App, createApp } from 'vue';
import type { GLOBAL_VUE } from '../base/bus';
import { formatMarkTime, type Mark } from './marks';
// Each test loads the widgets anew. This import compiles them beforehand, which takes too long for the first test.
import '.';

type Payload = Record<string, unknown>;
const listeners = new Map<string, (payload: Payload) => void>();
const invokeMethod = vi.fn<(name: string, ...args: unknown[]) => void>();

/** The fake school's answers, by the last part of the path, and the requests that it got. */
let answers: Record<string, unknown>;
let asked: [service: string, fields: Record<string, string>][];
/** The upload service's answer, which the client passes on. */
let uploaded: string | undefined;
let app: App;
let bus: typeof GLOBAL_VUE;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.resetModules();
  patience = 900;
  [answers, asked] = [{ videosignstatus: {}, addvideosign: {} }, []];
  uploaded = '{"errNo":0,"data":{"url":"/picture.jpg"}}';
  invokeMethod.mockReset().mockImplementation((name) => {
    if (name === 'StartUpload') setTimeout(() => listeners.get('RetUpload')!({ strResponse: uploaded }), 100);
  });
  const addEventListener = (name: string, listener: (payload: Payload) => void) => listeners.set(name, listener);
  Object.assign(window, { KCefClient: { invokeMethod, addEventListener }, PLAYER_TYPE: 2 });
  vi.spyOn(console, 'log').mockReturnValue();
  vi.stubGlobal('fetch', async (address: string) => {
    const { pathname, searchParams } = new URL(address, 'https://school.test');
    const service = pathname.split('/').at(-1)!;
    asked.push([service, Object.fromEntries(searchParams)]);
    const { errNo = 0, ...data } = answers[service] as { errNo?: number };
    return Response.json({ errNo, data });
  });
  localStorage.setItem('cachePath', 'C:\\pictures');
  document.body.innerHTML = '<div id="js-player"><div class="video-area"></div></div>';
  const { addMark } = await import('.');
  ({ GLOBAL_VUE: bus } = await import('../base/bus'));
  app = createApp(addMark());
  app.mount('.video-area');
});
afterEach(() => {
  app.unmount();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const pass = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);
const read = (selector: string) => document.querySelector<HTMLElement>(selector)?.textContent;
const panel = () => document.querySelector('[aria-label=标记]') !== null;
const button = (text: string) =>
  [...document.querySelectorAll<HTMLElement>('button, a')].find((one) => one.textContent?.trim() === text)!;
/** The marks that the school has received. */
const marks = (): Mark[] =>
  asked
    .filter(([service]) => service === 'addvideosign')
    .flatMap(([, { videoSign }]) => JSON.parse(videoSign) as Mark[]);
const deleted = () => invokeMethod.mock.calls.filter(([name]) => name === 'DeletePic').length;

/** How long the fake player takes to report its time and to write the picture. */
let patience: number;
const mark = (signtime = 12) =>
  bus.emit('showSign', {
    selector: '#listener',
    source: {
      getUtcTime: () => setTimeout(() => localStorage.setItem('signTime', String(signtime)), patience),
      snipping: () => new Promise((done) => setTimeout(done, patience)),
    },
  });

test('left alone, a mark goes without a label; its picture is deleted', async () => {
  mark();
  await pass(1000);
  expect([panel(), invokeMethod.mock.calls[0]]).toEqual([
    true,
    ['StartUpload', expect.stringMatching(/^C:\\pictures\\\d+\.jpg$/)],
  ]);
  await pass(5000);
  const pictures = { url: '/picture.jpg' };
  expect(marks()).toEqual([{ titletype: 0, title: '复习', pictures, signtime: 12, signtype: 0 }]);
  expect([panel(), deleted(), read('.live-toast')]).toEqual([false, 1, '标记成功']);
});

test('a label sends it at once, and the same label again takes that back', async () => {
  answers.addvideosign = { isFirstAdd: true };
  mark();
  await pass(1000);
  button('我没懂').click();
  button('我没懂').click();
  await pass(0);
  expect(marks().map(({ titletype }) => titletype)).toEqual([2, 0]);
  expect(read('.quit-dialog-wrap.show .mainMsg')).toBe('标记成功');
});

test('closed, it goes without a label, too, and its picture is deleted', async () => {
  mark();
  await pass(1000);
  document.querySelector<HTMLElement>('[aria-label=关闭]')!.click();
  await pass(6000);
  expect([panel(), marks().map(({ titletype }) => titletype), deleted()]).toEqual([false, [0], 1]);
});

test('two marks need five seconds between them, and the school has the last word', async () => {
  mark();
  await pass(3000);
  mark();
  await pass(0);
  expect(read('.live-toast')).toBe('过度频繁标记不利于复习哦');
  await pass(2001);
  mark(17);
  await pass(1000);
  // The first mark was still waiting for a label, so it was sent when the second was set.
  expect(marks().map(({ signtime }) => signtime)).toEqual([12]);
  expect(panel()).toBe(true);
  answers.videosignstatus = { isSignCountLimited: true };
  mark();
  await pass(0);
  expect(read('.live-toast')).toBe('为提高复习效率，每章节课程标记上限为20次哦');
});

test.for<[what: string, given: { uploaded?: string; time?: number; add?: object }]>([
  ['no answer to the upload', { uploaded: undefined }],
  ['a refused upload', { uploaded: '{"errNo":3,"data":{"url":"/a"}}' }],
  ['an upload without a picture', { uploaded: '{"errNo":0}' }],
  ['a player that does not tell its time', { time: 20_000 }],
  ['a refused mark', { add: { errNo: 5 } }],
])('%s is a failure, and the pupil can try again at once', async ([, given]) => {
  if ('uploaded' in given) ({ uploaded } = given);
  if (given.add) answers.addvideosign = given.add;
  if (given.time) patience = given.time;
  mark();
  const shown = () => read('.quit-dialog-wrap.show .mainMsg');
  for (let waited = 0; waited < 7000 && !shown(); waited += 100) await pass(100);
  expect([panel(), shown()]).toEqual([false, '标记失败']);
  expect(marks()).toHaveLength(given.add ? 1 : 0);
  [uploaded, patience] = ['{"errNo":0,"data":{"url":"/b"}}', 900];
  button('重试').click();
  await pass(1000);
  expect(panel()).toBe(true);
});

test('in class the client takes the picture; one that never comes does not hold up the next', async () => {
  app.unmount();
  const { addMark } = await import('.');
  app = createApp(addMark(), { islink: true });
  app.mount('.video-area');
  const shotScreen = vi.fn();
  const source = { shotScreen, getUtcTime: () => localStorage.setItem('signTime', '12') };
  bus.emit('showSign', { selector: '#teacher', source });
  await pass(5000);
  expect(read('.quit-dialog-wrap.show .mainMsg')).toBe('标记失败');
  shotScreen.mockImplementation(() =>
    listeners.get('RetScreenShot')!({ isScreenShotSuccess: 0, screenShotPath: '/mark.jpg' }),
  );
  button('重试').click();
  await pass(1000);
  expect([panel(), shotScreen.mock.lastCall, invokeMethod.mock.calls]).toEqual([
    true,
    ['#teacher'],
    [['StartUpload', '/mark.jpg']],
  ]);
});

test.for([
  [59, '00:59'],
  [60, '01:00'],
  [3600, '01:00:00'],
  [7205, '02:00:05'],
])('a mark at %d s is shown as %s', ([seconds, text]) => {
  expect(formatMarkTime(seconds as number)).toBe(text);
});

test('the list: each mark with its line down to the next; the last one gone, it closes by itself', async () => {
  const { markList } = await import('.');
  const sought = vi.fn();
  const list = createApp(markList(), { onHandleSeek: sought });
  list.mount(document.body.appendChild(document.createElement('div')));
  const signlist = [5, 65, 3605].map((signtime, titletype) => ({ signtime, titletype, pictures: { url: '/a' } }));
  Object.assign(answers, { videosignlesson: { signlist: [null, ...signlist] }, deletevideosign: {} });
  bus.emit('getVideoSignList', true);
  await pass(0);
  const rows = () => [...document.querySelectorAll('li')].map(({ style }) => style.height);
  expect(rows()).toEqual(['162px', '162px', '376px']);
  expect(document.querySelector('li:last-child header')?.textContent).toBe('01:00:05我没懂');
  document.querySelector<HTMLElement>('[aria-label=删除标记]')!.click();
  await pass(1);
  expect(button('删除')).toBeDefined();
  document.querySelector<HTMLElement>('[aria-label="从01:05播放"]')!.click();
  await pass(0);
  expect([sought.mock.lastCall, button('删除')]).toEqual([[65], undefined]);
  for (const left of [2, 1, 0]) {
    document.querySelector<HTMLElement>('[aria-label=删除标记]')!.click();
    await pass(0);
    button('删除').click();
    await pass(0);
    expect(rows()).toHaveLength(left);
  }
  expect(asked.at(-1)).toEqual(['deletevideosign', expect.objectContaining({ deleteSign: '[3605]' })]);
  const isShown = () => document.querySelector('.mark-list.shown') !== null;
  await pass(4999);
  expect(isShown()).toBe(true);
  await pass(1);
  expect(isShown()).toBe(false);

  // Two marks can be at the same second.
  answers.videosignlesson = { signlist: signlist.map((mark) => ({ ...mark, signtime: 5 })) };
  bus.emit('getVideoSignList', true);
  await pass(0);
  document.querySelector<HTMLElement>('[aria-label=删除标记]')!.click();
  await pass(0);
  button('删除').click();
  await pass(0);
  expect([...document.querySelectorAll('li header')].map((one) => one.textContent)).toEqual([
    '00:05很重要',
    '00:05我没懂',
  ]);
  list.unmount();
});
