import { DownloadLog as log } from '@/logger';
import { asyncPool } from '@/utils/pending';
import type { ZipDoneRecord, ZipItem } from '../source-manager';
import { type DownloadErrorData, DownloadTask, type TaskOptions } from './DownloadTask';

export interface BatchConfig extends TaskOptions {
  /** If true, the first error ends the batch, and `onEnd` is not called. */
  whenErrorStop: boolean;
  /** Errors of these source types never end the batch. */
  ignoreSourceType: readonly number[];
  parallel: number;
}

export interface BatchProgress {
  /** How many percent of the zips have arrived. */
  progress: number;
  /** The bytes of these zips. */
  total: number;
  downloaded: number;
  /** In bytes per second. */
  speed: number;
}

export type FailedItem = ZipItem & { error: DownloadErrorData | undefined };

export interface BatchListener {
  /** Called at most once a second. */
  onProgress?(progress: BatchProgress): void;
  /** Called for each zip except the one that completes the batch. */
  onEndSingle?(record: ZipDoneRecord, item: ZipItem): void;
  onError?(error: DownloadErrorData | undefined, item: ZipItem): void;
  /** Both lists are in the order in which their zips ended. */
  onEnd?(records: ZipDoneRecord[], failed: FailedItem[]): void;
}

const defaults: BatchConfig = {
  timeout: 200_000,
  whenErrorStop: false,
  parallel: 4,
  ignoreSourceType: [],
  ignoreMD5Check: false,
  ignoreZip: false,
  longestPause: 2400,
};

const REPORT_EVERY_MS = 1000;
const WATCH_EVERY_MS = 3000;
const STALLED_AFTER_MS = 15_000;
/** A finished zip counts with this speed. Otherwise a lesson from the cache would seem to make no progress. */
const ENDED_SPEED = 10_000;

/** Downloads a list of zips, several at a time. Each object is used for one run. */
export class BatchTaskRunner {
  private readonly list: readonly ZipItem[];
  private readonly config: BatchConfig;
  private status: 'init' | 'stop' | 'endAll' = 'init';
  private readonly running = new Map<DownloadTask, { path: string; lastActiveTime: number }>();
  private readonly endRecord: ZipDoneRecord[] = [];
  private readonly errorRecord: FailedItem[] = [];
  /** The latest speed of each zip that has made progress since the last report. */
  private readonly speeds = new Map<DownloadTask, number>();
  /** Set while the batch is interrupted. */
  private interruption: { end: () => void; over: Promise<void> } | undefined;
  private lastReportTime = 0;

  constructor(
    { list, config }: { list: readonly ZipItem[]; config?: Partial<BatchConfig> },
    private readonly listener: BatchListener,
  ) {
    this.list = list;
    this.config = { ...defaults, ...config };
  }

  /** Resolves when no task is running any more. The listener gets the outcome. */
  async start(): Promise<void> {
    this.lastReportTime = performance.now();
    const watchdog = setInterval(() => this.restartStalled(), WATCH_EVERY_MS);
    try {
      await asyncPool(this.config.parallel, this.list, (item) => this.run(item));
    } finally {
      clearInterval(watchdog);
    }
  }

  /** After this the listener is not called any more. */
  stop(): void {
    log.info('[BatchTask] stop');
    if (this.status !== 'init') return;
    this.status = 'stop';
    this.stopTasks();
    this.resume();
  }

  /**
   * Leaves the line to a zip that is urgent, until `resume` is called. If the batch is just fetching that zip, it goes on
   * with it. Other zips that have not arrived yet begin anew later.
   */
  interrupt({ fullPath }: ZipItem): void {
    if (this.interruption || this.status !== 'init') return;
    let end = (): void => {};
    this.interruption = { over: new Promise((done) => (end = done)), end };
    this.stopTasks(fullPath);
  }

  resume(): void {
    this.interruption?.end();
    this.interruption = undefined;
  }

  private stopTasks(except?: string): void {
    for (const [task, { path }] of this.running) {
      if (path === except) continue;
      log.info(`[BatchTask] doStop instance ${path}`);
      task.stop();
    }
  }

  private async run(item: ZipItem): Promise<void> {
    while (this.interruption) await this.interruption.over;
    if (this.status !== 'init') return;
    const task = new DownloadTask(item, this.config);
    const activity = { path: item.fullPath, lastActiveTime: performance.now() };
    const active = (): void => void (activity.lastActiveTime = performance.now());
    this.running.set(task, activity);
    task.on('turn', active).on('progress', active);
    task.on('progress', ({ speed }) => this.measure(task, speed));
    task.on('end', (record) => this.ended(task, record, item));
    task.on('error', (error) => this.failed(task, error, item));
    await task.start();
    // The task has neither ended nor failed, so it was interrupted.
    if (this.running.delete(task)) await this.run(item);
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
    // The type comes from the item, because there may be no error record, for example if a skin's server is silent.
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
    if (this.status !== 'init' || performance.now() - this.lastReportTime <= REPORT_EVERY_MS) return;
    const sum = (numbers: number[]): number => numbers.reduce((all, one) => all + one, 0);
    this.listener.onProgress?.({
      progress: Math.round((this.endRecord.length / this.list.length) * 100),
      total: sum(this.endRecord.map(({ totalSize }) => totalSize)),
      downloaded: sum(this.endRecord.map(({ downloadedSize }) => downloadedSize)),
      speed: sum([...this.speeds.values()]),
    });
    this.lastReportTime = performance.now();
    this.speeds.clear();
  }

  /** A restart does not count as activity. A task that stays silent therefore loses an attempt at every check. */
  private restartStalled(): void {
    for (const [task, { path, lastActiveTime }] of this.running) {
      const idle = performance.now() - lastActiveTime;
      if (idle <= STALLED_AFTER_MS) continue;
      log.error(`[BatchTask] 超时检测： ${path} 超过${idle}ms未能有进展， isRequesting:${task.getStatus()}`);
      task.handleNoResponse();
    }
  }
}
