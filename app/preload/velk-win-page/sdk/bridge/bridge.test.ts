// Loads the SDK as a page does, with the user agents of its hosts.
import { JSDOM, VirtualConsole } from 'jsdom';
import { describe, expect, test, vi } from 'vitest';
import { sdkScript } from '@test/support/sdks';
import type { currentBuild, olderBuild } from './builds';
import type { RouteSwitcher } from './routeSwitcher';
import type { Params, Reply, SharedWindow } from './types';

const scripts = { current: await sdkScript('bridge/index'), older: await sdkScript('bridge/standalone') };

const DESKTOP = 'Mozilla/5.0 (Windows NT 6.1; WOW64) s_kyform_vc/100 s_kyform_vcname/1.0.0 appId/winkorvani';
const app = (system: string, version: string, os = '9.0') =>
  `Mozilla/5.0 (${system}) jsBridge_isNewJsBridge/1 jsBridge_vc/${version} jsBridge_os_version/${os}`;

interface Message {
  action: string;
  param?: Params;
  callbackKey?: string;
}

function open(userAgent: string, { url = 'https://www.korvani.test/page', native = true, before = '' } = {}) {
  const virtualConsole = new VirtualConsole();
  const { window } = new JSDOM('', { url, runScripts: 'outside-only', virtualConsole });
  Object.defineProperty(window.navigator, 'userAgent', { value: userAgent });
  const shared = window as unknown as SharedWindow;
  const sent: Message[] = [];
  const relayed = vi.fn<(action: string, params: Params, answer: (reply: unknown) => void) => void>();
  shared.h5PluginAction = relayed;
  if (native) shared.KRVJSBridge = { postMessage: (text) => void sent.push(JSON.parse(text) as Message) };
  window.eval(before);
  return {
    window,
    shared,
    sent,
    relayed,
    virtualConsole,
    frames: () => [...window.document.querySelectorAll('iframe')].map((frame) => frame.getAttribute('src')),
    reply: (reply: Reply) => shared.__jsBridge!.callback!({ callbackKey: sent.at(-1)?.callbackKey, ...reply }),
    current: () => (window.eval(scripts.current), shared.sdk as ReturnType<typeof currentBuild>),
    older: () => (window.eval(scripts.older), shared.HybridSdkCommon as ReturnType<typeof olderBuild>),
  };
}

const IPHONE = app('iPhone', '2.3.0');

