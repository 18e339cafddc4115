import { type ContainerManager, containerManager } from '@/business/container/ContainerManager';
import { apmTool } from '@/common/monitor';
import { GRAY_SWITCH_KEYS, PC_STAGE_ENUM } from '@/config/businessConfig';
import { DownloadErrorEnum } from '@/config/downloadError';
import { runtimeConfig } from '@/config/runtimeConfig';
import { WhenErrorIgnoreSource } from '@/config/sourceType';
import { localData } from '@/data/localData';
import { IAPMToolPointName } from '@/enum/common';
import { DownloadEventType, type PackageOutcome } from '@/enum/courseware';
import { LocalDataKey } from '@/enum/storeKeys';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { CoursewareLog as log } from '@/logger';
import { eventHub } from '@/utils/events';
import {
  dataSplitByTid,
  formatOriginResource,
  hasTid,
  type LectureConfig,
  LectureDownload,
  type Lesson,
  type Reporter,
  type RunOptions,
  type SplitLesson,
} from './lectureDownload';
import { dropOutdated, isCached, isOutdated, isReady } from './receipts';
import { type LayoutOptions, type RoomId, sourceManager, type ZipItem } from './source-manager';

/** The packages of the present lesson. */
interface Source {
  curResourceId?: RoomId;
  resourcePackageList: ZipItem[];
  mainDownloadList: ZipItem[];
  idleDownloadList: ZipItem[];
}

/** A remote switch. `open` allows the split format, `cosCpy` keeps HD packages out of the Cocos package. */
interface OptimizeSwitch {
  open?: number;
  cosCpy?: number;
}

const defaults: RunOptions = {
  timeout: 300_000,
  whenErrorStop: true,
  parallel: 2,
  ignoreSourceType: WhenErrorIgnoreSource,
  ignoreMD5Check: false,
  ignoreZip: false,
  markPoint: true,
};

/** The key contains the folder, because two interactions may have the same zip and need it in their own folders. */
const keyOf = ({ fileName, targetUnzipPath }: ZipItem): string => `${fileName} ${targetUnzipPath}`;

function layOut(lesson: Lesson, options: LayoutOptions): Source {
  const { curResourceId, lastSendTid, downloadVolume } = lesson;
  const software = sourceManager.formatSourceData(lesson.softwarePackageList, curResourceId, options);
  const resourcePackageList = sourceManager.formatSourceData(lesson.resourcePackageList, curResourceId, options);
  const { mainList, idleList } = dataSplitByTid(resourcePackageList, lastSendTid, downloadVolume);
  return {
    curResourceId,
    resourcePackageList,
    mainDownloadList: [...software, ...mainList],
    idleDownloadList: idleList,
  };
}

function countCached(list: readonly ZipItem[]): void {
  const cached = list.filter(isCached);
  const point = IAPMToolPointName.LECTURE_DOWNLOAD_CACHE;
  apmTool._log2APMV2({ point, cacheCount: cached.length, fullCount: list.length });
}

/**
 * Downloads the course-ware of the class: the main list while the pupil enters, the idle list afterwards, and single
 * packages when a signal needs them.
 */
export class DownloadManager {
  private static instance: DownloadManager | undefined;

  private source: Source = { resourcePackageList: [], mainDownloadList: [], idleDownloadList: [] };
  /** The runs of this room over the main list and the idle list. */
  private readonly runs: LectureDownload[] = [];
  /** The single packages that are being fetched, with the reporters of all who wait for them. */
  private readonly singles = new Map<string, Reporter[]>();
  /** Packages that the school has changed. Their old folders stay, because a container still shows them. */
  private outdated: readonly ZipItem[] = [];
  private listening: (() => void)[] = [];

  constructor(private readonly containers: Pick<ContainerManager, 'isShown'> = containerManager) {}

  static getInstance(): DownloadManager {
    return (this.instance ??= new DownloadManager());
  }

  init(): void {
    this.destroy();
    const leave = (): void => this.stopDownload();
    this.listening = [
      // This uses the event hub, because all listeners of `onPCStageChange` are dropped just before the room is left.
      eventHub.on(`PC_STAGE_${PC_STAGE_ENUM.EXIT_ROOM}`, leave),
      // After a change of rooms, EXIT_ROOM is still the stage while the course-ware is fetched, and a stage is not
      // announced twice. Only this event tells then that the pupil has left.
      globalEventHub.on(Event.APP_CLASS_OVER, leave),
    ];
  }

  destroy(): void {
    for (const stop of this.listening.splice(0)) stop();
  }

  zuzevOzOptimizeConfig(): OptimizeSwitch {
    const switches = localData.get<Record<string, OptimizeSwitch | undefined>>(LocalDataKey.GRAY_CONFIG);
    return switches?.[GRAY_SWITCH_KEYS.ZUZEVOZ_OPTIMIZE] ?? {};
  }

