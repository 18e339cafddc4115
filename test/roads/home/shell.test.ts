// The home application's own part around its pages: its start, its header, the way into class, a lost network.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { lessonsOf, roomAddress } from '@school/world';
import { homeWindow, localFolder, patience, schoolOfFile } from '@test/support/home';
import { expectPageFault } from '@test/support/tracks';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile(startSchool);
const LIVE_BADGE = '/study/learn/lmhaslivelesson';

let app: HomeApp;
beforeAll(async () => {
  app = await startHomeApp(school);
});

const button = (name: string) => ({ role: 'button', name }) as const;
const tab = (name: string) => ({ role: 'tab', name }) as const;
const ownWindow = async () => (await app.client.windows()).find(({ id }) => id === app.window)!;

test('the page asks the client about itself, and sends the answers to the services from its next load on', async () => {
  await app.until('localStorage.stuwin_cuid');
  const versionCode = new URL((await ownWindow()).url).searchParams.get('versionCode');
  expect(await app.storage()).toMatchObject({ versionName: '1.0.0', vsCode: versionCode });

  // When the live lesson has its badge, the requests of the first load have been answered.
  await app.until('Boolean(document.querySelector(".left-nav .live"))');
  school.requests.length = 0;
  await app.reload('/');
  expect(await app.route()).toBe('/program');
  expect(await app.journal('GetAppInfo', 'SetMinSize')).toEqual([
    ['GetAppInfo'],
    ['SetMinSize', '{"width":1070,"height":680}'],
  ]);
  expect((await school.waitFor(LIVE_BADGE)).query).toEqual({
    ...{ os: 'stuwin', deviceType: 'pc', appId: 'velkinora', vc: versionCode, vcname: '1.0.0' },
    isToast: 'false',
  });
});

test('a click on a tab works even if the tab gets its badge while the mouse button is down', async () => {
  let goOn = (): void => undefined;
  const held = new Promise<void>((done) => (goOn = done));
  const undo = school.answer(LIVE_BADGE, async () => void (await held));
  await app.reload('/');
  const icon = `document.querySelector('.left-nav button:nth-child(2) svg')?.getBoundingClientRect().toJSON()`;
  const { x, y } = await app.until<{ x: number; y: number }>(icon);
  const mouse = (type: string) => app.client.do('mouse', { window: app.window, x: x + 13, y: y + 13, type });
  await mouse('down');
  goOn();
  await app.until('Boolean(document.querySelector(".left-nav .live"))');
  await mouse('drop');
  await expect.poll(app.route).toBe('/study-center/index');
  undo();
});

test('the header maximises and restores the window, and drags it only while it can move', async () => {
  const { bounds } = await ownWindow();
  const regions = `['.header-bg', '.win-header .left', '.operate-item'].map(
    (part) => getComputedStyle(document.querySelector(part)).getPropertyValue('app-region')).join()`;
  await app.until(`${regions} === 'drag,no-drag,no-drag'`);

  await app.person.clicks(button('最大化'));
  await app.client.waitFor(async () => (await ownWindow()).bounds.width !== bounds.width);
  await app.until(`${regions} === 'no-drag,no-drag,no-drag'`);
  await app.until('document.querySelector(".router-view").offsetWidth === innerWidth');
  await app.reload();
  await app.until(`${regions} === 'no-drag,no-drag,no-drag'`);
  await app.person.clicks(button('还原'));
  await app.client.waitFor(async () => (await ownWindow()).bounds.width === bounds.width);
  await app.until(`${regions} === 'drag,no-drag,no-drag'`);
});