describe('calls', () => {
  const key = { __callbackKey__: 'cbk_1' };
  test.each([
    [{ errcode: 200, data: { a: 1 } }, 'fulfilled', { a: 1, ...key }],
    [{ code: '200' }, 'fulfilled', { code: '200', ...key }],
    [{ code: 200, data: { callResult: false } }, 'rejected', { callResult: false, ...key }],
    [{ code: 200, data: { callResult: 0 } }, 'fulfilled', { callResult: 0, ...key }],
    [{ code: 404, data: { why: 'x' } }, 'rejected', { why: 'x', ...key }],
    [{ errcode: 404 }, 'rejected', { code: 404, ...key }],
    [{ code: 500, data: { a: 1 } }, 'fulfilled', { code: 500, data: { a: 1 }, ...key }],
  ])('the reply %j leaves the call %s', async (reply, status, result) => {
    const page = open(IPHONE);
    const callback = vi.fn();
    const call = page.current().login({ from: 'x' }, callback);
    expect(page.sent).toEqual([{ action: 'core_login', param: { from: 'x' }, callbackKey: 'cbk_1' }]);
    page.reply(reply);
    expect(await Promise.allSettled([call])).toEqual([
      { status, [status === 'rejected' ? 'reason' : 'value']: result },
    ]);
    expect(callback.mock.calls).toEqual([[result]]);
    expect(page.shared.__jsBridge!.callbackPool).toEqual({});
  });

  test.each([
    ['the desktop client', DESKTOP, 'https://www.korvani.test/', 'relay'],
    ['a plain browser', 'Mozilla/5.0 (X11)', 'https://www.korvani.test/', 'nowhere'],
    ['an app', IPHONE, 'https://www.korvani.test/', 'wendalhybrid://'],
    ['a development server', DESKTOP, 'http://localhost:8080/', '/hybridaction/'],
  ])('without a native object, %s has its own way', (_, agent, url, way) => {
    for (const build of ['current', 'older'] as const) {
      const page = open(agent, { url, native: false });
      void page[build]().hybrid('ask', { text: '你&' }, () => {});
      expect(page.relayed).toHaveBeenCalledTimes(Number(way === 'relay'));
      const frame = `${way}ask?data=%7B%22text%22%3A%22%E4%BD%A0%26%22%7D&__callback__=__cb__ask__`;
      expect(page.frames()).toEqual(way.includes('/') ? [expect.stringContaining(frame)] : []);
    }
  });

  test('an old Android is called through a frame, and answers through a global function, only once', async () => {
    const page = open(app('Android', '2.3.0', '4.1.2'));
    const call = page.current().netType();
    const name = page.frames()[0]!.split('__callback__=')[1];
    (page.shared[name] as (data: object) => void)({ type: 'wifi' });
    expect(await call).toEqual({ type: 'wifi' });
    expect([page.sent, name in page.shared]).toEqual([[], false]);
  });

  test('null stands for no parameters, and a parent may answer a call that has no callback', async () => {
    const page = open(DESKTOP, { native: false });
    page.relayed.mockImplementation((action, _params, answer) => answer({ action }));
    const sdk = page.current();
    expect(await sdk.hybrid('ask', null as never)).toEqual({ action: 'ask' });
    expect(() => sdk.onPagePullFresh().pullRefreshFinish()).not.toThrow();
  });

  test('an older copy that is loaded later does not take the answers of the current one', async () => {
    const page = open(IPHONE);
    const [current, older] = [page.current(), page.older()];
    const calls = [current.netType(), older.checkLogin()];
    for (const { action, callbackKey } of page.sent) page.reply({ callbackKey, code: 200, data: { action } });
    expect(await Promise.all(calls)).toMatchObject([{ action: 'core_netStatus' }, { action: 'core_isLogin' }]);
  });

  test('the older build reads events from the reply’s data, and leaves after the back dialog', async () => {
    const page = open(IPHONE);
    const sdk = page.older();
    const configured = sdk.windowConfig({ title: 't' });
    page.reply({ code: 200, data: { code: 200, data: { a: 1 } } });
    expect(await configured).toEqual({ a: 1 });
    page.reply({ code: 200, data: { res: true } });
    expect(page.sent.at(-1)).toEqual({ action: 'core_exit', param: { backWindow: 1 } });
    const [complete, notFound] = [vi.fn(), vi.fn()];
    sdk.audio({ complete, notFound });
    page.reply({ code: 404, data: { code: 202 } });
    expect([complete.mock.calls, notFound.mock.calls]).toEqual([[[{ code: 202 }]], [[{ code: 202 }]]]);
    void sdk.request({ url: '/a' });
    expect(page.sent.at(-1)?.param).toEqual({ type: 'post', url: '/a', params: {} });
  });

  test('audio callbacks hear every change of the playback', () => {
    const page = open(IPHONE);
    const heard: string[] = [];
    const names = ['success', 'complete', 'interrupt', 'error', 'notFound'];
    const handlers = Object.fromEntries(names.map((name) => [name, () => heard.push(name)]));
    page.current().audio({ data: { srcName: 'a.mp3' }, ...handlers });
    expect(page.sent[0].param).toEqual({ playStatus: 1, url: 'a.mp3', loop: 0, interrupt: 1 });
    for (const code of [200, 202, 403, 500, 404]) page.reply({ code: 200, data: { code } });
    expect(heard).toEqual(['success', 'complete', 'interrupt', 'error', 'error', 'notFound']);
  });

  test('a window’s configuration can be answered under two keys, once each', () => {
    const page = open(IPHONE);
    const [shareCallBack, dialogCallback, complaint] = [vi.fn(), vi.fn(), vi.fn()];
    page.virtualConsole.on('error', complaint);
    void page.current().windowConfig({ title: 't', shareCallBack, dialogCallback });
    page.reply({ code: 200, data: { result: 0 } });
    for (const _ of [1, 2]) page.reply({ callbackKey: 'core_windowConfig', code: 200, data: { res: true } });
    expect([shareCallBack, dialogCallback].map((one) => one.mock.calls.length)).toEqual([1, 1]);
    expect(complaint.mock.calls).toEqual([['没有找到callbackKey']]);
  });

  test('a request through the app is recorded for the debugging panels', async () => {
    const page = open(IPHONE);
    const updateRequest = vi.fn();
    page.shared.krvNativeProxyNetwork = { getUniqueID: () => 7, updateRequest };
    const call = page.current().request({ type: 'POST', url: '/a?b=%E4%BD%A0', params: { c: 1 }, headers: { X: '1' } });
    expect(page.sent[0].param?.headers).toEqual({ 'User-Agent': IPHONE, X: '1' });
    expect(page.shared.__nativeProxyRequests__?.cbk_1).toMatchObject({ method: 'post', status: 0 });
    page.reply({ code: 200, data: { errorTips: 'no network' } });
    await call;
    const asked = { url: '/a', getData: { b: '你' }, postData: { c: 1 } };
    expect(page.shared.__nativeProxyRequests__?.cbk_1).toMatchObject({ ...asked, id: 'cbk_1', status: 600 });
    expect(updateRequest).toHaveBeenLastCalledWith(
      7,
      expect.objectContaining({ ...asked, method: 'P:POST', status: 200 }),
    );
  });
});