  runLectureDownload(data: LectureConfig | undefined, report: Reporter): void {
    const lesson = formatOriginResource(data);
    const { open, cosCpy } = this.zuzevOzOptimizeConfig();
    const options = { hdSourceCopy: !cosCpy, reSourceSplit: Boolean(lesson.resourceSplitConfig) };
    const split = layOut(lesson, options);
    const whole = sourceManager.formatSourceData(lesson.sourceList, lesson.curResourceId, options);
    countCached(options.reSourceSplit ? split.mainDownloadList : whole);
    const isSplit = open && options.reSourceSplit;
    this.runMain(isSplit ? split : { ...split, mainDownloadList: whole, idleDownloadList: [] }, report);
  }

  /** Downloads the lesson of an AI room. These rooms only have the split format. */
  lectureDownload(data: SplitLesson | undefined, report: Reporter): void {
    this.runMain(layOut(data ?? {}, { hdSourceCopy: false, reSourceSplit: true }), report);
  }

  /** Downloads the idle list and calls back once, when every package has arrived or failed. */
  runLectureIdleDownload(config: object | undefined, answer: (allDoneList: PackageOutcome[]) => void): void {
    const list = this.source.idleDownloadList.filter((item) => !this.singles.has(keyOf(item)));
    if (list.length === 0) return answer([]);
    const options = { ...config, ...this._getConfig(), whenErrorStop: false, markPoint: false };
    this.begin(list, options, ({ parameters: { allDoneList } }) => {
      if (allDoneList) answer(allDoneList);
    });
  }

  /**
   * Fetches one package. The other runs wait meanwhile, so that the package has the whole line. If the package is
   * already being fetched, the new reporter joins that run.
   */
  runLectureSingleDownload(tid: string | number, report: Reporter): void {
    const item = this.queryTidSource(tid);
    if (!item) {
      const parameters = { errMsg: '没有找到对应资源！', errType: DownloadErrorEnum.ResourceError };
      return report({ event: DownloadEventType.downloadError, parameters });
    }
    const key = keyOf(item);
    const underWay = this.singles.get(key);
    if (underWay) return void underWay.push(report);
    const reporters = [report];
    this.singles.set(key, reporters);
    for (const run of this.runs) run.interrupt(item);
    new LectureDownload([item], { ...this._getConfig(), parallel: 1, markPoint: false }, (message) => {
      const isOver = message.event === DownloadEventType.finish || message.event === DownloadEventType.downloadError;
      if (isOver && this.singles.get(key) === reporters) this.singles.delete(key);
      if (this.singles.size === 0) for (const run of this.runs) run.resume();
      for (const tell of reporters) tell(message);
    }).start();
  }

  queryTidSource(tid: string | number): ZipItem | undefined {
    return this.source.resourcePackageList.find((item) => hasTid(item, tid));
  }

  /** Returns whether the zip is there and this run has unpacked it. */
  checkSingleFinished(item: ZipItem): boolean {
    // This reads the disk synchronously. If a signal had to wait here, the next signal could overtake it.
    const [hasZip, hasFolder] = [isCached(item), isReady(item)];
    log.info('checkSingleFinished', item.fullPath, hasZip, hasFolder);
    return hasZip && hasFolder;
  }

  /** Stops the runs over the main list and the idle list. Single packages go on, because signals wait for them. */
  stopDownload(): void {
    for (const run of this.runs.splice(0)) run.stop();
  }

  /**
   * Removes packages that the school has changed, so that pupils never see last week's slides. If a container still shows
   * such a package, this must be called again when it has turned to another page.
   */
  dropOutdated(): void {
    const list = this.outdated;
    this.outdated = list.filter((item) => isOutdated(item) && this.containers.isShown(item.tid));
    for (const item of list) {
      if (this.outdated.includes(item)) continue;
      dropOutdated(item).catch((error: Error) => log.error('dropOutdated', item.targetUnzipPath, error.message));
    }
  }

  private _getConfig(): RunOptions {
    return { ...defaults, ...runtimeConfig.lectureDownload, curResourceId: this.source.curResourceId };
  }

  private runMain(source: Source, report: Reporter): void {
    this.source = source;
    this.stopDownload();
    this.outdated = source.resourcePackageList;
    this.dropOutdated();
    this.begin(source.mainDownloadList, this._getConfig(), report);
  }

  private begin(list: readonly ZipItem[], options: RunOptions, report: Reporter): void {
    const isInUse = (item: ZipItem): boolean =>
      this.outdated.some(({ targetUnzipPath }) => targetUnzipPath === item.targetUnzipPath);
    const run = new LectureDownload(list, { ...options, isInUse }, report);
    this.runs.push(run);
    run.start();
  }
}

export const downloadManager = DownloadManager.getInstance();
