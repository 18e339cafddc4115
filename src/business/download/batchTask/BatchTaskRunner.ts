import { DownloadLog as log } from '@/logger';
import { asyncPool } from '@/utils/pending';
import type { ZipDoneRecord, ZipItem } from '../source-manager';
import { type DownloadErrorData, DownloadTask, type TaskOptions } from './DownloadTask';

export interface BatchConfig extends TaskOptions {
  /** The first error ends the batch, without an end report. */
  whenErrorStop: boolean;
  /** Source types whose errors never do. */
  ignoreSourceType: readonly number[];
  parallel: number;
}

export interface BatchProgress {
  /** Whole percent of the zips that have ended well, and their bytes. */
  progress: number;
  total: number;
  downloaded: number;
  /** Bytes per second. */
  speed: number;
}

export type FailedItem = ZipItem & { error: DownloadErrorData | undefined };

export interface BatchListener {
  /** At most once a second. */
  onProgress?(progress: BatchProgress): void;
  /** For each zip but the one that completes the batch. */
  onEndSingle?(record: ZipDoneRecord, item: ZipItem): void;
  onError?(error: DownloadErrorData | undefined, item: ZipItem): void;
  /** Both lists in the order in which their zips ended. */
  onEnd?(records: ZipDoneRecord[], failed: FailedItem[]): void;
}

const defaults: BatchConfig = {
  timeout: 200_000,
  whenErrorStop: false,
  parallel: 4,
  ignoreSourceType: [],
  ignoreMD5Check: false,
  ignoreZip: false,
};

const REPORT_EVERY_MS = 1000;
const WATCH_EVERY_MS = 3000;
const STALLED_AFTER_MS = 15_000;
/** A zip that has ended counts with this speed: a lesson from the cache does not seem to stand still. */
const ENDED_SPEED = 10_000;

/** Downloads a list of zips, some at a time. For one run only. */
export class BatchTaskRunner {
  private readonly list: readonly ZipItem[];
  private readonly config: BatchConfig;
  private status: 'init' | 'stop' | 'endAll' = 'init';
  private readonly running = new Map<DownloadTask, { path: string; lastActiveTime: number }>();
  private readonly endRecord: ZipDoneRecord[] = [];
  private readonly errorRecord: FailedItem[] = [];
  /** The latest of each zip that was heard of since the last report. */
  private readonly speeds = new Map<DownloadTask, number>();
  private lastReportTime = 0;

  constructor(
    { list, config }: { list: readonly ZipItem[]; config?: Partial<BatchConfig> },
    private readonly listener: BatchListener,
  ) {
    this.list = list;
    this.config = { ...defaults, ...config };
  }

  /** Resolves when no task is at work any more; the outcome goes to the listener. */
  async start(): Promise<void> {
    this.lastReportTime = Date.now();
    const watchdog = setInterval(() => this.restartStalled(), WATCH_EVERY_MS);
    try {
      await asyncPool(this.config.parallel, this.list, (item) => this.run(item));
    } finally {
      clearInterval(watchdog);
    }
  }

  /** The listener hears nothing after this. */
  stop(): void {
    log.info('[BatchTask] stop');
    if (this.status !== 'init') return;
    this.status = 'stop';
    for (const [task, { path }] of this.running) {
      log.info(`[BatchTask] doStop instance ${path}`);
      task.stop();
    }
    this.running.clear();
  }

  private async run(item: ZipItem): Promise<void> {
    if (this.status !== 'init') return;
    const task = new DownloadTask(item, this.config);
    const activity = { path: item.fullPath, lastActiveTime: Date.now() };
    const active = (): void => void (activity.lastActiveTime = Date.now());
    this.running.set(task, activity);
    task.on('turn', active).on('progress', active);
    task.on('progress', ({ speed }) => this.measure(task, speed));
    task.on('end', (record) => this.ended(task, record, item));
    task.on('error', (error) => this.failed(task, error, item));
    await task.start();
  }

  private ended(task: DownloadTask, record: ZipDoneRecord, item: ZipItem): void {
    log.info(`[BatchTask] end: sourceType=${record.sourceType} name=${record.fileName}`);
    this.running.delete(task);
    this.endRecord.push(record);
    if (this.isComplete()) return this.end();
    if (this.mayTell('onEndSingle')) this.listener.onEndSingle?.(record, item);
    this.measure(task, ENDED_SPEED);
  }

  private failed(task: DownloadTask, error: DownloadErrorData | undefined, item: ZipItem): void {
    this.running.delete(task);
    this.errorRecord.push({ ...item, error });
    if (this.mayTell('onError')) this.listener.onError?.(error, item);
    const { whenErrorStop, ignoreSourceType } = this.config;
    // The item's type, for there may be no error to ask: a skin whose server is silent must not end the lesson.
    if (whenErrorStop && !ignoreSourceType.includes(item.extData.sourceType)) this.stop();
    if (this.isComplete()) setImmediate(() => this.end());
  }

  private isComplete(): boolean {
    return this.endRecord.length + this.errorRecord.length === this.list.length;
  }

  private end(): void {
    if (!this.mayTell('onEnd')) return;
    this.status = 'endAll';
    this.listener.onEnd?.(this.endRecord, this.errorRecord);
  }

  private mayTell(event: keyof BatchListener): boolean {
    if (this.status === 'init') return true;
    log.info(`[BatchTask] 已停止 status=${this.status}，不在进行 callback 同步：  ${event}`);
    return false;
  }

  private measure(task: DownloadTask, speed: number): void {
    this.speeds.set(task, speed);
    if (this.status !== 'init' || Date.now() - this.lastReportTime <= REPORT_EVERY_MS) return;
    const sum = (numbers: number[]): number => numbers.reduce((all, one) => all + one, 0);
    this.listener.onProgress?.({
      progress: Math.round((this.endRecord.length / this.list.length) * 100),
      total: sum(this.endRecord.map(({ totalSize }) => totalSize)),
      downloaded: sum(this.endRecord.map(({ downloadedSize }) => downloadedSize)),
      speed: sum([...this.speeds.values()]),
    });
    this.lastReportTime = Date.now();
    this.speeds.clear();
  }

  /** A restart is no activity: a task that stays silent loses an attempt at every look. */
  private restartStalled(): void {
    for (const [task, { path, lastActiveTime }] of this.running) {
      const idle = Date.now() - lastActiveTime;
      if (idle <= STALLED_AFTER_MS) continue;
      log.error(`[BatchTask] 超时检测： ${path} 超过${idle}ms未能有进展， isRequesting:${task.getStatus()}`);
      task.handleNoResponse();
    }
  }
}
