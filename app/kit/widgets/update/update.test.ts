// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type App, createApp, nextTick } from 'vue';
import { GLOBAL_VUE } from '../base/bus';
import UpdatePanel from './UpdatePanel.vue';

type Listener = (payload: object) => void;

const listeners = vi.hoisted(() => new Map<string, Listener>());
const invokeMethod = vi.hoisted(() => vi.fn<(name: string) => void>());
vi.hoisted(() => {
  const addEventListener = (name: string, listener: Listener) => listeners.set(name, listener);
  Object.assign(window, { IS_PLAYER: true, KCefClient: { invokeMethod, addEventListener } });
});

const posted = vi.fn<(message: string) => void>();
const ended = vi.fn();
GLOBAL_VUE.on('check-update-end', ended);
let offer: object;
let reports: number;
let place: string;
let app: App;

function open(): void {
  app = createApp(UpdatePanel);
  app.mount(document.body.appendChild(document.createElement('div')));
}

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(navigator, 'appVersion', 'get').mockReturnValue('5.0 (Windows NT 10.0; Win64; x64)');
  vi.stubGlobal('fetch', async (address: string) => {
    if (address.includes('updatereport')) reports++;
    return Response.json({ errNo: 0, data: offer });
  });
  Object.defineProperty(HTMLEmbedElement.prototype, 'postMessage', { configurable: true, value: posted });
  invokeMethod.mockImplementation((name) => name === 'startUpdate' && listeners.get('UpdateDir')!({ PATH: place }));
  reports = 0;
  place = '/next.exe';
  open();
});
afterEach(() => {
  app.unmount();
  document.body.replaceChildren();
  localStorage.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

const settle = () => new Promise((done) => setTimeout(done));
const shown = () => document.querySelector('section')?.textContent ?? '';
const canClose = () => document.querySelector('[aria-label=关闭]') !== null;
async function check(given: object, installNow = false): Promise<void> {
  offer = given;
  GLOBAL_VUE.emit('checkUpdate', installNow);
  await settle();
}
async function click(name: string): Promise<void> {
  const buttons = [...document.querySelectorAll('button')];
  buttons.find((one) => [one.textContent?.trim(), one.ariaLabel].includes(name))!.click();
  await nextTick();
}
const messages = () => posted.mock.calls.map(([text]) => JSON.parse(text) as { method: string; parameters: object });
async function hears(callback: string, parameters: object): Promise<void> {
  const data = JSON.stringify({ callback, parameters });
  document.querySelector('embed')!.dispatchEvent(new MessageEvent('message', { data }));
  await nextTick();
}

test.for<[offer: object, isShown: boolean, canClose: boolean]>([
  [{ taskId: 31, apkUrl: '' }, false, false],
  [{ taskId: '31', forceUp: 0 }, true, true],
  [{ apkUrl: '/a', forceUp: '0' }, true, true],
  [{ apkUrl: '/a', forceUp: 1 }, true, false],
  [{ apkUrl: '/a' }, true, false],
])('the offer %j is shown: %s, and may be closed: %s', async ([given, isShown, closes]) => {
  await check(given);
  expect([shown() !== '', canClose()]).toEqual([isShown, closes]);
  expect(ended).toHaveBeenCalledTimes(isShown ? 0 : 1);
});

test('an upgrade that the client cannot install is none, forced or not', async () => {
  place = '';
  await check({ apkUrl: '/a', forceUp: 1 }, true);
  expect([shown(), ended.mock.calls.length, posted.mock.calls]).toEqual(['', 1, []]);
});

test('installed at once only with an address; a failure is reported once, and the next try counts', async () => {
  await check({ taskId: '31', tipContent: '更快-#更稳' }, true);
  expect(shown()).toContain('1、更快2、更稳升级');
  expect(posted).not.toHaveBeenCalled();
  await check({ taskId: '31', apkUrl: '/a', md5: 'abc' }, true);
  expect(messages()).toMatchObject([
    { method: 'startDownload', parameters: { type: 0, id: '31', url: '/a', path: '/next.exe', md5: 'abc' } },
  ]);
  await hears('updateProgress', { current: 299, total: 300 });
  expect(shown()).toContain('99%');
  await hears('updateEnd', { result: 209 });
  await click('更新失败, 请重试下载');
  await hears('updateEnd', { result: 0 });
  expect([messages().length, reports, invokeMethod.mock.lastCall]).toEqual([2, 1, ['endUpdate']]);
});

test('an installer that the client does not run can be fetched anew, and keeps nobody from class', async () => {
  await check({ taskId: '31', apkUrl: '/a', forceUp: 1 }, true);
  vi.useFakeTimers();
  await hears('updateEnd', { result: 0 });
  await vi.advanceTimersByTimeAsync(20_000);
  await click('更新');
  await vi.advanceTimersByTimeAsync(10_000);
  await click('更新失败, 请重试下载');
  expect(messages().map(({ method }) => method)).toEqual(['startDownload', 'startDownload']);
  expect([reports, canClose()]).toEqual([0, false]);
  await hears('updateEnd', { result: 209 });
  await click('关闭');
  expect([shown(), ended.mock.calls.length]).toEqual(['', 1]);
});

test('closed, it stops its download, which is no failure', async () => {
  localStorage.setItem('DEVICE_IS_CHECKED', '1');
  await check({ taskId: '31', apkUrl: '/a', forceUp: false }, true);
  await click('关闭');
  expect(messages().at(-1)).toMatchObject({ method: 'stopDownload', parameters: { id: '31' } });
  await hears('updateEnd', { result: 200 });
  expect([shown(), reports, ended.mock.calls.length]).toEqual(['', 0, 0]);
});

test('a page that is no player looks for a newer client as soon as it knows this one, and after a login', async () => {
  app.unmount();
  const afterLogin: Record<string, () => void> = {};
  vi.stubGlobal('IS_PLAYER', undefined);
  vi.stubGlobal('afterLogin', afterLogin);
  open();
  offer = {};
  listeners.get('SystemInfo')!({});
  afterLogin.handleUpdate();
  await settle();
  expect(ended).toHaveBeenCalledTimes(2);
});
