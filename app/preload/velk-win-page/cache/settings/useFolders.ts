import { reactive } from 'vue';
import { $Dialog } from '../../shell/widgets/dialog';
import { lessonDownloadManager as manager } from '../downloadManager';
import { canWrite, type FolderKind, folderOf, freeMegabytes, keepFolder, pickFolder } from './files';

const UNUSABLE = '当前文件夹不可用, 再换一个试试吧~';
const NO_SPACE = '新路径磁盘空间不足，请重新选择缓存路径';
const NOT_MOVED = '当前缓存任务处理失败，路径未更换，请稍后重试';

const LEAST_MEGABYTES = 100;

export interface Folder {
  /** "" until it is known. */
  path: string;
  /** Why the latest choice was not accepted. */
  hint: string;
  /** Whether the pupil is choosing a folder, so that no second picker may open. */
  isBusy: boolean;
}

const newFolder = (): Folder => reactive({ path: '', hint: '', isBusy: false });

async function whileBusy(folder: Folder, work: () => Promise<void>): Promise<void> {
  if (folder.isBusy) return;
  folder.isBusy = true;
  await work().finally(() => (folder.isBusy = false));
}

/** Removes a slash at the end. The client stores the path with it, but the picker returns it without. */
const withoutEnd = (path: string): string => path.replace(/(?<=.)\/+$/, '');

/** The folder for the pictures that a pupil takes in class as notes. */
export function useScreenshotFolder() {
  const folder = newFolder();

  const take = (choice: Promise<string>): Promise<void> =>
    whileBusy(folder, async () => {
      const path = withoutEnd(await choice);
      const isKept = path && (await canWrite(path)) && (await keepFolder('screenShot', path));
      folder.hint = isKept ? '' : UNUSABLE;
      // The first folder is shown even if it is unusable, since the hint refers to it.
      if (isKept || !folder.path) folder.path = path;
    });

  return {
    folder,
    choose: (type: FolderKind = 'screenShot') => take(folderOf(type)),
    pick: () => take(pickFolder('screenShot', folder.path)),
  };
}

/** Asks the pupil to confirm. */
const isConfirmed = (mainContent: string): Promise<boolean> =>
  new Promise((done) => {
    const end = (isSure: boolean) => () => {
      dialog.hide();
      done(isSure);
    };
    const onBtn = [
      { text: '取消', fn: end(false) },
      { text: '确定', fn: end(true) },
    ];
    const dialog = new $Dialog({ mainContent, onBtn, closeCallback: end(false) });
    dialog.show();
  });

/** The folder for downloaded lessons. Lessons that are already on disk stay where they are. */
export function useCacheFolder() {
  const folder = newFolder();

  /** Starts all unfinished lessons again, so that they are saved in the new folder. */
  async function renewLessons(): Promise<boolean> {
    if (manager.unEndFiles.length === 0) return true;
    const mainContent = '开始处理当前缓存任务，该期间请勿缓存其他视频，请稍后...';
    const waiting = new $Dialog({ mainContent, hasCloseBtn: false });
    waiting.show();
    return manager.renewUnfinished().finally(() => waiting.hide());
  }

  async function hintFor(path: string): Promise<string> {
    if (!(await canWrite(path))) return UNUSABLE;
    return (await freeMegabytes(path)) < LEAST_MEGABYTES ? NO_SPACE : '';
  }

  async function change(): Promise<void> {
    const isSure =
      manager.unEndFiles.length === 0 || (await isConfirmed('您有缓存任务还未完成，更换路径需重新下载，是否更换？'));
    if (!isSure) return;
    const path = withoutEnd(await pickFolder('cacheVideo', folder.path));
    folder.hint = '';
    if (!path || path === folder.path) return;
    folder.hint = await hintFor(path);
    if (folder.hint) return;
    // This also deletes their parts in the old folder, so the client must not use the new one yet.
    if (!(await renewLessons())) return void (folder.hint = NOT_MOVED);
    if (await keepFolder('cacheVideo', `${path}/`)) folder.path = path;
    else folder.hint = UNUSABLE;
  }

  return {
    folder,
    pick: () => whileBusy(folder, change),
    async read(): Promise<void> {
      folder.hint = '';
      folder.path = withoutEnd(await folderOf('cacheVideo')) || folder.path;
      await manager.getCacheFiles();
    },
  };
}
