import { omit, pickBy, some } from 'lodash-es';
import { namesLesson } from '@/common/system/file-manager/folders';
import { cacheOfflineData2LocalData, type OfflineLesson, storedLesson } from '@/common/system/file-manager/lessons';
import { ILectureDownloadListStatus as Status } from '@/config/records/offlineLecture';
import { localData } from '@/data/localData';
import type { Extent, LectureDownloadTask } from './types';

type Fields = Partial<OfflineLesson>;

interface Entry {
  /** The request, the stored record and the reports of the job, merged into one record. */
  origin: Omit<OfflineLesson, 'status'>;
  status: Status;
}

const merged = (under: Entry['origin'], over: Fields = {}): Entry['origin'] => ({
  ...under,
  ...over,
  extInfo: { ...under.extInfo, ...over.extInfo },
});

/** Pages send back their own list items, in which `current` and `total` are in megabytes. These must not be stored. */
const ownFields = (request: LectureDownloadTask) => omit(request, 'current', 'total') as LectureDownloadTask;

/**
 * Pages treat a lesson as finished when `current` has reached `total`. But `total` is only the size that a page has
 * named, so it is raised here while the lesson is not finished.
 */
function extentOf({ origin: { current = 0, total = 0 }, status }: Entry) {
  const seemsFinished = current > 0 && current >= total;
  return { current, total: seemsFinished && status !== Status.FINISH ? current + 1 : total };
}

/** Keeps the state of each lesson that was requested in this run, and writes it to the store. */
export class LessonStates {
  private readonly statusMap = new Map<string, Entry>();

  statusOf = (id: string): Status | undefined => this.statusMap.get(id)?.status;

  idsWith = (wanted: Status): string[] => [...this.statusMap.keys()].filter((id) => this.statusOf(id) === wanted);

  /** Called when a lesson is requested. Until its job begins, stored fields replace those of the request. */
  initIDStatus(id: string, request: LectureDownloadTask): void {
    const origin = merged(ownFields(request), storedLesson(request.extInfo?.uid, id));
    this.statusMap.set(id, { origin, status: Status.PENDING });
    this.store(id, true);
  }

  /** Called when the job begins. Now the fields of the request replace the stored ones, as its address is newer. */
  begin(id: string, request: LectureDownloadTask, isOnDrive: boolean): void {
    this.updateIDStatus(id, Status.ING, { ...ownFields(request), isOnDrive });
  }

  /** Without `fields`, nothing is written to the store. */
  updateIDStatus(id: string, status: Status | undefined, fields?: Fields): void {
    const entry = this.statusMap.get(id);
    if (!entry) return;
    entry.status = status ?? entry.status;
    if (!fields) return;
    entry.origin = merged(entry.origin, fields);
    this.store(id);
  }

  /** Adds what a side package has brought. If the package did not come, the result of an earlier download stays. */
  addLook(id: string, look: Record<string, unknown>): void {
    const earlier = this.statusMap.get(id)?.origin.extInfo;
    const extInfo = pickBy(look, (result, name) => some(result as object) || !earlier?.[name]);
    this.updateIDStatus(id, undefined, { extInfo });
  }

  progress(id: string, { path, total, current }: Extent): void {
    const entry = this.statusMap.get(id);
    if (!entry) return;
    Object.assign(entry.origin, { path, total, current });
    localData.soon(() => this.store(id));
  }

  /** Only a request creates a record. A late report must not bring back a lesson that the pupil has removed. */
  private store(id: string, mayBeNew = false): void {
    const entry = this.statusMap.get(id)!;
    const { origin, status } = entry;
    const uid = origin.extInfo?.uid;
    const stored = storedLesson(uid, id);
    if (!stored && !(mayBeNew && namesLesson(uid, id))) return;
    // The player may have saved a newer position since this entry was made.
    const { playProgress, playPosition } = { ...origin, ...stored };
    cacheOfflineData2LocalData({ ...origin, ...extentOf(entry), playProgress, playPosition, status });
  }
}
