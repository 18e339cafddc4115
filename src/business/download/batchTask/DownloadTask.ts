import { EventEmitter } from 'node:events';
import { inTurn } from '@/utils/inTurn';
import { DownloadErrorEnum } from '@/config/downloadError';
import { DownloadLog as log } from '@/logger';
import { isFull } from '@/shell/system/disk';
import { isUnpacked, unpackPackage } from '../receipts';
import { sourceManager, type ZipDoneRecord, type ZipItem } from '../source-manager';
import { digestOf, sizeOf } from '../source-manager/sourceHandle';
import { CHECK_ZIP_MD5, type CheckResult, FILE_SIZE_CHECKER, ICheckerStatus, markUsed } from '../sourceChecker';
import { transfer, TransferError, type TransferProgress, type Transferred } from '../transfer';

export interface DownloadErrorData {
  sourceType: number;
  type: DownloadErrorEnum;
  /** The error code and the source type, joined by "_". */
  errType: string;
  message: string;
}

export interface TaskOptions {
  /** How many milliseconds a request may be silent. */
  timeout: number;
  /** Accepts every zip in the cache that is not empty. New downloads are always checked, because they contain code. */
  ignoreMD5Check: boolean;
  /** Does not unpack the zip. */
  ignoreZip: boolean;
  /** Returns whether a package may not be unpacked now. Its zip is the result then. */
  isInUse?: (item: ZipItem) => boolean;
  /** The pause before the last attempt, in milliseconds. Each earlier pause is half as long as the next one. */
  longestPause: number;
}

interface TaskEvents {
  /** The task begins, because no other task works on this zip any more. */
  turn: [];
  progress: [TransferProgress];
  end: [ZipDoneRecord];
  /** There is no error record if the only failures were empty responses and silent servers. */
  error: [DownloadErrorData | undefined];
}

const ATTEMPTS_PER_URL = 3;
const PROGRESS_EVERY_MS = 500;
const LOOK_AFTER_MS = 5000;

/** For each zip, the latest task that needs it. */
const latest = new Map<string, DownloadTask>();

/** For each zip whose next attempt has to wait, a function that lets it begin. */
const pauses = new Map<string, () => void>();

/** Ends the pause before the next attempt for a zip, because somebody needs it now. */
export const endPause = ({ fullPath }: ZipItem): void => pauses.get(fullPath)?.();

/** Downloads one zip and unpacks it. Unless the task is stopped, it emits either "end" or "error" once. */
export class DownloadTask extends EventEmitter<TaskEvents> {
  private readonly errorStack: DownloadErrorData[] = [];
  private request: AbortController | undefined;
  private isStopped = false;
  /** Whether the last request was aborted because the server was silent. */
  private wasSilent = false;
  private stopPause: (() => void) | undefined;

  constructor(
    private readonly item: ZipItem,
    private readonly options: TaskOptions,
  ) {
    super();
  }

  /** Resolves when the task is over, whether it has succeeded or not. */
  async start(): Promise<void> {
    const { fileName, fullPath, extData } = this.item;
    log.info(`[DownloadTask] start: ${fileName}`);
    const look = setTimeout(() => {
      if (this.getStatus() || this.isStopped) return;
      log.error(`[DownloadTask] noResponseHandle sourceType=${extData.sourceType} 无响应检测_ 不在请求中，但也未完成`);
    }, LOOK_AFTER_MS);
    // Lessons, skins and downloads ahead of a class share the cache. A second task for the same zip waits and then
    // finds it there. While it waits, it reports the progress of the first task, so that the pupil sees some.
    const first = latest.get(fullPath);
    const follow = (progress: TransferProgress): void => void this.emit('progress', progress);
    first?.on('progress', follow);
    latest.set(fullPath, this);
    endPause(this.item);
    const done = await inTurn(fullPath, () => {
      first?.off('progress', follow);
      return this.run();
    }).catch((error: Error) => this.record(DownloadErrorEnum.ProgramError, error.message));
    if (latest.get(fullPath) === this) latest.delete(fullPath);
    clearTimeout(look);
    if (done) this.emit('end', done);
    else if (!this.isStopped) this.giveUp();
  }

  /** Stops the download. A check or an unpacking that has begun still runs to its end. */
  stop(): void {
    this.isStopped = true;
    this.request?.abort();
    this.stopPause?.();
  }

  /** Aborts a silent request, so that the next attempt begins. Does not affect checking and unpacking. */
  handleNoResponse(): void {
    this.request?.abort();
  }

  /** Returns whether a request is running. */
  getStatus(): boolean {
    return this.request !== undefined;
  }

  private async run(): Promise<ZipDoneRecord | undefined> {
    if (this.isStopped) return undefined;
    if (this.item.isRefused) throw new Error('The digest, the tid or the id of the room is no plain name');
    this.emit('turn');
    if ((await this.isGood(false)) && (await this.unzip())) return this.doneRecord();
    const attempts = this.item.url.flatMap((url) => Array<unknown>(ATTEMPTS_PER_URL).fill(url));
    for (const [index, url] of attempts.entries()) {
      if (url && typeof url !== 'string') throw new Error('程序错误：url未找到');
      if (index > 0) await this.pause(attempts.length - 1 - index);
      if (this.isStopped) return undefined;
      const fresh = await this.download(String(url));
      if (fresh && (await this.isGood(true)) && (await this.unzip())) return this.doneRecord(fresh);
    }
    return undefined;
  }

