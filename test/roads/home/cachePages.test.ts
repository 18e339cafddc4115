// The pupil manages kept lessons, and changes their folder while some are still being downloaded.
import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { segmentsOf } from '@school/media/videos';
import { startSchool } from '@school/server';
import { courses, pupil } from '@school/world';
import { clientPath } from '@test/support/clientSystem';
import { patience, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { keptLessons } from '../lessons/downloads';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const school = await schoolOfFile(startSchool);
let app: HomeApp;

const soon = { timeout: patience };
const press = (name: string) => app.person.clicks({ role: 'button', name });
/**
 * The buttons for a lesson are labelled with the action and its name, so waiting for a label also
 * tells whether the lesson is running or paused.
 */
const can = (name: string) => app.until(`document.querySelector('[aria-label="${name}"]')`, patience);
const lessons = () => keptLessons(app.client, pupil.uid);
/** The page shows folders with slashes on all systems. */
const seesFolder = (path: string) => app.person.sees(clientPath(path).replaceAll('\\', '/'));
/** The unfinished lessons on the page: name, and how much of each is there. */
const rows = () =>
  app.run(`[...document.querySelectorAll('.cache-list .row')].map((row) =>
    [row.querySelector('h3').innerText, row.querySelector('.amount').innerText.replace(/\\s+/g, ' ')])`);

/** While this is set, two of the three lessons stop in the middle. */
let isStalled = true;
for (const video of ['comparing', 'adding'] as const) {
  const segments = segmentsOf(video);
  // Segments 0 to 2 get the usual answer, and from index 3 on just the first 5000 bytes come. A
  // name that is not in the list has index -1 and is not held up. The flag is read at each
  // request, so clearing it later frees the requests that follow.
  school.answer(new RegExp(`/${video}-\\d+\\.ts`), ({ path }) => {
    const index = segments.findIndex(({ name }) => name === basename(path));
    return isStalled && index >= 3 ? { body: segments[index].content.subarray(0, 5000), endless: true } : undefined;
  });
}

// The three clicks must each wait for their state: the first lesson finishes, the second runs and
// stalls, and the third queues behind it. The tests below rely on this state and on their own
// order.
beforeAll(async () => {
  app = await startHomeApp(school);
  await app.push(`/course-detail?courseId=${courses.fractions.id}`);
  await press('下载课程');
  for (const state of ['已下载', '下载中', '等待中']) {
    await press('下载');
    await app.until(
      `[...document.querySelectorAll('button')].some(({ innerText }) => innerText === '${state}')`,
      patience,
    );
  }
  await press('查看下载列表');
});

test('a lesson that the pupil starts comes first, and the running one pauses', async () => {
  await can('暂停比较分数的大小');
  await press('继续下载同分母分数的加法');
  await can('暂停同分母分数的加法');
  await can('继续下载比较分数的大小');
  // The running lesson shows its speed. The paused one must show at least 0.1MB, which proves that
  // pausing kept what had been loaded.
  expect(await rows()).toEqual([
    ['同分母分数的加法', expect.stringMatching(/^0\.\dMB\/ 1MB \d+K\/s$|^0\.\dMB\/ 1MB [\d.]+M\/s$/)],
    ['比较分数的大小', expect.stringMatching(/^等待中 0\.[1-9]MB\/ 1MB$/)],
  ]);
});

test('the pupil is told if the chosen folder cannot be written, and nothing changes', async () => {
  await app.push('/my');
  await press('保存路径');
  const [{ folder }] = await lessons();
  // A lesson lies in root/video/<lesson>, so two steps up give the folder that the pupil chose.
  const root = join(folder, '../..');
  await seesFolder(root);
  for (const name of ['笔记截屏保存路径', '缓存视频保存路径']) {
    // The answer has to be ready before the click that opens the dialog. Nothing can be created in
    // /proc, not even with full rights.
    await app.client.do('dialog', { answer: clientPath('/proc') });
    await press(`更改${name}`);
    // A change of the video folder has to be confirmed first, unlike that of the screenshot
    // folder.
    if (name.startsWith('缓存')) await press('确定');
    const hints = `[...document.querySelectorAll('.hint')].map(({ innerText }) => innerText)`;
    await app.until(`${hints}.at(-1) === '当前文件夹不可用, 再换一个试试吧~'`);
  }
  expect(await app.client.do('store', { get: 'cacheVideo' })).toBe(clientPath(root));
  await press('桌面');
  // A valid choice removes the hint of its own row, and the one for the videos stays.
  await app.until(`document.querySelectorAll('.hint').length === 1`);
  await expect.poll(() => app.client.do('store', { get: 'screenShot' }), soon).toMatch(/笔记截屏[/\\]$/);
});

test('after a change of folder, unfinished lessons start again, and finished ones stay where they are', async () => {
  // The old places must be noted now, because the change below moves the unfinished lessons.
  const old = await lessons();
  const root = await testFolder();
  await app.client.do('dialog', { answer: clientPath(root) });
  await press('更改缓存视频保存路径');
  await app.person.sees('更换路径需重新下载');
  await press('确定');
  await seesFolder(root);
  // The folder does not exist at first, and a failed reading counts as empty until it does. One
  // entry is expected, since one lesson is loaded at a time.
  await expect.poll(() => readdir(join(root, 'video')).catch(() => []), soon).toHaveLength(1);
  // The finished lesson comes first in the list and keeps its files. What had been loaded of the
  // other two is removed.
  expect(old.map(({ folder }) => existsSync(folder))).toEqual([true, false, false]);

  await app.push('/cache');
  // Either lesson may be the first.
  const running = (await app.until<string>(`document.querySelector('.pause')?.ariaLabel`, patience)).slice(2);
  // The label is 暂停 followed by the name, so cutting two characters leaves the name of the running
  // lesson.
  const waiting = ['比较分数的大小', '同分母分数的加法'].find((name) => name !== running)!;
  // The waiting lesson is back at 0.0MB, because parts from the old folder are not carried over.
  expect(await rows()).toEqual([
    [running, expect.stringMatching(/^0\.\dMB/)],
    [waiting, '等待中 0.0MB/ 1MB'],
  ]);

  await press(`删除${running}`);
  // The first click asks for the deletion, and this one confirms it in the dialog.
  await press('删除');
  await expect.poll(rows, soon).toHaveLength(1);
  await expect.poll(() => readdir(join(root, 'video')), soon).toEqual([]);
  // The other lesson follows by itself.
  isStalled = false;
  // The unfinished list becomes empty when the remaining lesson is complete.
  await app.until(`document.querySelector('.cache-list .empty')`, patience);

  await app.person.clicks('已下载');
  // Two are left: the one finished in the old folder and the one just finished in the new folder.
  await app.person.sees('已缓存2/8章');
  await press('删除认识分数');
  await press('删除');
  // The deletion must reach the old folder, although another one is now set.
  await expect.poll(() => existsSync(old[0].folder), soon).toBe(false);
  // The lesson in the new folder is not touched by it.
  expect(await readdir(join(root, 'video'))).toHaveLength(1);
  expect(await app.person.reads()).not.toContain('认识分数');
});
