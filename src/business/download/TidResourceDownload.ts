import { join } from 'node:path';
import { ENTRY_FILE } from '@/business/container/protocol';
import { type LectureActionBus, LectureUpdateBus } from '@/business/room/lecture/LectureUpdateBus';
import { dataOf } from '@/business/signal/common/signalData';
import type { SignalRecord } from '@/business/signal/types';
import { ContainerName } from '@/enum/baseContainer';
import { DownloadEventType, type DownloadReport } from '@/enum/courseware';
import { ILectureUpdateEventName, ISignalResourceInterceptStatus as Status } from '@/enum/lecture';
import { ContainerSignalType } from '@/enum/signal';
import { CoursewareLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { endPause } from './batchTask';
import { type DownloadManager, downloadManager } from './downloadManager';

export const TidResourceErrorEnum = {
  SIZE_ERROR: '存储空间不足，释放空间后重试吧～',
  NET_ERROR: '网络不稳定，尝试更换网络重试吧～',
} as const;

/** The errors for a disk that was full during the download or during the unpacking. */
const DISK_FULL = ['1003', '1006'];

export interface NowSignalData {
  signal: SignalRecord;
  actionType: ContainerSignalType;
  container: { name: string; rootPath: string };
  /** A later page is due already. */
  isPast?: boolean;
}

export type Downloads = Pick<DownloadManager, 'queryTidSource' | 'checkSingleFinished' | 'runLectureSingleDownload'>;

const tidOf = ({ signal }: NowSignalData): unknown => dataOf(signal).tid;

/** Only signals that open or update an interaction need its resources. */
const needsResources = ({ actionType, container }: NowSignalData): boolean =>
  actionType === ContainerSignalType.Update ||
  (actionType === ContainerSignalType.Bootstrap && container.name !== ContainerName.courseContainer);

/** Holds a signal back while its package is fetched, and reports the progress to the room page. */
export class TidResourceDownload {
  /** For each package, the latest signal that had to wait for it. */
  private readonly tidMap = new Map<number, NowSignalData>();
  /** The signals that have gone on without their packages. */
  private readonly missed = new Set<NowSignalData>();
  private readonly running = new Map<number, Promise<boolean>>();
  /** The package whose progress the room page shows. */
  private nowTid: number | null = null;
  private isClosed = false;

  constructor(
    private readonly downloads: Downloads = downloadManager,
    private readonly bus: Pick<LectureActionBus, 'dispatchToRenderer'> = LectureUpdateBus,
  ) {}

  /** Resolves to false if the download has failed. The signal goes on in any case. */
  async handleTid(data: NowSignalData): Promise<boolean> {
    log.info('handleTid', data);
    if (!tidOf(data) || !needsResources(data)) {
      log.info(`handleSignalDownloadSource no tid or actionType=${needsResources(data)}`);
      return true;
    }
    const tid = Number(tidOf(data));
    const item = this.downloads.queryTidSource(tid);
    if (!item) {
      this.report(data, Status.NOFOUND);
      return true;
    }
    if (!this.running.has(tid) && this.downloads.checkSingleFinished(item)) return true;
    // The page that is due must have the line to itself. When it is there, its container leaves this signal out.
    if (data.isPast) return this.running.get(tid) ?? new Promise(() => undefined);
    this.tidMap.set(tid, data);
    if (this.nowTid !== tid) {
      this.stop();
      this.nowTid = tid;
      this.report(data, Status.ING);
    }
    // A package has only one run at a time, because two would write the same files.
    return this.running.get(tid) ?? this.start(tid);
  }

  /**
   * Fetches a package again because the pupil has asked for it. If it comes after its signal has gone on without it,
   * returns that signal once, so that it can be repeated.
   */
  async reTryTid(tid: unknown): Promise<SignalRecord | undefined> {
    const data = this.tidMap.get(Number(tid));
    if (!data) return undefined;
    const item = this.downloads.queryTidSource(Number(tid));
    if (item) endPause(item);
    const hasCome = (await this.handleTid(data)) && item;
    return hasCome && this.missed.delete(data) ? data.signal : undefined;
  }

  /** Stops all reports, so that the page of the next room hears nothing about a download that is still running. */
  close(): void {
    this.isClosed = true;
  }

  private start(tid: number): Promise<boolean> {
    let settle!: (isWell: boolean) => void;
    const outcome = new Promise<boolean>((resolve) => (settle = resolve));
    this.running.set(tid, outcome);
    const end = (isWell: boolean): void => {
      if (this.running.get(tid) === outcome) this.running.delete(tid);
      if (this.nowTid === tid) this.nowTid = null;
      settle(isWell);
    };
    try {
      this.downloads.runLectureSingleDownload(tid, ({ event, parameters }) => {
        const isWell = event === DownloadEventType.finish;
        if (!isWell && event !== DownloadEventType.downloadError) return;
        const data = this.tidMap.get(tid)!;
        if (isWell) this.report(data, Status.PASS);
        else {
          this.missed.add(data);
          this.report(data, Status.FAIL, failureOf(parameters));
        }
        end(isWell);
      });
    } catch (error) {
      log.error('runLectureSingleDownload', errorJson(error));
      end(true);
    }
    return outcome;
  }

  /** Ends the progress display for a package. Its download goes on, and its signal still waits. */
  private stop(): void {
    if (this.nowTid !== null) this.report(this.tidMap.get(this.nowTid)!, Status.ABORT);
    this.nowTid = null;
  }

  private report(data: NowSignalData, status: Status, failure?: object): void {
    if (this.isClosed) return;
    this.bus.dispatchToRenderer({
      event: ILectureUpdateEventName.SIGNAL_RESOURCE_INTERCEPT,
      data: { tid: tidOf(data), pageUrl: join(data.container.rootPath, ENTRY_FILE), status, ...failure },
    });
  }
}

function failureOf({ errType, errNo }: DownloadReport['parameters']): object {
  const [code = ''] = String(errType).split('_');
  return { errMsg: TidResourceErrorEnum[DISK_FULL.includes(code) ? 'SIZE_ERROR' : 'NET_ERROR'], errType, errNo };
}