test('a click on the live lesson opens its room; the home page survives a lost network meanwhile', async () => {
  const lesson = lessonsOf().find(({ state }) => state === 'live')!;
  await app.reload();
  await app.person.clicks(tab('学习'));
  await app.person.sees('去上课');
  await app.push(`/course-detail?courseId=${lesson.course.id}&lessonId=${lesson.id}`);
  await app.person.clicks('进入教室');
  const room = await homeWindow(app.client, '/classroom/');
  const [[, course], [, entry]] = (await app.journal('GetCourseInfo', 'GoClassRoom')) as string[][];
  expect(Object.values(JSON.parse(course) as object).map(Number)).toEqual([lesson.course.id, lesson.id]);
  expect(JSON.parse(entry)).toEqual({ enter: expect.stringContaining(roomAddress(lesson)!) as string });
  await school.waitFor(({ url }) => url.includes('GUG_013'));
  await app.client.waitFor(async () => !(await ownWindow()).visible);
  await app.until('!document.querySelector(".loading-mask.fullscreen")');

  await app.setOnline(false);
  await app.person.sees('诶呀，网络出错了，刷新试一下吧');
  await app.setOnline(true);
  await app.client.do('close', { window: room.id });
  await app.client.waitFor(
    async () => (await app.client.windows()).length === 1 && (await ownWindow()).visible,
    patience,
  );
  await app.person.clicks(button('返回'));
  await app.until('location.hash === "#/study-center/index"');
});

test('if a room is closed before it was shown, the home page can still be used', async () => {
  const lesson = lessonsOf().find(({ state }) => state === 'live')!;
  const answerAgain = school.answer(
    ({ path }) => path.startsWith('/classroom/'),
    () => new Promise<never>(() => undefined),
  );
  await app.reload(`/course-detail?courseId=${lesson.course.id}&lessonId=${lesson.id}`);
  await app.person.clicks('进入教室');
  const room = await app.client.waitFor(async () => (await app.client.windows()).find(({ id }) => id !== app.window));
  await app.client.do('close', { window: room.id });
  await app.until('!document.querySelector(".loading-mask.fullscreen")');
  await app.client.waitFor(async () => (await app.client.windows()).length === 1 && (await ownWindow()).visible);
  answerAgain();
  await app.reload();
});

test('without a network the offline page takes over with the page’s storage, and the pupil comes back signed in', async () => {
  const { win_student_userInfo, is_login, versionName, stuwin_cuid, vsCode } = await app.storage();
  await app.setOnline(false);
  await homeWindow(app.client, '/new-front-win-client/');
  const entries = Object.entries({ win_student_userInfo, is_login, versionName, stuwin_cuid, vsCode });
  expect(JSON.parse(readFileSync(join(localFolder(app.client), 'cache/krvLocalStorage.json'), 'utf8'))).toEqual([
    expect.arrayContaining(entries.map(([key, val]) => ({ key, val }))),
  ]);

  await app.person.clicks('回放缓存');
  await app.person.sees('暂无离线课程');
  await app.until('document.readyState === "complete"', patience);
  await app.setOnline(true);
  await homeWindow(app.client);
  await app.isUp();
  await app.person.clicks(tab('学习'));
  await app.person.sees('去上课');
});

test('a lazy page that did not load can be refreshed; if it is the first one, the client can be closed', async () => {
  const page = await app.run<string>('fetch("/home").then((answer) => answer.text())');
  const script = await app.run<string>(
    `performance.getEntriesByType('resource').find(({ name }) => /Program.*js$/.test(name)).name`,
  );
  const lost = `<script type="importmap">${JSON.stringify({ imports: { [script]: '/lost.js' } })}</script>`;
  expectPageFault('lost.js');
  school.answer('/home', { body: page.replace('<title>', `${lost}<title>`) });
  await app.reload('/my');
  await app.person.clicks(tab('首页'));
  await app.person.sees('哎呀，加载失败了');
  await app.run('window.isOld = true');
  await app.person.clicks(button('刷新页面'));
  await app.until('!window.isOld && document.readyState === "complete"');

  await app.reload();
  await app.person.sees('哎呀，加载失败了');
  // The client may end before it has answered the click.
  await app.person.clicks(button('退出')).catch(() => undefined);
  expect(await app.client.ended).toMatchObject({ code: 0 });
});
