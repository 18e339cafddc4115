import { omit, throttle } from 'lodash-es';
import { namesLesson } from '@/common/system/file-manager/folders';
import { cacheOfflineData2LocalData, type OfflineLesson, storedLesson } from '@/common/system/file-manager/lessons';
import { ILectureDownloadListStatus as Status } from '@/config/records/offlineLecture';
import type { Extent, LectureDownloadTask } from './types';

type Fields = Partial<OfflineLesson>;

interface Entry {
  /** The request, the stored record and what the job has reported, in one. */
  origin: Omit<OfflineLesson, 'status'>;
  status: Status;
}

const STORE_EVERY_MS = 2000;

const merged = (under: Entry['origin'], over: Fields = {}): Entry['origin'] => ({
  ...under,
  ...over,
  extInfo: { ...under.extInfo, ...over.extInfo },
});

/** A page hands its list item back, with these two in megabytes for its own use. */
const ownFields = (request: LectureDownloadTask) => omit(request, 'current', 'total') as LectureDownloadTask;

/** Pages take a lesson for finished when nothing seems to be missing, and its size is only what they were told. */
function extentOf({ origin: { current = 0, total = 0 }, status }: Entry) {
  const seemsFinished = current > 0 && current >= total;
  return { current, total: seemsFinished && status !== Status.FINISH ? current + 1 : total };
}

/** The state of each lesson that was asked for in this run, and its mirror in the store. */
export class LessonStates {
  private readonly statusMap = new Map<string, Entry>();
  /** Each write is one of the whole store. */
  private readonly syncDataThrottle = throttle((id: string) => this.store(id), STORE_EVERY_MS);

  statusOf = (id: string): Status | undefined => this.statusMap.get(id)?.status;

  idsWith = (wanted: Status): string[] => [...this.statusMap.keys()].filter((id) => this.statusOf(id) === wanted);

  /** A lesson is asked for. Until its job begins, what is stored of it counts before the request. */
  initIDStatus(id: string, request: LectureDownloadTask): void {
    const origin = merged(ownFields(request), storedLesson(request.extInfo?.uid, id));
    this.statusMap.set(id, { origin, status: Status.PENDING });
    this.store(id, true);
  }

  /** Its job begins: now the request counts, with its fresh address. */
  begin(id: string, request: LectureDownloadTask, isOnDrive: boolean): void {
    this.updateIDStatus(id, Status.ING, { ...ownFields(request), isOnDrive });
  }

  /** Without `fields` the store is left as it is. */
  updateIDStatus(id: string, status: Status | undefined, fields?: Fields): void {
    const entry = this.statusMap.get(id);
    if (!entry) return;
    entry.status = status ?? entry.status;
    if (!fields) return;
    entry.origin = merged(entry.origin, fields);
    // A late write would store the status of a pause that has come too late.
    if (status === Status.FINISH) this.syncDataThrottle.cancel();
    this.store(id);
  }

  progress(id: string, { path, total, current }: Extent): void {
    const entry = this.statusMap.get(id);
    if (!entry) return;
    Object.assign(entry.origin, { path, total, current });
    this.syncDataThrottle(id);
  }

  /** Only a request makes a record: a late report must not bring back a lesson that the pupil has removed. */
  private store(id: string, mayBeNew = false): void {
    const entry = this.statusMap.get(id)!;
    const { origin, status } = entry;
    const uid = origin.extInfo?.uid;
    const stored = storedLesson(uid, id);
    if (!stored && !(mayBeNew && namesLesson(uid, id))) return;
    // The player may have saved since this entry was made.
    const playProgress = stored?.playProgress ?? origin.playProgress;
    cacheOfflineData2LocalData({ ...origin, ...extentOf(entry), playProgress, status });
  }
}
