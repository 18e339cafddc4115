import { setTimeout as pause } from 'node:timers/promises';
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
  /** How many milliseconds a transfer may be silent. */
  timeout: 200_000,
  whenErrorStop: false,
  /** The shortest time in milliseconds between two progress reports. */
  throttle: 500,
  parallel: 4,
};

/** The upper limit for `timeout`. A transfer that is silent for longer only delays the files after it. */
const STALL_MS = 30_000;

/** How often a file is tried again. The pause before each new try is longer, because a bad line may need some time. */
const MORE_TRIES = 3;
const PAUSE_MS = 1000;

export type BatchCallback = (
  ...event:
    | ['onProgress', TransferProgress, BatchItem]
    | ['onEndSingle', Transferred, BatchItem]
    /** Only reported if no file has failed. */
    | ['onEnd', Transferred[], BatchItem]
    | ['onError', { error: TransferError; finished: Transferred[] }, BatchItem]
) => void;

export interface BatchOptions {
  /** Reports like the native engine: "onEndSingle" also comes for the last file, and "onEnd" names the last item. */
  nativeDownload?: boolean;
  list: readonly BatchItem[];
  config?: Partial<typeof defaults>;
  callback: BatchCallback;
}

/** One run over many pieces of video, several at a time. After a stop nothing more is reported. */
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

  /** Resolves when no transfer is running any more. The callback gets the outcome. */
  async start(): Promise<void> {
    await asyncPool(this.config.parallel, this.options.list, (item) => this.fetch(item));
    this.tellProgress.cancel();
  }

  /** Stops the run. Finished files stay, and nothing is left of the others. */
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
      isHarmless: true,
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

  /** Waits, and resolves to false if the batch is stopped in the meantime. */
  private pause = (ms: number): Promise<boolean> => pause(ms, true, { signal: this.stopper.signal }).catch(() => false);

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
