import { EventEmitter } from 'node:events';
import { inTurn } from '@/utils/inTurn';
import { DownloadErrorEnum } from '@/config/downloadError';
import { DownloadLog as log } from '@/logger';
import { isUnpacked, unpackPackage } from '../receipts';
import { sourceManager, type ZipDoneRecord, type ZipItem } from '../source-manager';
import { digestOf, sizeOf } from '../source-manager/sourceHandle';
import { CHECK_ZIP_MD5, type CheckResult, FILE_SIZE_CHECKER, ICheckerStatus } from '../sourceChecker';
import { transfer, TransferError, type TransferProgress, type Transferred } from '../transfer';

export interface DownloadErrorData {
  sourceType: number;
  type: DownloadErrorEnum;
  /** The code, "_" and the source type. */
  errType: string;
  message: string;
}

export interface TaskOptions {
  /** Milliseconds for which a request may stay silent. */
  timeout: number;
  /** A zip in the cache counts when it is not empty. What is downloaded is checked all the same: it is code. */
  ignoreMD5Check: boolean;
  /** The zip stays packed. */
  ignoreZip: boolean;
}

interface TaskEvents {
  /** No other task is busy with this zip any more. */
  turn: [];
  progress: [TransferProgress];
  end: [ZipDoneRecord];
  /** Empty answers and stalled requests leave no error behind. */
  error: [DownloadErrorData | undefined];
}

const ATTEMPTS_PER_URL = 3;
const RETRY_AFTER_MS = 100;
const PROGRESS_EVERY_MS = 500;
const LOOK_AFTER_MS = 5000;

/** By zip: the task that has asked for it last. */
const latest = new Map<string, DownloadTask>();

/** Brings one zip to the disk and unpacks it. Unless it is stopped, it ends with one "end" or one "error". */
export class DownloadTask extends EventEmitter<TaskEvents> {
  private readonly errorStack: DownloadErrorData[] = [];
  private request: AbortController | undefined;
  private isStopped = false;

  constructor(
    private readonly item: ZipItem,
    private readonly options: TaskOptions,
  ) {
    super();
  }

  /** Resolves when nothing is left to do, whatever the outcome. */
  async start(): Promise<void> {
    const { fileName, fullPath, extData } = this.item;
    log.info(`[DownloadTask] start: ${fileName}`);
    const look = setTimeout(() => {
      if (this.getStatus() || this.isStopped) return;
      log.error(`[DownloadTask] noResponseHandle sourceType=${extData.sourceType} 无响应检测_ 不在请求中，但也未完成`);
    }, LOOK_AFTER_MS);
    // Lessons, skins and downloads ahead of class share the cache. Who comes second finds the zip there, and until then
    // reports what the first one does: a class that waits does not seem to stand still.
    const first = latest.get(fullPath);
    const follow = (progress: TransferProgress): void => void this.emit('progress', progress);
    first?.on('progress', follow);
    latest.set(fullPath, this);
    const done = await inTurn(fullPath, () => {
      first?.off('progress', follow);
      return this.run();
    }).catch((error: Error) => this.record(DownloadErrorEnum.ProgramError, error.message));
    if (latest.get(fullPath) === this) latest.delete(fullPath);
    clearTimeout(look);
    if (done) this.emit('end', done);
    else if (!this.isStopped) this.giveUp();
  }

  /** A check or an unpacking that is under way goes on to its end. */
  stop(): void {
    this.isStopped = true;
    this.request?.abort();
  }

  /** Drops the request for the next attempt. Checking and unpacking end by themselves. */
  handleNoResponse(): void {
    this.request?.abort();
  }

  /** Whether a request is under way. */
  getStatus(): boolean {
    return this.request !== undefined;
  }

  private async run(): Promise<ZipDoneRecord | undefined> {
    if (this.isStopped) return undefined;
    if (this.item.isRefused) throw new Error('The digest, the tid or the id of the room is no plain name');
    this.emit('turn');
    if ((await this.isGood(false)) && (await this.unzip())) return this.doneRecord();
    for (const url of this.item.url) {
      if (url && typeof url !== 'string') throw new Error('程序错误：url未找到');
      for (let attempt = 0; attempt < ATTEMPTS_PER_URL; attempt++) {
        if (this.isStopped) return undefined;
        const fresh = await this.download(String(url));
        if (fresh && (await this.isGood(true)) && (await this.unzip())) return this.doneRecord(fresh);
      }
    }
    return undefined;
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
    return result.status === ICheckerStatus.SUCCESS;
  }

  private async download(url: string): Promise<Transferred | undefined> {
    const { targetPath, fileName } = this.item;
    this.request = new AbortController();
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
      if (error.fault === 'stopped') return undefined;
      const code = error.fault === 'diskFull' ? DownloadErrorEnum.DISKError : DownloadErrorEnum.NetWorkError;
      // A disk without room for the unpacked files has none for a second zip either: that is no new error.
      const isKnown = error.fault === 'diskFull' && this.errorStack.at(-1)?.type === DownloadErrorEnum.UnzipDiskError;
      if (!isKnown) this.record(code, error.message || '未知错误');
    } finally {
      this.request = undefined;
    }
    await new Promise((go) => setTimeout(go, RETRY_AFTER_MS));
    return undefined;
  }

  private async unzip(): Promise<boolean> {
    const { fullPath, targetUnzipPath } = this.item;
    if (this.options.ignoreZip) {
      log.info(`[DownloadTask] ignoreZip: ${fullPath}`);
      return true;
    }
    // The run that has taken this one's place may have filled the folder with a newer package by now.
    if (this.isStopped) return false;
    try {
      await unpackPackage(this.item);
      return true;
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      log.error(`[DownloadTask] handleUnzip: unzip error: ${targetUnzipPath}`, message);
      // An earlier class has left it whole: a full disk keeps no pupil from coming back.
      if (isUnpacked(this.item)) return true;
      const size = sizeOf(this.item) / 1024;
      // What had filled the disk is gone again by now.
      const isFull = code === 'ENOSPC' || (size > 0 && size >= sourceManager.getCacheDiskSpace());
      this.record(isFull ? DownloadErrorEnum.UnzipDiskError : DownloadErrorEnum.UNZipError, '');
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
