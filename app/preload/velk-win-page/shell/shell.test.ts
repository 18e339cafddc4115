// @vitest-environment jsdom
// Tests the shell with small pages and a fake client.
import { EventEmitter } from 'node:events';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createApp, defineComponent, h } from 'vue';
import { createMemoryHistory, createRouter, RouterView } from 'vue-router';

const host = new EventEmitter();
const invokeMethod = vi.fn<(...call: unknown[]) => void>();
const [addEventListener, removeEventListener] = [host.on.bind(host), host.off.bind(host)];
const kept = { id: '1', courseId: 1, lessonId: 22, path: '/kept/22.m3u8', current: 1, total: 1 };
class FileManager {
  getLectureTotalCache = (_: object, answer: (list: object) => void) =>
    answer({ code: 200, data: { fileList: [kept] } });
}
vi.stubGlobal('KCefClient', { invokeMethod, addEventListener, removeEventListener, currentWindow: host, FileManager });

const { $vd, fetchUserInfo } = vi.hoisted(() => ({
  $vd: { track: vi.fn(), pageShow: vi.fn(), pageHide: vi.fn(), config: vi.fn(), init: vi.fn() },
  fetchUserInfo: vi.fn(),
}));
vi.mock('../sdk/tracking', () => ({ tracking: $vd }));
vi.mock('./session', () => ({ fetchUserInfo }));

const { lessonDownloadManager } = await import('../cache/downloadManager');
const { default: FailedStart } = await import('./boot/FailedStart.vue');
const { useAppInfo, useCacheList, useEntryMask } = await import('./boot/rootDuties');
const { enterClassroom } = await import('./enterClassroom');
const { eventBus } = await import('./eventBus');
const { default: AppLayout } = await import('./layout/AppLayout.vue');
const { trackingPlugin } = await import('./monitoring/tracking');
const { onPageActive, onPageOffline } = await import('./pageHooks');
const { withBackStack } = await import('./router/backStack');
const { hasLostPage } = await import('./router/pageLoads');
const { appId, homeAppStore } = await import('./store');
const { winStorage } = await import('./winStorage');

const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const shown = (selector: string) => document.querySelector(selector)?.textContent.trim();
const calls = () => invokeMethod.mock.calls.map((call) => call.join(' '));

async function click(name: string): Promise<void> {
  const buttons = [...document.querySelectorAll('button')];
  buttons.find((one) => (one.getAttribute('aria-label') ?? one.textContent.trim()) === name)!.click();
  await pass();
}

/** What has happened to the pages. */
const told: string[] = [];

const page = (name: string) =>
  defineComponent(
    () => {
      told.push(`${name} made`);
      onPageActive(() => told.push(`${name} active`));
      onPageOffline((isOnline) => isOnline || told.push(`${name} offline`));
      return () => [h('article', name), h(RouterView)];
    },
    { name },
  );

async function start(at = '/') {
  const tab = (path: string) => ({ path, component: page(path), meta: { isTabPage: true, navPath: path } });
  const children = [
    ...['/program', '/study-center', '/my'].map(tab),
    { path: '/detail', component: page('detail'), children: [{ path: ':id', component: page('dialog') }] },
    { path: '/cache', component: page('Cache') },
  ];
  const history = createMemoryHistory();
  history.replace(at);
  const routes = [{ path: '/', name: 'layout', component: AppLayout, redirect: '/program', children }];
  const router = withBackStack(createRouter({ history, routes }));
  const app = createApp(() => h(RouterView)).use(router);
  const root = createApp({ setup: () => void [useAppInfo(), useEntryMask(), useCacheList()], render: () => null });
  for (const one of [root, app]) one.mount(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => [root, app].forEach((one) => one.unmount()));
  await pass();
  invokeMethod.mockClear();
  told.length = 0;
  return router;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  homeAppStore.dispatch('setIsLogin', null);
  homeAppStore.commit('setOsType', 'stuwin');
});
afterEach(async () => void (await vi.runAllTimersAsync()));

test('tabs replace each other on the back stack, other pages lie on top of them', async () => {
  const router = await start();
  await click('学习');
  await router.push('/detail');
  await router.push('/detail');
  expect(router.routeHistory).toEqual(['/study-center', '/detail', '/detail']);
  expect([shown('.left'), shown('nav')]).toEqual(['返回', undefined]);
  for (const next of ['detail', '/study-center', '/program', '/program']) {
    router.go(-1);
    await pass();
    expect(shown('article')).toBe(next);
  }
  expect(shown('[aria-selected=true]')).toBe('首页');
});

test('the client tells its id once, and it stays', async () => {
  await start();
  host.emit('RetGetAppInfo', { appId: 'winkorvani' });
  await pass(1000);
  expect(appId()).toBe('winkorvani');
});

