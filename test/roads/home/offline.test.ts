import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startClient, type Client } from '@test/support/client';
import { homeWindow, localFolder, patience, schoolOfFile } from '@test/support/home';
import { Pupil } from '../room/classes';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

const OFFLINE_PAGE = '/new-front-win-client/';

/** Notes what the page's storage contains when the first script runs. */
const homePage = `<!doctype html><script>window.atFirst = { ...localStorage }</script><title>Home</title><p>Lessons</p>`;

const savedStorage = (client: Client): unknown =>
  JSON.parse(readFileSync(join(localFolder(client), 'cache/krvLocalStorage.json'), 'utf8'));

test('the offline page gets the home page’s local storage, and its changes come back', async () => {
  const undo = school.answer({ path: '/home' }, { body: homePage });
  const client = await startClient({ school });
  const { pageId } = await homeWindow(client);
  const run = (code: string): Promise<unknown> => client.run(pageId, code);
  const userName = '小明 "A" \\ \u2028</script>';
  const win_student_userInfo = JSON.stringify({ isLogin: true, uid: 7, uname: userName });
  await run(`Object.assign(localStorage, ${JSON.stringify({ win_student_userInfo, userName, old: '1', same: '2' })})`);
  const [{ query: first }] = school.requests.filter(({ path }) => path === '/home');

  school.requests.length = 0;
  await client.raise('network', 'offline');
  await run('dispatchEvent(new Event("offline"))');
  await homeWindow(client, OFFLINE_PAGE);
  const greeted = (): Promise<unknown> => run('document.querySelector(".user-info")?.textContent');
  await expect.poll(greeted, { timeout: patience }).toBe(userName);
  expect(savedStorage(client)).toEqual([expect.arrayContaining([{ key: 'userName', val: userName }])]);
  expect(school.requests.filter(({ path }) => path === '/home')).toEqual([]);

  await run(`localStorage.userName = '小红'; localStorage.removeItem('old'); localStorage.fresh = '3'`);
  await run(`localStorage.vod_player_record_list = '{"127":2}'`);
  // The network comes back while the offline page loads. The page is not told, and the school does not answer at once.
  const answerAgain = school.answer({ path: '/home' }, { drop: true });
  await client.raise('network', 'online');
  await run('void setTimeout(() => location.reload())');
  const { query } = await school.waitFor({ path: '/home' }, patience);
  answerAgain();
  expect(Number(query.timestamp)).toBeGreaterThan(Number(first.timestamp));
  await client.waitFor(() => run('window.atFirst'), patience);
  expect(await run('atFirst')).toMatchObject({ userName: '小红', same: '2', fresh: '3', versionName: '1.0.0' });
  expect(await run('atFirst.old')).toBeFalsy();

  // At the home page, the pupil watches more of a lesson and signs out.
  expect(await run('atFirst.vod_player_record_list')).toBe('{"127":2}');
  await run(`delete localStorage.win_student_userInfo; localStorage.vod_player_record_list = '{"127":3,"13":1}'`);
  await client.raise('network', 'offline');
  await run('dispatchEvent(new Event("offline"))');
  await expect.poll(greeted, { timeout: patience }).toBe('未登录');
  await expect.poll(() => run('location.hash'), { timeout: patience }).toBe('#/nologin');
  expect(await run('JSON.parse(localStorage.vod_player_record_list)')).toEqual({ 127: 3, 13: 1 });
  undo();
});

test('the offline page knows the pupil although a game has filled the storage that it shares with course-ware', async () => {
  const undo = school.answer({ path: '/home' }, { body: homePage });
  const client = await startClient({ school });
  const { pageId } = await homeWindow(client);
  const run = (code: string): Promise<unknown> => client.run(pageId, code);
  await run(
    `localStorage.win_student_userInfo = '{"isLogin":true,"uid":7,"uname":"小明"}'; localStorage.userName = '小明'`,
  );

  const folder = join(localFolder(client), 'Temp/lecture/7/game');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'index.html'), '<title>Game</title><p>Game');
  const game = await client.do('open', { url: 'https://client.invalid/lecture/7/game/' }, patience);
  const fill = `localStorage.score = '12'; for (let length = 2 ** 22; length >= 1; length /= 2)
    try { localStorage['level' + length] = '#'.repeat(length) } catch {}
    Object.keys(localStorage)`;
  const saved = await client.run(game.pageId, fill);
  await expect(client.run(game.pageId, `localStorage.more = '1'`)).rejects.toThrow('quota');
  await client.do('close', { window: game.id });

  await client.raise('network', 'offline');
  await run('dispatchEvent(new Event("offline"))');
  await homeWindow(client, OFFLINE_PAGE);
  await expect.poll(() => run('document.querySelector(".user-info")?.textContent'), { timeout: patience }).toBe('小明');
  expect(await run('Object.keys(localStorage)')).toEqual(expect.arrayContaining(saved as string[]));
  undo();
});

