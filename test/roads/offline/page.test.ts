// Without a network: a client that has downloaded lessons is started again, and the school does not answer.
import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { downloadTask, recordings } from '@school/recordings';
import { type Client, startClient } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { homeWindow, localFolder, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { testFolder } from '@test/support/tracks';
import { Downloads, UID } from '../lessons/downloads';
import { PlaybackRoom } from '../playback/playbackRoom';
import { PlayerRoom } from './playerRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 180_000 });

const school = await schoolOfFile();
const dataDir = await testFolder();
const tasks = Object.values(recordings).map((recording) => downloadTask(recording, UID));

/**
 * The tags in the name are deliberate: the list has to show them as text and not as markup.
 */
const fairyTales = { uid: UID, courseId: 30, courseName: '<b>童话</b>' };
/**
 * Built from a real task, so its files can be downloaded like the others; only its data mark it as
 * expired.
 */
const expired = { ...tasks[0], id: '1005', extInfo: { ...fairyTales, title: '过期的课', lessonId: 13, expireFlag: 1 } };
const record = (id: string, fields: object, extInfo: object) => ({
  [id]: { id, type: 1, url: '', ...fields, extInfo: { ...fairyTales, ...extInfo } },
});
/**
 * Two lessons that are not complete, one of them with a total of 0, and an entry without any
 * lesson data. None of them may disturb the list of complete lessons.
 */
const others = {
  ...record('1003', { current: 100, total: 400, status: 3 }, { title: '下了一半', VideoSize: 300 }),
  ...record('1004', { current: 0, total: 0, status: 2 }, { title: '还在排队', VideoSize: 12 }),
  damaged: { id: 'damaged' },
};

/**
 * The saved position of 10 out of 40 is what the list later shows as 25% watched. The last value
 * is broken JSON, which the page has to survive.
 */
const saved = {
  win_student_userInfo: JSON.stringify({ isLogin: true, uid: UID, uname: '小林', avatar: school.url('static', '/a') }),
  vod_player_record_list: JSON.stringify({ 71018110: { played: 10, totalTime: 40 } }),
  download_loading_list: '{damaged',
};

let client: Client;
let home: WindowInfo;
let pupil: Person;
let folderOf: (id: string) => string;
let answerAgain: () => void;

const run = (code: string): Promise<unknown> => client.run(home.pageId, code);
const kept = async (): Promise<string[]> =>
  Object.keys((await client.do('store', { get: `OFFLINE_CACHE_DATA.${UID}` })) as object);
/**
 * The states follow the order of the boxes on the page; 'mixed' means that only a part of the
 * group is chosen.
 */
const ticks = (): Promise<unknown> =>
  run(`[...document.querySelectorAll('[role=checkbox]')].map((box) => box.ariaChecked).join(' ')`);

// A first client downloads the lessons while the school still answers, and gets the unfinished and
// damaged entries added to its store. It is stopped before the second one starts, since both use
// the same data folder.
beforeAll(async () => {
  const downloads = await Downloads.start(school, dataDir);
  for (const task of [...tasks, expired]) expect(await downloads.download(task)).toMatchObject({ code: 200 });
  // Each key is a path down to one id, so the entries are placed beside the downloaded lessons and
  // do not replace them.
  const set = Object.fromEntries(Object.entries(others).map(([id, one]) => [`OFFLINE_CACHE_DATA.${UID}.${id}`, one]));
  await downloads.client.do('store', { set });
  await downloads.client.kill('SIGTERM');
  ({ folderOf } = downloads);
  const cache = join(localFolder({ dataDir }), 'cache');
  await mkdir(cache, { recursive: true });
  const entries = Object.entries(saved).map(([key, val]) => ({ key, val }));
  await writeFile(join(cache, 'krvLocalStorage.json'), JSON.stringify([entries]));

  // From here on, every request to the school is dropped. The returned function ends this, and the
  // last test calls it.
  answerAgain = school.answer(() => true, { drop: true });
  client = await startClient({ school, dataDir });
  await client.raise('network', 'offline');
  home = await homeWindow(client, '/new-front-win-client/');
  pupil = new Person(client, home.pageId);
  // Games share this storage, and may have filled it.
  await run(`for (let length = 2 ** 22; length >= 1; length /= 2)
    try { localStorage['level' + length] = '#'.repeat(length) } catch {}`);
});

test('the page knows the pupil, and its header works the window', async () => {
  await pupil.sees('可以查看已离线的课程哦');
  await pupil.sees('小林');
  // The storage was filled up during the setup, so this value appears only if the page can still
  // save something of its own.
  await client.waitFor(() => run(`localStorage.getItem('stuwin_cuid')`), patience);
  await pupil.clicks('最大化');
  await client.waitFor(async () => (await client.windows())[0].bounds.width > home.bounds.width);
  // Clicks until the button reacts again.
  await client.waitFor(async () => {
    if (await run(`Boolean(document.querySelector('[title=恢复]'))`)) await pupil.clicks('恢复');
    return run(`Boolean(document.querySelector('[title=最大化]'))`);
  });
});

test('the list of kept lessons shows all that are complete, whatever is damaged beside them', async () => {
  await pupil.clicks('回放缓存');
  await pupil.sees('已缓存3/8章');
  await pupil.clicks('下载中');
  await pupil.sees('75.0MB/ 300MB');
  // The lesson with a total of 0 has to show 0.0MB, although its share cannot be found by a
  // division.
  expect(await pupil.reads()).toMatch(/还在排队\s+12MB\s+等待中 · 网络不可用\s+0\.0MB\/ 12MB\s+下了一半/);
  // 100 of 400 are loaded, which is 25%, and 25% of 300MB gives the 75.0MB above.
  expect(await run(`[...document.querySelectorAll('.bar i')].map(({ style }) => style.width)`)).toEqual(['0%', '25%']);

  await pupil.clicks('已下载');
  await pupil.sees('已缓存3/8章');
  const shown = await pupil.reads();
  // The `s` flag lets `.*` cross lines, so the pattern checks the order of courses and lessons as
  // well as their texts.
  expect(shown).toMatch(/<b>童话<\/b>.*过期的课.*回放已失效.*认识分数.*共1分钟.*已观看25%.*比较分数的大小.*尚未观看/s);
  expect(shown).not.toMatch(/下了一半|还在排队|undefined|NaN/);

  await pupil.clicks('收起');
  await expect.poll(pupil.reads).not.toContain('过期的课');
  await pupil.clicks('展开');
  await pupil.sees('过期的课');
});

test('a mixed-room lesson plays, and the list then shows how much of it was watched', async () => {
  await pupil.clicks('播放同分母分数的加法');
  const room = await PlayerRoom.find(client);
  await room.plays();
  await room.pictureClock();
  await room.seeks(0.5);
  await room.shows(30, 8);
  // Pauses the lesson, since a busy machine may take long to leave it.
  await room.press(' ');
  await room.leaves();
  // Playing goes on between the jump to the middle and the pause, so anything from 50% to 69% is
  // accepted.
  await client.waitFor(async () => /同分母分数的加法.*已观看[56]\d%/s.test(await pupil.reads()));
});

test.for([
  ['认识分数', 'videoplayer'],
  ['比较分数的大小', 'videoplayer_tss'],
])('%s opens in the built-in %s', async ([title, page]) => {
  await pupil.clicks(`播放${title}`);
  // The parts of the address have to come in this order. The backslashes are doubled because the
  // pattern is written as a string.
  const address = new RegExp(`win-client-player/${page}\\.html\\?os=stuwin.*m3u8.*&uid=${UID}.*&offinep=/elearning`);
  const player = await PlaybackRoom.find(client);
  expect(player.window.url).toMatch(address);
  await player.sees(title);
  // As long as there is no video element, the comparison is with `undefined` and gives false, so
  // the wait goes on.
  await client.waitFor(
    () => client.run(player.window.pageId, `document.querySelector('video')?.currentTime > 1`),
    20_000,
  );
  await player.leaves();
  // The next case needs the home window, so the player has to be gone and the home window visible
  // again.
  await client.waitFor(async () => {
    const windows = await client.windows();
    return windows.length === 1 && windows[0].visible;
  }, patience);
});

test('lessons can be deleted one by one or together, after a confirmation', async () => {
  await pupil.clicks('删除认识分数');
  await pupil.clicks('取消');
  // The button can be used again after the cancelled attempt; this time the deletion is confirmed.
  await pupil.clicks('删除认识分数');
  await pupil.clicks('删除');
  await expect.poll(kept).not.toContain('7101');
  // The watched position goes together with the lesson. The folders below show that the other two
  // lessons were not touched.
  expect(await run('localStorage.vod_player_record_list')).toBe('{}');
  expect(tasks.map(({ id }) => existsSync(folderOf(id)))).toEqual([false, true, true]);

  await pupil.clicks('管理');
  await pupil.clicks('选择比较分数的大小');
  // The boxes are, from the top: all, the first course, its expired lesson, the second course and
  // its two remaining lessons. One chosen lesson makes its course and the whole list 'mixed'.
  await expect.poll(ticks).toBe('mixed false false mixed true false');
  await pupil.clicks('选择三年级数学：分数');
  // The course is now chosen in full, but the box for all stays 'mixed' because of the expired
  // lesson.
  await expect.poll(ticks).toBe('mixed false false true true true');
  await pupil.clicks('删除');
  await pupil.sees('删除后将无法恢复');
  await pupil.clicks('确认');
  // Keys that are whole numbers come first and in rising order in an object, hence this fixed
  // sequence.
  await expect.poll(kept).toEqual(['1003', '1004', '1005', 'damaged']);
  expect(tasks.filter(({ id }) => existsSync(folderOf(id)))).toEqual([]);

  await pupil.clicks('下载中');
  for (const control of ['管理', '全选', '删除', '确认']) await pupil.clicks(control);
  await pupil.sees('暂无离线课程');
  // Choosing all on this tab covers only the unfinished lessons. The expired one, which is
  // complete, and the damaged entry stay in the store.
  await expect.poll(kept).toEqual(['1005', 'damaged']);
  await pupil.clicks('返回');
  await pupil.sees('我的课程');
});

test('the home page comes back as soon as there is a network', async () => {
  // The school has to answer again before the click, or the refresh would meet the same failure.
  answerAgain();
  await pupil.clicks('刷新');
  await homeWindow(client, school.url('www', '/home'));
});