test('a page that cannot be fetched says so, and the present one stays', async () => {
  const router = await start();
  onTestFinished(() => void (hasLostPage.value = false));
  router.addRoute({ path: '/lost', component: () => Promise.reject(new Error('no such module')) });
  window._loading = true;
  await router.push('/lost');
  expect([shown('.toast'), shown('article')]).toEqual(['哎呀，加载失败了，刷新试一下吧～', '/program']);
  expect([window._loading, hasLostPage.value]).toEqual([false, true]);
});

test('a page whose scripts take long shows the mask, and after 20 s what helps', async () => {
  const router = await start();
  onTestFinished(() => void (hasLostPage.value = false));
  let arrive = (_: ReturnType<typeof page>): void => undefined;
  const scripts = new Promise<ReturnType<typeof page>>((done) => (arrive = done));
  router.addRoute('layout', { path: '/slow', component: () => scripts });
  void router.push('/slow');
  await pass(1000);
  expect([window._loading, shown('.toast')]).toEqual([true, undefined]);
  await click('我的');
  expect([window._loading, shown('article')]).toEqual([false, '/my']);
  void router.push('/slow');
  await pass(20_000);
  expect([window._loading, shown('.toast'), hasLostPage.value]).toEqual([
    false,
    '哎呀，加载失败了，刷新试一下吧～',
    true,
  ]);
  // A second press does not put the page on the stack twice, and it still opens.
  void router.push('/slow');
  await pass(1000);
  expect(window._loading).toBe(true);
  arrive(page('slow'));
  await pass();
  expect([window._loading, shown('article')]).toEqual([false, 'slow']);
  await click('返回');
  expect(shown('article')).toBe('/my');
});

test('while the first page does not come, the window has its buttons', async () => {
  let arrive = (): void => undefined;
  const scripts = new Promise<ReturnType<typeof page>>((done) => (arrive = () => done(page('first'))));
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: () => scripts }] });
  const app = createApp(() => [h(RouterView), h(FailedStart)]).use(router);
  app.mount(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => app.unmount());
  const seen = () => [document.querySelector('[aria-label=退出]') !== null, shown('main, .empty-state .text')];
  expect(seen()).toEqual([false, undefined]);
  await pass(1000);
  expect(seen()).toEqual([true, '正在加载中...']);
  await pass(19_000);
  expect(seen()).toEqual([true, '哎呀，加载失败了，刷新试一下吧']);
  arrive();
  await pass();
  expect([...seen(), shown('article')]).toEqual([false, undefined, 'first']);
});

test('a page that is loaded in the middle of the application is on the back stack', async () => {
  const router = await start('/detail?courseId=1');
  await router.reopenTopRoute();
  expect(shown('article')).toBe('detail');
  await click('返回');
  expect(shown('article')).toBe('/program');
});

test('kept pages hear about the network always, but about the pupil’s return only while shown', async () => {
  const router = await start();
  for (const path of ['/cache', '/my', '/cache', '/program']) await router.push(path).then(() => pass());
  expect(told.splice(0)).toEqual(['Cache made', '/my made', 'Cache made', '/program active']);
  eventBus.$emit('closeIframe');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(told.splice(0)).toEqual(['/program active', '/program active']);
  const network = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  for (const _ of [1, 2]) window.dispatchEvent(new Event('offline'));
  network.mockRestore();
  expect(told).toEqual(['/program offline', '/my offline']);
});

test('refreshing throws all pages away, twice a second at most, and its mask does not stay', async () => {
  await start();
  await click('我的');
  for (const _ of [1, 2, 3]) await click('刷新页面');
  expect([window._loading, shown('.loading-mask')]).toEqual([true, '正在加载中...']);
  await pass(1000);
  await click('首页');
  expect(told).toEqual(['/my made', '/my made', '/my made', '/program made']);
  expect(calls()).toEqual(['RefreshCloudRules', 'RefreshCloudRules']);
  expect(fetchUserInfo).toHaveBeenCalledTimes(2);
  await pass(9999);
  expect(window._loading).toBe(true);
  await pass(1);
  expect(window._loading).toBe(false);
});

test('the header of macOS has a back button that only works where there is a way back', async () => {
  homeAppStore.commit('setOsType', 'macos');
  const router = await start();
  await click('我的');
  await click('返回');
  await router.push('/detail');
  await click('返回');
  expect(shown('article')).toBe('/my');
  for (const name of ['退出', '最小化', '最大化']) await click(name);
  expect(calls()).toEqual(['ExitStudentInfo', 'Mini', 'Max']);
});

test('the header of macOS has no window buttons where the browser draws its own', async () => {
  document.documentElement.style.setProperty('--window-buttons-left', '78px');
  onTestFinished(() => document.documentElement.removeAttribute('style'));
  homeAppStore.commit('setOsType', 'macos');
  await start();
  expect(document.querySelectorAll('.win-header [aria-label=退出], .win-header [aria-label=返回]')).toHaveLength(1);
});