test.each([
  ['setStorage', app('Android', '2.3.3'), false],
  ['setStorage', app('iPhone', '2.3.4'), true],
  ['goBack', app('Android', '2.3.0'), true],
  ['goBack', app('iPhone', '2.3.0'), false],
  ['request', app('Android', '2.3.0'), false],
  ['request', app('iPhone', '2.3.0'), true],
  ['openUrl', app('iPhone', '9.9.9'), false],
  [undefined, app('iPhone', '2.0.9'), false],
  [undefined, app('Android', '2.3.0', '4.1.2'), false],
  [undefined, 'iPhone KRV_jsbridge/1 jsBridge_vc/2.1.0', true],
  [undefined, DESKTOP, false],
])('the gate for %s under "%s" is %s', (operation, agent, isOpen) => {
  expect(open(agent).current().canUseCommon(operation)).toBe(isOpen);
});

describe('routes', () => {
  const key = 'krv://course/page/detail?id=1';
  const path = '/static/hy/course/detail.html?id=1';
  test.each([
    ['current', app('Android', '2.2.0'), { url: `x${key}` }, 'core_openUrl', { pageKey: key }],
    ['current', app('iPhone', '2.2.0'), { url: key, title: 't' }, 'core_openWindow', { pageUrl: path, title: 't' }],
    ['current', IPHONE, { url: 'https://a.test/b' }, 'core_openWindow', { pageUrl: 'https://a.test/b' }],
    ['older', IPHONE, { module: 'course', page: 'detail', params: '?id=1' }, 'core_openUrl', { pageKey: key }],
    [
      'older',
      app('iPhone', '2.0.0'),
      { module: 'course', page: 'detail', params: '?id=1' },
      'core_openWindow',
      { pageUrl: path },
    ],
  ] as const)('the %s build under "%s" opens %j', (build, agent, route, action, param) => {
    const page = open(agent);
    void page[build]().pageTo({ ...route });
    expect(page.sent).toMatchObject([{ action, param }]);
    expect(Object.keys(page.sent[0].param!).filter((name) => ['url', 'module', 'params'].includes(name))).toEqual([]);
  });

  test('a host’s cache is used only if the page’s query announces it', () => {
    const under = (query: string) => open(DESKTOP, { url: `https://a.test/${query}` }).current().transformCacheUrl;
    expect(under('?a=2&krvhost=1')('https://b.test/c')).toBe('krvhost://b.test/c');
    expect(under('?krvhost=11')('https://b.test/c')).toBe('https://b.test/c');
  });

  test('the older build keeps its table of routes when a fetch fails', async () => {
    const page = open(DESKTOP, { url: 'https://www.korvani.test/?__tips__=1' });
    const answers = [
      { status: 200, data: { a: 1 } },
      { status: 503, data: 'busy' },
    ];
    page.shared.axios = async () => answers.shift();
    page.older();
    const router = page.shared.__router__ as RouteSwitcher;
    const address = router.getRouteConfUrl()!;
    expect(address).toMatch(/\/route\/tips\/korvani\.json\?t=\d{8}$/);
    await router.storeRoutesMap(address);
    await expect(router.storeRoutesMap(address)).rejects.toThrow('failed with status: 503, data: "busy" ');
    expect(router.getStoredRoutes()).toEqual({ a: 1 });
  });
});

test('events go to their listeners, and events without a listener to the handler that was there before', () => {
  const page = open(DESKTOP, { before: 'var unheard = []; function NATIVE_CALLBACK(event) { unheard.push(event); }' });
  const sdk = page.current();
  const listener = vi.fn();
  const { remove } = sdk.onPageEnter(listener);
  sdk.remove('onPageActive');
  const event = { action_type: 'onPageActive', data: 1 };
  page.shared.NATIVE_CALLBACK!(event);
  remove();
  page.shared.NATIVE_CALLBACK!(event);
  expect([listener.mock.calls, page.shared.unheard]).toEqual([[[1]], [event]]);
});

test('the older build has fewer names, adds defaults, keeps callbacks, and pays only from version 210', async () => {
  expect(Object.keys(open(IPHONE).current())).toHaveLength(54);
  const page = open(app('iPhone', '2.0.0'));
  const sdk = page.older();
  expect(Object.keys(sdk)).toHaveLength(44);
  const callback = vi.fn();
  expect(sdk.hybrid('core_x', callback)).toBeUndefined();
  for (const _ of [1, 2]) page.reply({ errcode: 200 });
  expect(callback).toHaveBeenCalledTimes(2);
  void sdk.copyText({ content: 'a' });
  await expect(sdk.commonPay({})).rejects.toEqual({ code: 404, errcode: 404 });
  expect(page.sent).toEqual([
    { action: 'core_x', callbackKey: 'cbk_1' },
    { action: 'core_copyToClipboard', param: { content: 'a', hint: '' }, callbackKey: 'cbk_2' },
  ]);
});
