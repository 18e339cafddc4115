// The pupil downloads lessons from the page of their course.
import { setTimeout as pause } from 'node:timers/promises';
import { omit, pick } from 'lodash-es';
import { beforeAll, expect, test, vi } from 'vitest';
import { playlistOf, segmentsOf } from '@school/media/videos';
import { downloadTask, recordings, videoEntry } from '@school/recordings';
import { startSchool } from '@school/server';
import { given } from '@school/services/envelope';
import { encodedPlaylist } from '@school/services/recordings';
import { courses, pupil } from '@school/world';
import { clientPath } from '@test/support/clientSystem';
import { patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { testFolder } from '@test/support/tracks';
import { PlayerRoom } from '../offline/playerRoom';
import { keptLessons, wholeSegments } from '../lessons/downloads';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const school = await schoolOfFile(startSchool);
let app: HomeApp;
beforeAll(async () => {
  app = await startHomeApp(school);
});

const press = (name: string) => app.person.clicks({ role: 'button', name });

async function openDownloads(): Promise<void> {
  await app.push(`/course-detail?courseId=${courses.fractions.id}`);
  await press('下载课程');
  await app.until('document.querySelector(".download-course li")');
}

test('a lesson of each kind is downloaded, one after the other, and the school hears of each', async () => {
  let goOn = (): void => undefined;
  const held = new Promise<void>((done) => (goOn = done));
  school.answer(/\.ts$/, async () => void (await held));
  // The answers for the later lessons come first.
  let asked = 0;
  school.answer(/playbackinfo$/, async () => void (await pause(900 - 300 * asked++)));
  await openDownloads();
  const all = Object.values(recordings);
  for (const _ of all) await press('下载');
  await app.person.sees('等待中');
  // A lesson whose videos are not known yet would be skipped.
  const known = () => school.requests.filter(({ path }) => path.endsWith('/lesson/videoaddr'));
  await expect.poll(known).toHaveLength(all.length);
  await pause(500);
  goOn();
  await app.until(`document.body.innerText.split('已下载').length > ${all.length}`, patience);

  const lessons = await keptLessons(app.client, pupil.uid);
  expect(lessons.map(({ extInfo }) => extInfo?.lessonId)).toEqual(all.map(({ lessonId }) => lessonId));
  for (const [n, { rooms }] of all.entries()) {
    const segments = segmentsOf(rooms[0].video);
    expect(await wholeSegments(lessons[n].folder, segments)).toHaveLength(segments.length);
  }
  // In a real download, the room's skin comes with its package. The tests' own task has none.
  const { mixRoomPlayBackData, ...extInfo } = downloadTask(recordings.mixedRoom, pupil.uid).extInfo;
  const expected = pick(extInfo, 'uiConfigData', 'themeConfigData', 'bizLine', 'files', 'currentDownloadFile', 'title');
  expect(lessons[2].extInfo).toMatchObject({ ...expected, mixRoomPlayBackData: omit(mixRoomPlayBackData, 'skin') });
  expect(lessons[2]).not.toHaveProperty('mixRoomPlayBackData');

  const told = () => school.requests.filter(({ path }) => path === '/course/student/donedownload');
  // The page shows a lesson as kept a moment before it tells the school.
  await expect
    .poll(() => told().map(({ body }) => new URLSearchParams(String(body)).get('lessonId')))
    .toEqual(all.map(({ lessonId }) => String(lessonId)));

  await press('下载');
  await app.person.sees('不支持此类直播间');
});

test('without a network, each of the downloaded lessons plays from the disk', async () => {
  const answerAgain = school.answer(() => true, { drop: true });
  await app.client.raise('network', 'offline');
  await app.run('dispatchEvent(new Event("offline"))');
  await app.person.clicks('回放缓存');
  await app.person.clicks('已下载');
  for (const title of ['认识分数', '比较分数的大小']) {
    await app.person.clicks(`播放${title}`);
    const player = await app.client.waitFor(
      async () => (await app.client.windows()).find(({ url }) => url.includes('/win-client-player/')),
      patience,
    );
    const time = `document.querySelector('video')?.currentTime > 1`;
    await app.client.waitFor(() => app.client.run(player.pageId, time), patience);
    const watching = new Person(app.client, player.pageId);
    await watching.clicks('离开教室');
    await watching.clicks('离开');
    await app.client.waitFor(async () => (await app.client.windows()).length === 1);
  }
  await app.person.clicks('播放同分母分数的加法');
  const room = await PlayerRoom.find(app.client);
  await room.plays();
  await room.leaves();
  answerAgain();
  await app.client.raise('network', 'online');
  await app.run('dispatchEvent(new Event("online"))');
  await app.isUp();
});

test('a lesson that has no room on the disk is found in the list of downloads, and goes on when there is room', async () => {
  const folder = clientPath(await testFolder());
  const isKept = (count: number) =>
    app.until(`document.querySelector('.download-course').innerText.split('已下载').length > ${count}`, patience);
  await app.client.do('store', { set: { OFFLINE_CACHE_DATA: {}, cacheVideo: folder } });
  await app.reload();
  await openDownloads();
  await press('下载');
  await isKept(1);
  await app.client.do('store', { set: { cacheVideo: '/proc' } });
  await press('下载');
  await app.until(`document.querySelector('.download-course strong')?.innerText === '磁盘空间不足，下载失败'`);
  await press('查看下载列表');
  await app.person.sees('磁盘空间不足，下载失败');

  await app.client.do('store', { set: { cacheVideo: folder } });
  await openDownloads();
  await press('继续下载');
  await isKept(2);
  await press('查看下载列表');
  await app.until(`document.querySelector('[aria-label="播放认识分数"]')`);
});

test('the pupil is told of a folder that cannot be made, and the page can be used afterwards', async () => {
  await app.client.do('store', { set: { OFFLINE_CACHE_DATA: {}, cacheVideo: '/dev/null' } });
  await app.reload();
  await openDownloads();
  await press('下载');
  await app.until(`document.querySelector('.download-course strong')?.innerText === '下载失败'`);
  expect(await app.run(`document.querySelector('.loading-mask:not(.gone)')`)).toBeNull();
});

test('a failed lesson can be tried again, even before the school has said who the pupil is', async () => {
  await app.client.do('store', { set: { cacheVideo: clientPath(await testFolder()) } });
  let isTold = false;
  school.answer('/frontcourse/pc/student/userinfodetail', () => (isTold ? undefined : { status: 503 }));
  await app.reload();
  await openDownloads();
  await press('下载');
  await app.until(`document.querySelector('.download-course li').innerText.includes('已下载')`, patience);
  isTold = true;
  await app.push('/my');
  await app.person.sees(pupil.nickname);
});

test('a half-downloaded lesson is not completed with a new recording by which the school has replaced it', async () => {
  await app.client.do('store', { set: { OFFLINE_CACHE_DATA: {}, cacheVideo: '' } });
  await app.reload();
  const goOn = school.answer(/fractions-0[4-7]\.ts/, { body: 'half', endless: true });
  await openDownloads();
  await press('下载');
  await press('查看下载列表');
  const segments = segmentsOf('fractions');
  const folder = async (): Promise<string> => {
    const lessons = await keptLessons(app.client, pupil.uid);
    // On a busy machine, a lesson of the test before may have been completed only now.
    return lessons.find(({ extInfo }) => extInfo?.lessonId === recordings.single.lessonId)?.folder ?? '';
  };
  await app.client.waitFor(async () => (await wholeSegments(await folder(), segments)).length === 4, patience);
  await press('暂停认识分数');
  await app.until(`document.querySelector('[aria-label="继续下载认识分数"]')`);
  goOn();

  const others = segmentsOf('comparing');
  const recut = segments.map(({ name }, n) => ({ name, content: others[n].content }));
  const base = school.url('static', '/recut/');
  const room = { ...videoEntry(recordings.single.rooms[0]), lessonVideo: `${base}fractions.m3u8` };
  school.answer('/frontcourse/pc/lesson/videoaddr', given([room]));
  school.answer('/recut/fractions.m3u8', { body: encodedPlaylist(playlistOf('fractions', base)) });
  for (const { name, content } of recut) school.answer(`/recut/${name}`, { body: content });
  await press('继续下载认识分数');
  await app.person.clicks({ role: 'tab', name: '已下载' });
  await app.until(`document.querySelector('[aria-label="播放认识分数"]')`, patience);
  expect(await wholeSegments(await folder(), recut)).toHaveLength(recut.length);
});
