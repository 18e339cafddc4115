import { throttle } from 'lodash-es';
import { DownloadLog } from '@/logger';
import { asyncPool } from '@/utils/pending';
import type { TransferError, TransferProgress, Transferred } from '../transfer';
import { Downloader } from './Downloader';

export interface BatchItem {
  url: string;
  targetPath: string;
  fileName: string;
}

const defaults = {
  /** Milliseconds that a transfer may be silent. */
  timeout: 200_000,
  whenErrorStop: false,
  /** Least milliseconds between two progress reports. */
  throttle: 500,
  parallel: 4,
};

/** However patient the caller is, a transfer that is silent for so long only holds up those behind it. */
const STALL_MS = 30_000;

/** Of one file. A line that breaks often needs a moment, so each of them is waited for longer than the one before. */
const MORE_TRIES = 3;
const PAUSE_MS = 1000;

export type BatchCallback = (
  ...event:
    | ['onProgress', TransferProgress, BatchItem]
    | ['onEndSingle', Transferred, BatchItem]
    /** Only when no file has failed. */
    | ['onEnd', Transferred[], BatchItem]
    | ['onError', { error: TransferError; finished: Transferred[] }, BatchItem]
) => void;

export interface BatchOptions {
  /** The native engine's way to report: the last file too has its "onEndSingle", and "onEnd" names the last item. */
  nativeDownload?: boolean;
  list: readonly BatchItem[];
  config?: Partial<typeof defaults>;
  callback: BatchCallback;
}

/** One run over many files, some at a time. After a stop it says nothing more. */
export class BatchDownload {
  status: 'init' | 'endAll' | 'stop' = 'init';
  private readonly config: typeof defaults;
  private readonly running = new Map<Downloader, BatchItem>();
  private readonly finished: Transferred[] = [];
  private readonly stopper = new AbortController();
  private readonly tellProgress;

  constructor(private readonly options: BatchOptions) {
    this.config = { ...defaults, ...options.config };
    this.tellProgress = throttle(
      (progress: TransferProgress, item: BatchItem) => options.callback('onProgress', progress, item),
      this.config.throttle,
    );
  }

  /** Ends when nothing runs any more; how it went is told to the callback. */
  async start(): Promise<void> {
    await asyncPool(this.config.parallel, this.options.list, (item) => this.fetch(item));
    this.tellProgress.cancel();
  }

  /** Files that have ended stay; of the others nothing does. */
  stop(): void {
    const names = [...this.running.values()].map(({ fileName }) => fileName);
    DownloadLog.info('nodeBatchDownload doStop', names);
    this.status = 'stop';
    this.stopper.abort();
    this.tellProgress.cancel();
    for (const downloader of this.running.keys()) downloader.stop();
  }

  private async fetch(item: BatchItem): Promise<void> {
    if (this.status === 'stop') return;
    let tries = 0;
    const downloader = new Downloader(item.url, item.targetPath, {
      fileName: item.fileName,
      needsContent: true,
      mayResume: () => tries++ < MORE_TRIES && this.pause(tries * PAUSE_MS),
      timeout: Math.min(this.config.timeout, STALL_MS),
      onProgress: (progress) => this.tellProgress(progress, item),
    });
    this.running.set(downloader, item);
    await downloader
      .start()
      .finally(() => this.running.delete(downloader))
      .then(
        (record) => this.ended(record, item),
        (error: TransferError) => this.failed(error, item),
      );
  }

  /** Gives false when the batch is stopped meanwhile. */
  private pause(ms: number): Promise<boolean> {
    return new Promise((done) => {
      const timer = setTimeout(done, ms, true);
      this.stopper.signal.addEventListener('abort', () => {
        clearTimeout(timer);
        done(false);
      });
    });
  }

  private ended(record: Transferred, item: BatchItem): void {
    if (this.status === 'stop') return;
    const { nativeDownload, list, callback } = this.options;
    const isLast = this.finished.push(record) === list.length;
    DownloadLog.info('nodeBatchDownload end:', `${this.finished.length}/${list.length}`, record.filePath);
    if (!isLast || nativeDownload) callback('onEndSingle', record, item);
    if (!isLast) return;
    this.status = 'endAll';
    callback('onEnd', this.finished, nativeDownload ? list[list.length - 1] : item);
  }

  private failed(error: TransferError, item: BatchItem): void {
    if (this.status === 'stop') return;
    DownloadLog.error('nodeBatchDownload error', item.fileName, error.message);
    this.options.callback('onError', { error, finished: [...this.finished] }, item);
    if (this.config.whenErrorStop) this.stop();
  }
}