test('each routed component that is entered is a page view, a change of parameters is none', async () => {
  const router = await start();
  trackingPlugin(router, { useRouterPlugin: true });
  for (const path of ['/detail/1', '/detail/2', '/detail', '/my', '/my']) await router.push(path);
  expect($vd.pageHide.mock.calls.flat()).toEqual(['/program', '/program', '/detail']);
  expect($vd.pageShow.mock.calls.flat()).toEqual(['/detail/:id', '/detail/:id', '/my']);
});

test('the application’s id is the default after a second, and the client’s whenever it comes', async () => {
  await start();
  await pass(1000);
  expect(homeAppStore.getters).toMatchObject({ appInfo: { appId: 'velkinora' }, isTamselOnline: false });
  host.emit('RetGetAppInfo', { appId: 'rovoduzuz' });
  expect(homeAppStore.getters).toMatchObject({ appInfo: { appId: 'rovoduzuz' }, isTamselOnline: true });
});

test('one answer of the client serves all readers of its key, whatever one of them does', () => {
  const read: unknown[] = [];
  winStorage.GetWinStorage('a', () => JSON.parse('broken') as unknown);
  for (const key of ['a', 'b', 'a']) winStorage.GetWinStorage(key, (value) => read.push(value));
  for (const reply of [{ a: '{"uid":1}' }, { a: '2' }, { b: 'no JSON' }]) host.emit('PC_ReadFileCB', reply);
  expect(read).toEqual([{ uid: 1 }, { uid: 1 }, 'no JSON']);
});

const roomUrl = 'https://course.korvani.test/room?a=1';
const lesson = { isIntegrateRoom: true, roomUrl, courseId: 1, lessonId: '22' };
const info = 'GetCourseInfo {"courseId":1,"lessonId":"22"}';
const go = (more = ''): string => `GoClassRoom {"enter":"${roomUrl}${more}"}`;

test.each([
  [{ roomUrl: '' }, '获取链接失败，刷新试一下吧～'],
  [{ isIntegrateRoom: false }, '不支持此类直播间，请联系辅导老师吧～'],
  [{ roomUrl: 'https://www.elsewhere.test/?ai=1&isTeacher=1' }, '直播间获取链接失败，刷新试一下吧～'],
  [{ roomUrl: 'no address', type: 1 }, '回放获取链接失败，刷新试一下吧～'],
])('no class is entered with %j', async (fault, toast) => {
  await start();
  enterClassroom({ ...lesson, ...fault });
  await pass();
  expect([shown('.toast'), shown('.loading-mask'), calls()]).toEqual([toast, undefined, []]);
});

test.each([
  [{}, [info, go()]],
  [{ type: 1 }, [info, go('&lessonVideo=%2Fkept%2F22.m3u8')]],
  [{ type: 1, courseId: 2 }, [info.replace('1', '2'), go()]],
  [{ type: 1, lessonId: '' }, [go()]],
])('a class is entered with %j, and the mask goes with the window', async (entry, asked) => {
  await start();
  enterClassroom({ ...lesson, ...entry });
  await pass();
  expect([shown('.loading-mask'), calls()]).toEqual(['正在加载中...', asked]);
  expect($vd.track).toHaveBeenCalledExactlyOnceWith('GUG_013', expect.objectContaining({ ttime: Date.now() }));
  host.emit('hide');
  await pass(30_000);
  expect([shown('.loading-mask'), shown('.toast')]).toEqual([undefined, undefined]);
});

test('only a live class holds up the downloads, until this window is shown again', async () => {
  await start();
  host.emit('show');
  enterClassroom({ ...lesson, type: 1 });
  expect(lessonDownloadManager.standstill).toBeUndefined();
  enterClassroom(lesson);
  host.emit('hide');
  expect(lessonDownloadManager.standstill).toBe('class');
  host.emit('show');
  expect(lessonDownloadManager.standstill).toBeUndefined();
  // The room was only slow, so the client has shown this window in between.
  host.emit('hide');
  expect(lessonDownloadManager.standstill).toBe('class');
  host.emit('show');
  enterClassroom({ ...lesson, type: 1 });
  host.emit('hide');
  expect(lessonDownloadManager.standstill).toBeUndefined();
});

test('a lesson that has been deleted since the first play-back is streamed again', async () => {
  await start();
  for (const courses of [homeAppStore.getters.cacheList, {}]) {
    homeAppStore.dispatch('setCacheList', courses);
    enterClassroom({ ...lesson, type: 1 });
    await pass();
  }
  expect(calls()).toEqual([info, go('&lessonVideo=%2Fkept%2F22.m3u8'), info, go()]);
});

test('a room that does not open is given up half a minute after the first try', async () => {
  await start();
  enterClassroom(lesson);
  await pass(20_000);
  enterClassroom(lesson);
  await pass(9999);
  expect([shown('.loading-mask'), shown('.toast')]).toEqual(['正在加载中...', undefined]);
  await pass(601);
  expect([shown('.loading-mask'), shown('.toast')]).toEqual([undefined, '直播间异常，退出重试一下吧～']);
});
