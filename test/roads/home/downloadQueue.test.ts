// The pupil downloads more lessons than the client loads at a time, so some wait in a list.
import { existsSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { HostStatus } from '@kit/playback/lessons';
import { segmentsOf } from '@school/media/videos';
import { startSchool } from '@school/server';
import { courses, pupil } from '@school/world';
import { patience, schoolOfFile } from '@test/support/home';
import { keptLessons, wholeSegments } from '../lessons/downloads';
import { addTenLessons, tenLessons } from '../lessons/tenLessons';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 300_000, hookTimeout: 120_000 });

const school = await schoolOfFile(startSchool);
/** How long each segment takes. A lesson has twelve, of which two are loaded at a time. */
let segmentDelayMs = 1000;
addTenLessons(school, () => segmentDelayMs);

let app: HomeApp;
beforeEach(async () => {
  app = await startHomeApp(school);
});

const press = (name: string) => app.person.clicks({ role: 'button', name });
const shows = (name: string) => app.until(`document.querySelector('[aria-label="${name}"]')`, patience);

async function openDownloads(): Promise<void> {
  await app.push(`/course-detail?courseId=${courses.fractions.id}`);
  await press('下载课程');
  await app.until('document.querySelector(".download-course li")');
}

async function download(count: number): Promise<void> {
  for (let n = 0; n < count; n++) await press('下载');
}

/** The labels of the course's lessons, in their order. */
const labels = (): Promise<string[]> =>
  app.run(`[...document.querySelectorAll('.download-course li')].map((row) => row.lastElementChild.innerText)`);

const finished = async (): Promise<number> => (await labels()).filter((label) => label === '已下载').length;

/** Waits until the first lessons have all been put on the list. */
const areListed = (count: number) => app.client.waitFor(async () => !(await labels()).slice(0, count).includes('下载'));

const kept = () => keptLessons(app.client, pupil.uid);

/** Checks that all lessons that can be played are complete, and that no lesson is there twice. */
async function checkLessons(): Promise<void> {
  const lessons = await kept();
  const ids = lessons.map(({ extInfo }) => extInfo?.lessonId);
  expect(new Set(ids).size).toBe(ids.length);
  const segments = segmentsOf('adding');
  for (const { total = 0, current = 0, folder } of lessons) {
    if (total > 0 && current === total) expect(await wholeSegments(folder, segments)).toHaveLength(segments.length);
  }
}

const openUnfinished = async (): Promise<void> => {
  await app.push('/cache');
  await app.person.clicks({ role: 'tab', name: '下载中' });
};

test('the queue goes on after a deletion, a new sign-in and a restart, and what was paused stays paused', async () => {
  const [first, second, third] = tenLessons.map(({ title }) => title);
  const recordOf = async (title: string) => (await kept()).find(({ extInfo }) => extInfo?.lessonTitle === title);
  await openDownloads();
  await download(3);
  await press('查看下载列表');
  await shows(`暂停${first}`);
  await press(`继续下载${third}`);
  await shows(`暂停${third}`);
  await shows(`继续下载${first}`);
  const { folder } = (await recordOf(third))!;
  expect(existsSync(folder)).toBe(true);
  await press(`删除${third}`);
  await press('删除');
  await app.until(`!document.body.innerText.includes('${third}')`);
  await expect.poll(() => existsSync(folder)).toBe(false);
  await shows(`暂停${first}`);

  // The running lesson ends while nobody is signed in.
  const renew = school.answer(/\/(frontcourse|study|teach\w+)\//, { body: { errNo: 3, errstr: '未登录' } });
  await app.push('/study-center');
  await app.person.sees('你还没有登录哦～');
  segmentDelayMs = 0;
  await expect.poll(async () => (await recordOf(first))?.status, { timeout: patience }).toBe(HostStatus.finished);
  segmentDelayMs = 1000;
  renew();
  await press('去登录');
  await press('密码登录');
  await app.person.types('请输入手机号', pupil.phone);
  await app.person.types('请输入密码', pupil.password);
  await press('登录');
  await app.until(`localStorage.win_student_userInfo`);
  await openUnfinished();
  await shows(`暂停${second}`);

  await press(`暂停${second}`);
  await app.person.sees('已暂停');
  await openDownloads();
  await download(1);
  await press('查看下载列表');
  await shows(`暂停${third}`);
  await app.client.kill();
  app = await startHomeApp(school, { dataDir: app.client.dataDir });
  await openUnfinished();
  await shows(`暂停${third}`);
  segmentDelayMs = 0;
  await app.until(`!document.body.innerText.includes('${third}')`, patience);
  await app.person.sees('已暂停');

  // When the pupil starts it again, it is finished, too.
  await press(`继续下载${second}`);
  await app.person.clicks({ role: 'tab', name: '已下载' });
  for (const title of [first, second, third]) await shows(`播放${title}`);
  const folders = (await kept()).map((lesson) => lesson.folder);
  await press('管理');
  await app.person.clicks('全选');
  await press('删除');
  await press('确认');
  await expect.poll(() => folders.filter(existsSync)).toEqual([]);
  await expect.poll(kept).toEqual([]);
});

test('of ten lessons none is lost or doubled by a broken line, a pause, a reload or a killed client', async () => {
  segmentDelayMs = 100;
  await openDownloads();
  await download(6);
  await app.client.waitFor(async () => (await finished()) >= 1, patience);
  await app.reload();
  await checkLessons();
  await openDownloads();
  await areListed(6);
  // One lesson is paused, and continues when the pupil says so.
  segmentDelayMs = 5000;
  await press('查看下载列表');
  const running = await app.until<string>(`document.querySelector('[aria-label^="暂停"]')?.ariaLabel.slice(2)`);
  await press(`暂停${running}`);
  await shows(`继续下载${running}`);
  segmentDelayMs = 100;
  await press(`继续下载${running}`);
  await openDownloads();
  // The other lessons follow.
  await app.client.waitFor(async () => (await finished()) >= 3, patience);

  await download(3);
  // The client is killed when the last lesson has only just been put on the list.
  await app.until(`localStorage.download_loading_list.includes('${tenLessons[8].title}')`);
  await app.client.kill();
  app = await startHomeApp(school, { dataDir: app.client.dataDir });
  await checkLessons();
  await openDownloads();
  await areListed(9);

  await download(1);
  await app.client.waitFor(async () => (await finished()) === tenLessons.length, 2 * patience);
  await checkLessons();
  expect(await kept()).toHaveLength(tenLessons.length);
  // A broken segment continues where it was.
  expect(school.requests.some(({ path, headers }) => path.endsWith('.ts') && headers.range)).toBe(true);
});
