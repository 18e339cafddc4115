import { MINI_TEMP_DISK_SIZE } from '@/config/coreConfig';
import { CoursewareLog as log } from '@/logger';
import { BatchTaskRunner } from './batchTask';
import { roomNeededBy, type SplitLesson } from './lectureDownload';
import { type ResourceItem, type RoomId, sourceManager, type ZipItem } from './source-manager';
import { itemsOf, withoutRepeats } from './source-manager/sourceHandle';

export const IPreDownloadStatus = { SUCCESS: 0, FAIL: 1, STOP: 2 } as const;
type Status = (typeof IPreDownloadStatus)[keyof typeof IPreDownloadStatus];

export interface ComingLesson extends Pick<SplitLesson, 'softwarePackageList' | 'resourcePackageList'> {
  id?: RoomId;
  resourceSplitConfig?: boolean | number;
  /** The old format: all packages in one list. */
  lecture?: ResourceItem[];
}

type Reply = (report: { id: number; status: Status }) => void;

const config = { ignoreZip: true, whenErrorStop: false, parallel: 2, timeout: 30_000 };

function zipsOf({ id, resourceSplitConfig = false, lecture, ...lists }: ComingLesson): ZipItem[] {
  const split = [...itemsOf(lists.softwarePackageList), ...itemsOf(lists.resourcePackageList)];
  const list = resourceSplitConfig && split.length > 0 ? split : lecture;
  return withoutRepeats(sourceManager.layOut(list, id, { reSourceSplit: resourceSplitConfig }));
}

/** Fetches the zips of coming lessons into the cache, one lesson at a time. The class later only has to unpack them. */
export class PreDownload {
  private static instance: PreDownload | undefined;

  /** The lessons after the present one. */
  private downloadQueue: ComingLesson[] = [];
  private present: { id: number; batch: BatchTaskRunner } | undefined;
  private reply: Reply | undefined;

  static getInstance(): PreDownload {
    return (this.instance ??= new PreDownload());
  }

  /** Replaces an earlier request. Nothing more is reported about that one. */
  startPreDownload(lessons: unknown, reply: Reply): void {
    if (!Array.isArray(lessons)) throw new TypeError('The lessons are no list');
    this.reply = reply;
    this.downloadQueue = lessons.map((lesson?: ComingLesson) => lesson ?? {});
    this.present?.batch.stop();
    this.tryNext();
  }

  /** Begins no further lesson. The present one is still fetched, but nothing more is reported about it. */
  stop(): void {
    this.downloadQueue = [];
    this._finished(this.present?.id ?? 0, IPreDownloadStatus.STOP);
  }

  private tryNext(): void {
    this.present = undefined;
    const lesson = this.downloadQueue.shift();
    if (!lesson) return;
    const [id, list] = [Number(lesson.id), zipsOf(lesson)];
    const types = list.map(({ extData }) => extData.sourceType);
    log.info('preDownload', id, types);
    const need = roomNeededBy(list);
    if (list.length === 0 || (need > 0 && need >= sourceManager.getCacheDiskSpace(MINI_TEMP_DISK_SIZE))) {
      return this._finished(id, IPreDownloadStatus.FAIL);
    }
    const finish = (status: Status) => (): void => {
      if (this.present?.batch === batch) this._finished(id, status);
    };
    const listener = { onError: finish(IPreDownloadStatus.FAIL), onEnd: finish(IPreDownloadStatus.SUCCESS) };
    const batch = new BatchTaskRunner({ list, config }, listener);
    this.present = { id, batch };
    void batch.start();
  }

  private _finished(id: number, status: Status): void {
    this.reply?.({ id, status });
    this.tryNext();
  }
}

export const lecturePredownload = PreDownload.getInstance();
