// Downloads beside the queue of lessons: a plain file, the client's next installer, and course material into a folder
// that the pupil picks.
import { basename, dirname } from 'node:path';
import { checkSignature, isPagesInstaller } from '@/business/upgrade/installer';
import { ILectureDownloadCodeNo as Code } from '@/config/records/offlineLecture';
import { getOfflineNormalPath } from '@/common/system/file-manager/folders';
import { exists } from '@/common/system/file/fs2';
import { OfflineLog } from '@/logger';
import { host } from '@/shell';
import { removeFile, windowsName } from '@/shell/system/disk';
import { errorJson } from '@/utils/errors';
import { type SimpleCallback, SimpleNodeDownload } from '../common-down';
import type { TransferFault } from '../transfer';
import type { JobCallback, LectureDownloadTask, NotesRequest } from './types';

/** A silent server must not keep the pupil waiting for ever: only one material is fetched at a time. */
const SILENCE_MS = 60_000;

/** The installer lies where its opening looks for it, and is told as fetched only when it may be opened. */
async function checkInstaller(file: string): Promise<void> {
  try {
    await checkSignature(file);
  } catch (error) {
    await removeFile(file);
    throw error;
  }
}

/** Nothing when it cannot be started; the pupil is told so. */
export function justDownloadNormal(
  { url, path }: LectureDownloadTask,
  report: JobCallback,
): SimpleNodeDownload | undefined {
  if (!URL.canParse(url)) return void host.dialogs.error('下载', UNKNOWN_FAILURE);
  const isInstaller = isPagesInstaller(path);
  const place = isInstaller
    ? { targetPath: dirname(path), fileName: basename(path), httpsOnly: true, timeout: SILENCE_MS }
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

/** What the pupil can do something about. */
const notesFailures: Partial<Record<TransferFault, string>> = {
  diskFull: '下载失败，存储空间不足，释放空间后重试吧～',
  file: '下载失败，文件无法保存到这里，换一个文件夹重试吧～',
};

/** Titles such as "第1讲: 1/2" hold signs that names of files may not. A name that climbs stays, to be refused. */
const asFileName = (title: string): string => (title.split(/[/\\]/).includes('..') ? title : windowsName(title));

/** Nothing while another one runs; no instance when the pupil has picked no folder. */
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
  // The pupil may have written into the file that bears this name.
  const file = { targetPath, fileName, override: false };
  const instance = new SimpleNodeDownload({ url, ...file, timeout: SILENCE_MS }, (...event) => {
    if (event[0] !== 'start' && event[0] !== 'progress') isNotesRunning = false;
    // No page hears of it, and the pupil would take the file for saved.
    if (event[0] === 'error') void host.dialogs.error('课件下载', notesFailures[event[1].fault] ?? UNKNOWN_FAILURE);
    callback(...event);
  });
  instance.start();
  return { instance };
}
