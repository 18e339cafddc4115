/*
 * Downloads one file through a Downloader and converts between its terms and those of the callers.
 * Progress values are renamed on their way to `onProgress`, a failure becomes an error with a
 * message in Chinese, and the result becomes a FileRecord. sessionDownload.ts shares the record
 * and the progress conversion, but runs its own transfer.
 */
import { APP_DATA_PATH } from '@/config/paths';
import { CommonDownloadLog } from '@/logger';
import type { TransferError, TransferProgress } from '../transfer';
import { Downloader } from './Downloader';

export interface FileRecord {
  filename: string;
  /**
   * Holds the `filePath` of the finished transfer here, but only the directory in records from
   * sessionDownload.ts.
   */
  path: string;
  fileSize: number;
  mimeType: '';
  url: string;
}

export interface FileProgress {
  percent: number;
  speed: number;
  transferredBytes: number;
  totalBytes: number;
}

export interface SingleFileOptions {
  directory?: string;
  /** If missing, the server or the address names the file. */
  filename?: string;
  override?: boolean;
  timeout?: number;
  onStarted?: (url: string, helper: Downloader) => void;
  onProgress?: (progress: FileProgress, helper: Downloader) => void;
  onError?: (error: Error, helper: Downloader) => void;
  onCompleted?: (record: FileRecord) => void;
}

export const fileProgress = ({ progress, speed, downloaded, total }: TransferProgress): FileProgress => ({
  percent: progress,
  speed,
  transferredBytes: downloaded,
  totalBytes: total,
});

const forPupil = (cause: TransferError): Error =>
  new Error(
    cause.fault === 'timeout'
      ? '文件下载超时！请检查您的网络状况'
      : `文件下载失败！请检查您的网络状况 ${cause.message}`,
    { cause },
  );

/** Downloads one file with the pupil's login. */
export async function download(url: string, options: SingleFileOptions = {}): Promise<FileRecord> {
  // A timeout of 0 counts as missing, because `||` below replaces it with 4000 too. The other
  // defaults apply to undefined only.
  const { directory = APP_DATA_PATH, filename, override = false, timeout } = options;
  const helper: Downloader = new Downloader(url, directory, {
    fileName: filename,
    override,
    timeout: timeout || 4000,
    withLogin: true,
    onProgress: (progress) => options.onProgress?.(fileProgress(progress), helper),
  });
  const running = helper.start().catch((cause: TransferError) => {
    const error = forPupil(cause);
    // An exception in the caller's `onError` is only logged, so the promise still rejects with the
    // download error.
    try {
      options.onError?.(error, helper);
    } catch (fault) {
      CommonDownloadLog.error('onError', fault);
    }
    throw error;
  });
  options.onStarted?.(url, helper);
  const { fileName, filePath, totalSize } = await running;
  const record: FileRecord = { filename: fileName, path: filePath, fileSize: totalSize, mimeType: '', url };
  options.onCompleted?.(record);
  return record;
}