test('without a network, the home page stays as long as a second window is open', async () => {
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const room = await client.do('open', { url: school.url('course') }, patience);
  school.requests.length = 0;
  await client.run(home.pageId, 'dispatchEvent(new Event("offline")); dispatchEvent(new Event("online"))');
  await client.waitFor(() => client.output.includes('APP_GLOBAL_EVENTS: APP_ONLINE'));
  expect(client.output).toContain('离线，但教室已打开,不操作mainWidows');
  expect((await client.windows())[0].url).toBe(home.url);
  expect(school.requests.filter(({ path }) => path === '/home')).toEqual([]);

  await client.raise('network', 'offline');
  await client.run(home.pageId, 'dispatchEvent(new Event("offline"))');
  await client.do('close', { window: room.id });
  await homeWindow(client, OFFLINE_PAGE);
});

test('if the school answers with an error, the error page says so, and its button ends the client', async () => {
  const undo = school.answer({ path: '/home' }, { status: 500 });
  const client = await startClient({ school });
  const { pageId } = await homeWindow(client, '/win_error/');
  undo();
  const line = (): Promise<unknown> => client.run(pageId, 'document.querySelector("h1")?.textContent');
  await expect.poll(line, { timeout: patience }).toBe('诶呀，程序找不到回家的路了');
  // The page is closed before it can answer.
  await client.run(pageId, 'document.getElementById("exit").click()').catch(() => undefined);
  expect(await client.ended).toMatchObject({ code: 0 });
});

test('a page that the school refuses gives way, and a second start helps as soon as the school is well again', async () => {
  const refused = { status: 429, body: '<html><body><center><h1>429 Too Many Requests</h1></center></body></html>' };
  const byFirewall = { status: 405, body: '<title>405</title><script>document.write("Blocked")</script>' };
  let undo = school.answer({ path: '/home' }, byFirewall);
  const client = await startClient({ school });
  const startAgain = async () => (await startClient({ school, dataDir: client.dataDir })).ended;
  // This page could be an application.
  await homeWindow(client);
  undo();
  undo = school.answer({ path: '/home' }, refused);
  await startAgain();
  await homeWindow(client, '/win_error/');
  undo();
  await startAgain();
  const pupil = await Pupil.at(school, client);

  undo = school.answer('/classroom/room', refused);
  await client.do('dialog', { answer: 0 });
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const box = await client.waitFor(async () => (await client.do('dialogs'))[0], patience);
  expect(box.title).toBe('直播间异常');
  await pupil.atHome();
  undo();
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  await pupil.inRoom(1);
});

test('if the error page is missing, the client shows a message and ends', async () => {
  const undo = school.answer({ path: '/home' }, { status: 500 });
  const client = await startClient({ school, runtime: { winError: 'missing/index.html' } });
  await client.do('dialog', { answer: 0 }, patience);
  expect(await client.ended).toMatchObject({ code: 0 });
  undo();
});

test('a crashed home page is loaded again; if a reload fails in class, the offline page comes after it', async () => {
  const client = await startClient({ school });
  const { pageId } = await homeWindow(client);
  await client.run(pageId, 'window.isOld = true; location.hash = "/cache"');
  await client.do('crash', { page: pageId });
  const isBack = '!window.isOld && location.hash === "#/cache" && document.title';
  await client.waitFor(() => client.run(pageId, isBack), patience);

  const enter = JSON.stringify({ enter: school.url('course', '/classroom/room?lessonId=1&courseId=1') });
  await client.run(pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const room = await homeWindow(client, '/classroom/');
  await client.waitFor(async () => !(await client.windows())[0].visible, patience);
  const undo = school.answer({ path: '/home' }, { drop: true });
  await client.run(pageId, 'void setTimeout(() => location.reload())');
  await client.waitFor(() => client.output.includes('页面加载失败，但教室已打开'), patience);
  await client.do('close', { window: room.id });
  await homeWindow(client, OFFLINE_PAGE);
  undo();

  await client.run(pageId, 'window.isOld = true');
  await client.do('crash', { page: pageId });
  await client.waitFor(() => client.run(pageId, '!window.isOld && document.getElementById("exit") !== null'), patience);
});

test('a home page that is ended again and again during a class comes back after it', async () => {
  const pupil = await Pupil.start(school);
  const { client, home } = pupil;
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const room = await pupil.inRoom(1);
  const isThere = (): Promise<unknown> =>
    client.run(home.pageId, '!window.isOld && document.title && location.pathname === "/home"');
  const ends = async (): Promise<void> => {
    await client.waitFor(isThere, patience);
    await client.run(home.pageId, 'window.isOld = true');
    await client.do('crash', { page: home.pageId });
  };
  await ends();
  await ends();
  await pupil.leave(room);
  await pupil.atHome();
  await client.waitFor(isThere, patience);
});
