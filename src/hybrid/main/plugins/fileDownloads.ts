import { basename, dirname } from 'node:path';
import { asTransferError, transfer, type TransferProgress } from '@/business/download/transfer';
import { checkSignature, isPagesInstaller } from '@/business/upgrade/installer';
import { inOwnFolders } from '@/common/system/file/pagePaths';
import { DownloadLog } from '@/logger';
import { removeFile } from '@/shell/system/disk';
import { Md5File } from '@/utils/md5File';
import { errorJson } from '@/utils/errors';
import { type Answer, DownloadResult, type DownloadStart } from './requests';

const SILENCE_MS = 60_000;
const PROGRESS_EVERY_MS = 500;

/**
 * Deletes the file unless its digest is the one that the page expects. An installer must also be signed by the school.
 */
async function check(file: string, md5: string | undefined, isInstaller: boolean): Promise<void> {
  try {
    const { md5: found } = await Md5File.createMd5(file);
    if (md5 && md5.toLowerCase() !== found) throw new Error(`the digest is ${found}, not ${md5}`);
    if (isInstaller) await checkSignature(file);
  } catch (error) {
    await removeFile(file);
    throw error;
  }
}

async function fetchFile(
  { url = '', path = '', md5 }: DownloadStart,
  signal: AbortSignal,
  onProgress: (progress: TransferProgress) => void,
): Promise<string> {
  const isInstaller = isPagesInstaller(path);
  const file = isInstaller ? path : inOwnFolders(path);
  const { filePath } = await transfer(url, dirname(file), {
    fileName: basename(file),
    timeout: SILENCE_MS,
    progressThrottle: PROGRESS_EVERY_MS,
    withLogin: true,
    needsContent: true,
    signal,
    onProgress,
  });
  await check(filePath, md5, isInstaller);
  return filePath;
}

/** Single files that a page downloads. They end with the page. */
export class FileDownloads {
  private readonly running = new Map<string, AbortController>();

  constructor(private readonly answer: Answer) {}

  async start(start: DownloadStart): Promise<void> {
    const { id, onProgressCallback, onFinishedCallback } = start;
    this.stop(String(id));
    const stopper = new AbortController();
    this.running.set(String(id), stopper);
    const finish = (result: number, path = ''): void => {
      // A page that has stopped the download would treat any end as a failure.
      if (stopper.signal.aborted) return;
      this.running.delete(String(id));
      this.answer(onFinishedCallback, { id, result, path });
    };
    const progress = ({ downloaded: current, total, speed }: TransferProgress): void =>
      this.answer(onProgressCallback, { id, current, total, speed: speed / 1024 });
    try {
      finish(DownloadResult.DONE, await fetchFile(start, stopper.signal, progress));
    } catch (error) {
      DownloadLog.error('a page’s file', errorJson(error));
      finish(asTransferError(error).fault === 'diskFull' ? DownloadResult.DISK_FULL : DownloadResult.FAILED);
    }
  }

  /** Returns false when there is no such download. */
  stop(id: string): boolean {
    this.running.get(id)?.abort();
    return this.running.delete(id);
  }

  close(): void {
    for (const id of [...this.running.keys()]) this.stop(id);
  }
}
