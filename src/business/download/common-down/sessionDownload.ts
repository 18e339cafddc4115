// Downloads large files for the home window, mainly the client's installer.
import { basename, dirname, join } from 'node:path';
import { APP_DATA_PATH } from '@/config/paths';
import { CommonDownloadLog } from '@/logger';
import { isInside } from '@/shell/system/isInside';
import { transfer, type TransferError, type TransferOptions } from '../transfer';
import { type FileProgress, fileProgress, type FileRecord } from './singleFile';

export interface SessionDownloadOptions extends Pick<TransferOptions, 'signal'> {
  directory?: string;
  /** May contain folders below the directory. */
  filename: string;
  /** Here `speed` is the number of bytes since the last report. */
  onProgress?: (progress: FileProgress & { filename: string }) => void;
  onCompleted?: (record: FileRecord) => void;
  /** Called at every interruption, even if the download continues after it. */
  onError?: (state: 'interrupted') => void;
}

/** The download fails after this many attempts in a row that bring no new bytes. */
const MOST_IN_VAIN = 3;
const SILENCE_MS = 60_000;
const PROGRESS_EVERY_MS = 500;

/** Downloads a file, and continues if it is interrupted in the middle. In the result `path` is the directory. */
export async function download(url: string, options: SessionDownloadOptions): Promise<FileRecord> {
  const { directory = APP_DATA_PATH, filename, signal } = options;
  const path = join(directory, filename);
  if (!isInside(directory, dirname(path))) throw new Error(`not a file of ${directory}: ${filename}`);
  let [received, furthest, inVain] = [0, 0, 0];
  const interrupted = (outcome: 'canResume' | 'cancel'): void => {
    CommonDownloadLog.info(`下载中断 interrupted ${outcome}`, path);
    options.onError?.('interrupted');
  };
  const { totalSize } = await transfer(url, dirname(path), {
    fileName: basename(path),
    withLogin: true,
    signal,
    timeout: SILENCE_MS,
    progressThrottle: PROGRESS_EVERY_MS,
    onProgress(progress) {
      const { downloaded } = progress;
      const speed = downloaded > received ? downloaded - received : downloaded;
      options.onProgress?.({ ...fileProgress(progress), speed, filename });
      received = downloaded;
    },
    mayResume(hasBegun) {
      if (!hasBegun) return false;
      inVain = received > furthest ? 0 : inVain + 1;
      furthest = Math.max(furthest, received);
      if (inVain === MOST_IN_VAIN) return false;
      interrupted('canResume');
      return true;
    },
  }).catch((error: TransferError) => {
    interrupted('cancel');
    CommonDownloadLog.error('下载失败：', error.message, url);
    throw error;
  });
  const record: FileRecord = { filename, path: directory, fileSize: totalSize, mimeType: '', url };
  options.onCompleted?.(record);
  return record;
}
