// Downloads that do not wait in the queue of lessons: plain files, the client's next installer, and course material,
// which goes into a folder that the pupil picks.
import { basename, dirname } from 'node:path';
import { checkSignature, isPagesInstaller } from '@/business/upgrade/installer';
import { ILectureDownloadCodeNo as Code } from '@/config/records/offlineLecture';
import { getOfflineNormalPath } from '@/common/system/file-manager/folders';
import { exists } from '@/common/system/file/fs2';
import { OfflineLog } from '@/logger';
import { host } from '@/shell';
import { removeFile, shortName, windowsName } from '@/shell/system/disk';
import { errorJson } from '@/utils/errors';
import { type SimpleCallback, SimpleNodeDownload } from '../common-down';
import type { TransferFault } from '../transfer';
import type { JobCallback, LectureDownloadTask, NotesRequest } from './types';

/**
 * How long a server may be silent. Only one course material is fetched at a time, so a dead one would block the next.
 */
const SILENCE_MS = 60_000;

/** Checks the client's next installer. The page hears that it has been fetched only if it may be opened. */
async function checkInstaller(file: string): Promise<void> {
  try {
    await checkSignature(file);
  } catch (error) {
    await removeFile(file);
    throw error;
  }
}

/** Returns nothing if the download cannot be started. The pupil gets a message then. */
export function justDownloadNormal(
  { url, path }: LectureDownloadTask,
  report: JobCallback,
): SimpleNodeDownload | undefined {
  if (!URL.canParse(url)) return void host.dialogs.error('下载', UNKNOWN_FAILURE);
  const isInstaller = isPagesInstaller(path);
  const place = isInstaller
    ? { targetPath: dirname(path), fileName: basename(path), timeout: SILENCE_MS }
    : { targetPath: path && exists(path) === 'dir' ? path : getOfflineNormalPath() };
  const fail = (): void => report('error', { code: Code.Failed, path: place.targetPath });
  const download = new SimpleNodeDownload({ url, ...place, withLogin: true }, (...[event, data]) => {
    if (event === 'progress') {
      report('progress', { ...data, type: 'progress', current: data.downloaded, speed: data.speed / 1024 || 1000 });
    } else if (event === 'end') {
      const end = { code: Code.SUCCESS, path: data.filePath, total: data.totalSize, current: data.totalSize };
      if (!isInstaller) return report('end', end);
      checkInstaller(data.filePath).then(
        () => report('end', end),
        (error: unknown) => {
          OfflineLog.error('the installer is refused', errorJson(error));
          fail();
        },
      );
    } else if (event === 'error') fail();
  });
  download.start();
  return download;
}

let isNotesRunning = false;

const UNKNOWN_FAILURE = '下载异常，请稍后尝试！';

/** Messages for failures that the pupil can do something about. */
const notesFailures: Partial<Record<TransferFault, string>> = {
  diskFull: '下载失败，存储空间不足，释放空间后重试吧～',
  file: '下载失败，文件无法保存到这里，换一个文件夹重试吧～',
};

/**
 * Replaces characters that a file name must not have, as in the title "第1讲: 1/2", and shortens long titles. A title
 * that contains ".." as a folder stays as it is, so that it is refused later.
 */
const asFileName = (title: string): string =>
  title.split(/[/\\]/).includes('..') ? title : shortName(windowsName(title));

/** Returns nothing while another download runs, and no instance if the pupil has not picked a folder. */
export async function justDownloadNotes(
  { url, name }: NotesRequest,
  callback: SimpleCallback,
): Promise<{ instance: SimpleNodeDownload | null } | undefined> {
  if (isNotesRunning) return void host.dialogs.error('课件下载', '当前正在下载课件中，请稍后再试');
  isNotesRunning = true;
  const targetPath = await host.dialogs.pickFolder({ title: '选择课件存储路径' }).catch((error: unknown) => {
    OfflineLog.error('justDownloadNotes', error);
    void host.dialogs.error('课件下载', '未找到存储文件夹，请重新选择尝试下载！');
    return null;
  });
  if (!targetPath) {
    isNotesRunning = false;
    OfflineLog.info('justDownloadNotes: no folder');
    return { instance: null };
  }
  const fileName = asFileName(String(name ?? ''));
  // A file with this name may contain notes of the pupil, so it is not overwritten.
  // Without a name from the page, whoever answers could name the file as a program.
  const file = { targetPath, fileName, override: false, isHarmless: fileName !== '' };
  const instance = new SimpleNodeDownload({ url, ...file, timeout: SILENCE_MS }, (...event) => {
    if (event[0] !== 'start' && event[0] !== 'progress') isNotesRunning = false;
    // Pages are not told about this failure. Without a message the pupil would think that the file was saved.
    if (event[0] === 'error') void host.dialogs.error('课件下载', notesFailures[event[1].fault] ?? UNKNOWN_FAILURE);
    callback(...event);
  });
  instance.start();
  return { instance };
}
