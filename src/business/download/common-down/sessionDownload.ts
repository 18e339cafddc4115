// A large file on behalf of the home window, the client's installer above all.
import { basename, dirname, join } from 'node:path';
import { APP_DATA_PATH } from '@/config/paths';
import { CommonDownloadLog } from '@/logger';
import { isInside } from '@/utils/isInside';
import { transfer, type TransferError } from '../transfer';
import { type FileProgress, fileProgress, type FileRecord } from './singleFile';

export interface SessionDownloadOptions {
  directory?: string;
  /** May lead into a folder below the directory. */
  filename: string;
  /** Its `speed` is the bytes since the last report. */
  onProgress?: (progress: FileProgress & { filename: string }) => void;
  onCompleted?: (record: FileRecord) => void;
  /** Also when the download then goes on. */
  onError?: (state: 'interrupted') => void;
}

const MOST_ATTEMPTS = 3;
const SILENCE_MS = 60_000;
const PROGRESS_EVERY_MS = 500;

/** A connection that breaks in the middle of the file is made again. The record's `path` is the directory. */
export async function download(url: string, options: SessionDownloadOptions): Promise<FileRecord> {
  const { directory = APP_DATA_PATH, filename } = options;
  const path = join(directory, filename);
  if (!isInside(directory, dirname(path))) throw new Error(`not a file of ${directory}: ${filename}`);
  for (let attempt = 1; ; attempt++) {
    let received = 0;
    const outcome = await transfer(url, dirname(path), {
      fileName: basename(path),
      withLogin: true,
      timeout: SILENCE_MS,
      progressThrottle: PROGRESS_EVERY_MS,
      onProgress(progress) {
        options.onProgress?.({ ...fileProgress(progress), speed: progress.downloaded - received, filename });
        received = progress.downloaded;
      },
    }).catch((error: TransferError) => error);
    if (!(outcome instanceof Error)) {
      const record: FileRecord = { filename, path: directory, fileSize: outcome.totalSize, mimeType: '', url };
      options.onCompleted?.(record);
      return record;
    }
    const canResume = received > 0 && attempt < MOST_ATTEMPTS && ['network', 'timeout'].includes(outcome.fault);
    CommonDownloadLog.info(`下载中断 interrupted ${canResume ? 'canResume' : 'cancel'}`, path);
    options.onError?.('interrupted');
    if (canResume) continue;
    CommonDownloadLog.error('下载失败：', outcome.message, url);
    throw outcome;
  }
}
