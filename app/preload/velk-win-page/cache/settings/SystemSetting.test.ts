// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { mountPage } from '@test/support/homePages';
import type { CachedLesson } from '@kit/playback/lessons';
import { conf } from '../../shell/conf';
import { lessonDownloadManager as manager } from '../downloadManager';
import SystemSetting from './SystemSetting.vue';

type Options = { type?: string; path: string };
type Answer = (answer: object) => void;

/**
 * The state of the simulated client. The operations below read it at each call, so a test can set
 * it after the page's single FileManager exists. `asked` collects the paths whose free space was
 * requested.
 */
const host = {
  folders: {} as Record<string, string>,
  picked: '',
  freeSpace: 100,
  canWrite: true,
  asked: [] as unknown[],
};

/** The client's answers, by the names of the operations. */
const answers: Record<string, (options: Options) => object> = {
  getDir: ({ type = '' }) => ({ path: host.folders[type] }),
  setDir: ({ type = '', path }) => ((host.folders[type] = path), {}),
  openDir: () => ({ path: host.picked }),
  checkDiskSpace: ({ path }) => (host.asked.push(path), { freeSpace: host.freeSpace }),
  writeFile: () => ({ result: host.canWrite }),
  deleteFile: () => ({ result: true }),
};

/**
 * Puts the operations on the instance itself and answers at once with code 200, so `ask` in
 * files.ts resolves with the data.
 */
class FileManager {
  constructor() {
    for (const [name, answer] of Object.entries(answers))
      Object.assign(this, { [name]: (options: Options, tell: Answer) => tell({ code: 200, data: answer(options) }) });
  }
}
Object.assign(conf.KCefClient, { FileManager });

/**
 * Resets what an earlier test may have changed, then applies `given`. The folders are set last and
 * end in a separator, as the client stores them.
 */
async function open(given: Partial<typeof host> = {}, unfinished: Partial<CachedLesson>[] = [], isRenewed = true) {
  Object.assign(host, { freeSpace: 100, canWrite: true, asked: [] }, given);
  host.folders = { screenShot: 'D:\\shots\\', cacheVideo: 'D:/old/' };
  vi.spyOn(manager, 'getCacheFiles').mockResolvedValue({});
  vi.spyOn(manager, 'unEndFiles', 'get').mockReturnValue(unfinished as CachedLesson[]);
  const renew = vi.spyOn(manager, 'renewUnfinished').mockResolvedValue(isRenewed);
  const page = await mountPage(SystemSetting, {});
  return { ...page, renew, change: () => page.click('更改缓存视频保存路径') };
}

// The limit is inclusive: 100 passes and 99 does not. The present folder has no free space here,
// so its empty hint shows that the change ended before the disk was checked.
test.each([
  ['with room for a hundred megabytes', { picked: 'E:\\new' }, 'E:/new/', ''],
  ['with less', { picked: 'E:\\new', freeSpace: 99 }, 'D:/old/', '新路径磁盘空间不足，请重新选择缓存路径'],
  ['that cannot be written', { picked: 'E:\\new', canWrite: false }, 'D:/old/', '当前文件夹不可用, 再换一个试试吧~'],
  ['that is the present one', { picked: 'D:\\old', freeSpace: 0 }, 'D:/old/', ''],
])('a cache folder %s', async (_, given, cacheVideo, hint) => {
  const page = await open(given);
  await page.change();
  // `E:\new` is picked, becomes `E:/new` for the page, and is stored as `E:/new/`.
  expect([host.folders.cacheVideo, page.text('section:last-of-type .hint')]).toEqual([cacheVideo, hint]);
  // The client names drives with a backslash.
  expect(host.asked.filter((path) => path !== 'E:\\new')).toEqual([]);
  expect(page.text('section:last-of-type .choice span')).toBe(cacheVideo.slice(0, -1));
});

// The question comes before the picker, so 取消 leaves the lessons untouched. After 确定 the restart
// fails, and the new folder must not reach the client.
test('with unfinished lessons the pupil is asked first, and the folder stays if they cannot restart', async () => {
  const page = await open({ picked: 'E:/new' }, [{ id: '1' }], false);
  const answer = async (text: string) => {
    page
      .all('.quit-dialog-wrap [role=button]')
      .find((button) => button.textContent === text)!
      .click();
    await page.pass();
  };
  await page.change();
  await answer('取消');
  expect([page.renew.mock.calls.length, host.folders.cacheVideo]).toEqual([0, 'D:/old/']);
  await page.change();
  await answer('确定');
  expect([page.renew.mock.calls.length, host.folders.cacheVideo]).toEqual([1, 'D:/old/']);
  // Neither the question nor the notice about the running restart may stay open after the failure.
  expect([page.text('.quit-dialog-wrap'), page.text('.hint')]).toEqual(['', expect.stringContaining('路径未更换')]);
});