  /**
   * Waits before the next attempt. A school that all pupils ask at once needs some seconds, and they must not come back
   * together. With several mirrors the first pauses are short, so that a broken mirror costs little time.
   */
  private async pause(attemptsAfterThis: number): Promise<void> {
    if (this.isStopped || this.wasSilent) return;
    const { fullPath } = this.item;
    const ms = (this.options.longestPause / 2 ** attemptsAfterThis) * (1 + Math.random() / 2);
    await new Promise<void>((go) => {
      const timer = setTimeout(go, ms);
      this.stopPause = () => {
        clearTimeout(timer);
        go();
      };
      pauses.set(fullPath, this.stopPause);
    });
    pauses.delete(fullPath);
  }

  private async isGood(isFresh: boolean): Promise<boolean> {
    const { fileName, fullPath, extData } = this.item;
    let result: CheckResult;
    if (this.options.ignoreMD5Check && !isFresh) {
      log.info(`[DownloadTask] ignoreMD5Check: ${fileName}`);
      result = FILE_SIZE_CHECKER(fullPath);
    } else {
      result = await CHECK_ZIP_MD5(fullPath, digestOf(extData));
    }
    if (result.status === ICheckerStatus.NOEQUAL) {
      this.record(DownloadErrorEnum.ProgramError, result.message);
      log.error('[DownloadTask] handleZipReady ZIP MD5 check failed', result.message);
    }
    const isGood = result.status === ICheckerStatus.SUCCESS;
    if (isGood && !isFresh) await markUsed(fullPath);
    return isGood;
  }

  private async download(url: string): Promise<Transferred | undefined> {
    const { targetPath, fileName } = this.item;
    this.request = new AbortController();
    this.wasSilent = false;
    try {
      return await transfer(url, targetPath, {
        fileName,
        timeout: this.options.timeout,
        signal: this.request.signal,
        progressThrottle: PROGRESS_EVERY_MS,
        onProgress: (progress) => this.emit('progress', progress),
      });
    } catch (error) {
      if (!(error instanceof TransferError)) throw error;
      this.wasSilent = error.fault === 'stopped';
      if (this.wasSilent) return undefined;
      const code = error.fault === 'diskFull' ? DownloadErrorEnum.DISKError : DownloadErrorEnum.NetWorkError;
      // If the disk was too full for the unpacked files, it is also too full for another zip. That is not a new error.
      const isKnown = error.fault === 'diskFull' && this.errorStack.at(-1)?.type === DownloadErrorEnum.UnzipDiskError;
      if (!isKnown) this.record(code, error.message || '未知错误');
    } finally {
      this.request = undefined;
    }
    return undefined;
  }

  private async unzip(): Promise<boolean> {
    const { fullPath, targetUnzipPath } = this.item;
    if (this.options.ignoreZip || this.options.isInUse?.(this.item)) {
      log.info(`[DownloadTask] ignoreZip: ${fullPath}`);
      return true;
    }
    // A later run may have replaced this one and put a newer package into the folder.
    if (this.isStopped) return false;
    try {
      await unpackPackage(this.item);
      return true;
    } catch (error) {
      log.error(`[DownloadTask] handleUnzip: unzip error: ${targetUnzipPath}`, (error as Error).message);
      // An earlier class may have unpacked the same package. Then the pupil can enter in spite of a full disk.
      if (isUnpacked(this.item)) return true;
      const size = sizeOf(this.item) / 1024;
      // The partly unpacked files have been removed by now, so the free space does not show that the disk was full.
      const isOutOfSpace = isFull(error) || (size > 0 && size >= sourceManager.getCacheDiskSpace());
      this.record(isOutOfSpace ? DownloadErrorEnum.UnzipDiskError : DownloadErrorEnum.UNZipError, '');
      return false;
    }
  }

  private doneRecord(fresh?: Transferred): ZipDoneRecord {
    const { fileName, fullPath, targetUnzipPath, sourceRootPath, resourceSplitConfig, extData } = this.item;
    const { sourceType, sourceTypeName, tag_id, tid } = extData;
    return {
      fileName,
      zipPath: fullPath,
      unzipPath: targetUnzipPath,
      sourceRootPath,
      sourceType,
      sourceTypeName,
      tag_id,
      tid,
      resourceSplitConfig,
      totalSize: fresh?.totalSize ?? 0,
      downloadedSize: fresh?.downloadedSize ?? 0,
      useCache: !fresh,
    };
  }

  private record(type: DownloadErrorEnum, message: string): undefined {
    const { sourceType } = this.item.extData;
    this.errorStack.push({ sourceType, type, errType: `${type}_${sourceType}`, message });
  }

  private giveUp(): void {
    const errors = this.errorStack.map(({ type, message }) => `${type} ${message}`).join(' > ');
    log.error(`[DownloadTask] triggerError ${this.item.fileName} 下载失败， 错误队列：${errors}`);
    this.emit('error', this.errorStack.at(-1));
  }
}
