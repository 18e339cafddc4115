import { apmTool, Tracing } from '@/common/monitor';
import { DownloadErrorEnum, lectureErrorTypeMsg } from '@/config/downloadError';
import { sourceNameNoMap } from '@/config/sourceType';
import { memoryData } from '@/data/memoryData';
import { IAPMToolPointName } from '@/enum/common';
import { Cache, DownloadEventType, type DownloadReport, type PackageOutcome } from '@/enum/courseware';
import { ISignalResourceInterceptStatus } from '@/enum/lecture';
import { MemoryKey } from '@/enum/storeKeys';
import { CoursewareLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { type BatchConfig, BatchTaskRunner, type DownloadErrorData, type FailedItem } from '../batchTask';
import { isCached, isUnpacked } from '../receipts';
import { type RoomId, sourceManager, type ZipDoneRecord, type ZipItem } from '../source-manager';
import { sizeOf } from '../source-manager/sourceHandle';
import { recordSkins, skinsAmong, skinsOf } from '../themeLookup';
import { checkDataOK } from './description';

export interface RunOptions extends Partial<BatchConfig> {
  /** If true, the run is measured for the school's statistics. */
  markPoint: boolean;
  curResourceId?: RoomId;
}

export type Reporter = (report: DownloadReport) => void;
type Fields = Partial<DownloadReport['parameters']>;

const { AI, UI_CONFIG, THEME_ROOM, THEME_BEFORE } = sourceNameNoMap;

/** Pages can use these packages while the rest is still being downloaded, so each of them is reported at once. */
const announcedTypes = [THEME_ROOM, THEME_BEFORE, UI_CONFIG];

const traceValues = { started: 1, ended: 2, failed: -1, failedToUnpack: -2 } as const;

const SPARE_MEGABYTES = 200;
const STOP_AFTER_ERROR_MS = 1000;

/** Returns the megabytes that packages need for their zips and their unpacked files. */
export const roomNeededBy = (list: readonly ZipItem[]): number => (sizeOf(...list) * 4) / 1024;

const messageOf = (code: DownloadErrorEnum): string => lectureErrorTypeMsg[Number(code)];

function stepOf(results: readonly ZipDoneRecord[]): Cache {
  const cached = results.filter(({ useCache }) => useCache).length;
  return cached === 0 ? Cache.noCache : cached < results.length ? Cache.someCache : Cache.allCache;
}

function outcomesOf(results: readonly ZipDoneRecord[], failures: readonly FailedItem[]): PackageOutcome[] {
  const { PASS, FAIL } = ISignalResourceInterceptStatus;
  return [
    ...results.map(({ unzipPath, sourceType, tid }) => ({ path: unzipPath, sourceType, tid, status: PASS })),
    ...failures.map(({ targetPath, extData: { sourceType }, tid, error }) => ({
      path: targetPath,
      sourceType,
      tid,
      status: FAIL,
      errMsg: error?.message,
      errType: error?.errType,
    })),
  ];
}

/** One run over a list of packages, with the reports that pages expect. */
export class LectureDownload {
  private batch: BatchTaskRunner | undefined;
  /** In kilobytes, or the number of packages if the list has no sizes. */
  private total = 0;
  private totalDone = 0;
  private progress = 0;
  private networkspeed: number | undefined;

  constructor(
    private readonly list: readonly ZipItem[],
    private readonly options: RunOptions,
    private readonly report: Reporter,
  ) {}

  start(): void {
    const { list, options } = this;
    log.info('lectureDownload start', list.length, options);
    const { isOk, errorData } = checkDataOK(list);
    if (!isOk) {
      const code = DownloadErrorEnum.ProgramError;
      return this.fail(code, `${messageOf(code)} ${code}_${errorData?.data?.extData.sourceType ?? ''}`);
    }
    const size = sizeOf(...list);
    // Packages that are already there need no more space, so a pupil with a full disk can come back to the class.
    const need = roomNeededBy(list.filter((item) => !isCached(item) || !isUnpacked(item)));
    if (need > 0 && need + SPARE_MEGABYTES >= sourceManager.getCacheDiskSpace()) {
      return this.fail(DownloadErrorEnum.DISKError, messageOf(DownloadErrorEnum.DISKError));
    }
    const startTime = performance.now();
    this.total = size > 0 ? size : list.length;
    this.markPoint('started');
    this.batch = new BatchTaskRunner(
      { list, config: options },
      {
        onEndSingle: ({ sourceType }, item) => {
          this.totalDone += size > 0 ? sizeOf(item) : 1;
          if (announcedTypes.includes(sourceType)) this.send(DownloadEventType.finishOne, { sourceType });
        },
        onProgress: ({ speed }) => {
          this.networkspeed = Math.trunc(speed / 1000) || 0;
          this.sendMeasured(DownloadEventType.download);
        },
        onError: (error, item) => this.handleError(error, item),
        onEnd: (results, failures) => this._handleOnEnd(results, failures, Math.round(performance.now() - startTime)),
      },
    );
    void this.batch.start();
  }

  /** Stops the run. If all packages have arrived already, the last report still comes. */
  stop(): void {
    this.batch?.stop();
  }

  interrupt(urgent: ZipItem): void {
    this.batch?.interrupt(urgent);
  }

  resume(): void {
    this.batch?.resume();
  }

  private handleError(error: DownloadErrorData | undefined, item: ZipItem): void {
    if (sourceManager.checkSourceTypeErrorCanIgnore(item.extData.sourceType)) return;
    log.error('lectureDownload error', item.fileName, error);
    const { type = DownloadErrorEnum.DownloadError, errType = '-1' } = error ?? {};
    this.fail(errType, `${messageOf(type)} ${errType}`);
    this.markPoint(type === DownloadErrorEnum.UNZipError ? 'failedToUnpack' : 'failed');
  }

  private _handleOnEnd(results: ZipDoneRecord[], failures: FailedItem[], duration: number): void {
    const { markPoint, curResourceId: id = '' } = this.options;
    log.info('lectureDownload end', results.length, failures.length);
    this.totalDone = this.total;
    const skins = skinsAmong(results);
    if (Object.keys(skins).length > 0) recordSkins({ [id]: { ...skinsOf(id), ...skins } });
    const step = stepOf(results);
    this.sendMeasured(DownloadEventType.download, { step, allDoneList: outcomesOf(results, failures) });
    if (markPoint) apmTool._log2APMV2({ point: IAPMToolPointName.LECTURE_DOWNLOAD_TIME, duration });
    this.processLogic(results, id).then(
      (paths) => this.sendMeasured(DownloadEventType.finish, { step, ...paths }),
      (error: unknown) => {
        log.error('lectureDownload processLogic', errorJson(error));
        this.fail(DownloadErrorEnum.ProgramError, messageOf(DownloadErrorEnum.ProgramError));
      },
    );
    this.markPoint('ended');
  }

  /** Makes the packages ready for the room. */
  private async processLogic(results: ZipDoneRecord[], id: RoomId): Promise<Fields> {
    sourceManager.cacheSourceTypePath(results, id);
    const models = results.filter(({ sourceType }) => sourceType === AI);
    for (const { unzipPath } of models) await sourceManager.handleAISource(unzipPath);
    await sourceManager.handleCocosAsset(results);
    // If this run has brought no model, `makeSourcePathData2FE` sets the one from an earlier run again.
    memoryData.set(MemoryKey.AIModelPath, models.at(0)?.unzipPath);
    return sourceManager.makeSourcePathData2FE(results, id);
  }

  private markPoint(stage: keyof typeof traceValues): void {
    if (this.options.markPoint) Tracing.setTackingData('coursewareresult', traceValues[stage]);
  }

  private fail(errType: string, errMsg: string): void {
    this.send(DownloadEventType.downloadError, { errNo: -1, errType, errMsg });
    if (!this.options.whenErrorStop) return;
    setTimeout(() => {
      log.info('lectureDownload 下载有异常, 主动停止');
      this.stop();
    }, STOP_AFTER_ERROR_MS).unref();
  }

  private sendMeasured(event: DownloadEventType, fields: Fields = {}): void {
    this.progress = Math.min(Math.round((this.totalDone / this.total) * 100), 100);
    this.send(event, { networkspeed: this.networkspeed, ...fields });
  }

  private send(event: DownloadEventType, fields: Fields): void {
    this.report({
      event,
      parameters: { event, progress: this.progress, errNo: 0, errType: '', errMsg: '', ...fields },
    });
  }
}
