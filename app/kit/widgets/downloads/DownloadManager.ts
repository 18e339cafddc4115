// Lessons that a page of the school downloads through the client's file manager: one lesson is loading, the others
// wait in the list.
import mitt from 'mitt';
import { reactive } from 'vue';
import { listOf } from '@/enum/answers';
import {
  finishedLesson,
  nextInLine,
  type Progress,
  progressed,
  withFinished,
  withoutLessons,
  withSeen,
} from '../../playback/changes';
import {
  byCourse,
  type CachedLesson,
  CacheStatus,
  type Courses,
  pendingItem,
  type RequestedLesson,
  split,
  watchedShare,
} from '../../playback/lessons';
import { dropPending, pendingOf, savePending } from '../../playback/pending';
import { StorageKey, storedRecord } from '../../playback/storage';
import type { LessonVideo } from '../../playback/task';
import { GLOBAL_VUE } from '../base/bus';
import { granted } from '../base/hostApi';
import { send } from '../base/log';
import { define } from '../base/registry';
import { courseApi } from './api';
import { FileManager } from './FileManager';
import { downloadTask } from './task';

/**
 * `isRead` turns true when the client's first list has been taken in, which tells an empty list
 * from one that has not come yet.
 */
interface Lists {
  unEndFiles: CachedLesson[];
  endedFiles: Courses;
  isRead: boolean;
}

interface Finish {
  id: string;
  result: number;
  path?: string;
}

/**
 * Any other positive result counts as a failure in `takeFinish`.
 */
const Result = { done: 0, paused: 200, diskFull: 209 } as const;

/** A page that shows this manager has signed the pupil in. */
const page = window as { USER_INFO?: { uid?: number | string } };
/**
 * Read at each call, so a `USER_INFO` that the page sets later is still found.
 */
const pupil = (): string => String(page.USER_INFO?.uid);

/**
 * At most one lesson holds the download slot, which is `isDownloading` together with `currentId`.
 * `startDownload` takes the slot, `load` asks the school for the videos and hands the task to the
 * client, and the client's reports come back through `files` to the `take…` methods, which update
 * `lists` and free the slot. Reports may come late or concern another lesson, so `release`
 * compares ids before it frees anything.
 */
export class DownloadManager {
  readonly lists = reactive<Lists>({ unEndFiles: [], endedFiles: {}, isRead: false });
  isDownloading = false;
  /** Reports each lesson that is deleted. */
  readonly events = mitt<{ delete_cache_files: CachedLesson[] }>();
  /**
   * Stays set after `stopDownload` until the client reports on the lesson or another one is
   * started.
   */
  private currentId?: string;
  /** The lesson whose videos are being requested. The client's reports about it are still from an earlier download. */
  private askingFor?: string;
  private lastNewId = 0;
  private deleteFilesCallBack?: () => void;

  /**
   * The keys are the callback names by which answers find their method. `startDownload` and
   * `stopDownload` are also sent as callback names but have no entry here, so `FileManager`
   * ignores answers under them.
   */
  private readonly files = new FileManager({
    allCacheFile: (answer: { fileList?: CachedLesson[]; courseList?: Courses }) => void this.takeList(answer),
    downloadProgress: (progress: Progress & { id: string }) => this.takeProgress(progress),
    downloadFinish: (finish: Finish) => this.takeFinish(finish),
    stopDownload: ({ id }: { id: string }) => this.takeStop(id),
    deleteTask: ({ id }: { id: string }) => this.takeDeletion(id),
    diskSpace: ({ freeSpace }: { freeSpace: number }) =>
      send({ name: 'TOVREL_C_DISK_SIZE_CLICKED', SIZE: freeSpace / 1024 }),
  });

  getCacheFiles(): void {
    this.files.post('getTotalCache', { uid: pupil() }, 'allCacheFile');
  }

  getDiskSpace(): void {
    this.files.post('checkDiskSpace', { uid: pupil() }, 'diskSpace');
  }

  /** A lesson that is started from a course waits for its turn. From anywhere else it replaces the running download. */
  startDownload(lesson: RequestedLesson, origin?: string): void {
    const id = String(lesson.id ?? this.newId());
    // A lesson that is already in the list is resumed with its entry, not added twice.
    let item = this.find(id);
    if (!item) {
      this.lists.unEndFiles.push(pendingItem({ ...lesson, id }));
      // Read back through the reactive list, because changes to the plain object that was pushed
      // would not be noticed by the page.
      item = this.find(id)!;
      void savePending(pupil(), item);
    }
    if (this.isDownloading) {
      if (id === this.currentId) return;
      if (origin === 'course') {
        item.cacheStatus = CacheStatus.waiting;
        return;
      }
      // The replaced lesson stays in the list, and `takeStop` marks it as paused once the client
      // reports the stop.
      this.stopDownload();
    }
    // Set before the videos are known, so that a second start at this moment sees the running download.
    this.isDownloading = true;
    this.currentId = this.askingFor = id;
    void this.load({ ...lesson, id });
  }

  stopDownload(id = this.currentId): void {
    this.files.post('stopDownload', { id }, 'stopDownload');
    // Stopping a lesson other than the current one only passes the request on and leaves the slot
    // as it is.
    if (id !== this.currentId) return;
    this.isDownloading = false;
    // With this cleared, an answer from the school that is still on its way is ignored by `load`.
    this.askingFor = undefined;
  }

  deleteFiles(ids: readonly string[], kind: 'unend' | 'end', callback?: () => void): void {
    // There is one place for the callback, so a later call replaces it. `takeDeletion` runs it at
    // every deletion report.
    this.deleteFilesCallBack = callback;
    for (const id of ids) {
      const lists =
        kind === 'end' ? Object.values(this.lists.endedFiles).map(({ lessons }) => lessons) : [this.lists.unEndFiles];
      // Collected before the lists change, so that listeners get the whole lessons and not just
      // their ids. An unknown id gives an empty array.
      const removed = lists.flat().filter((one) => one.id === id);
      if (kind === 'end') this.lists.endedFiles = withoutLessons(this.lists.endedFiles, [id], true);
      else this.dropUnfinished(id);
      this.events.emit('delete_cache_files', removed);
    }
    dropPending(pupil(), ids);
    this.files.post('removeItem', { fileList: ids.map((id) => ({ id })), uid: pupil() }, 'deleteTask');
  }

  /** Some pages pass the id as a number. */
  private find = (id: unknown): CachedLesson | undefined =>
    this.lists.unEndFiles.find((one) => String(one.id) === String(id));

  /** Unique even if two lessons are added in the same millisecond. */
  private newId(): number {
    // If the last id was 1000 and the clock still says 1000, the new one is 1001.
    return (this.lastNewId = Math.max(Date.now(), this.lastNewId + 1));
  }

  private async load(lesson: RequestedLesson & { id: string }): Promise<void> {
    const { id, courseId, lessonId } = lesson;
    try {
      const answer = await courseApi<LessonVideo[]>({
        method: 'get',
        url: 'lessonVideoUrl',
        params: { courseId, lessonId },
      });
      const videos = listOf(granted(answer.data));
      // Handled below just like a failed request.
      if (videos.length === 0) throw new Error('The lesson has no video');
      // The lesson may have been paused, deleted or replaced meanwhile.
      const item = this.find(id);
      // A pause clears `askingFor`, a replacement sets it to another id, and a deletion removes
      // the item. If the same lesson was started twice, the first answer clears the field and the
      // second ends here.
      if (this.askingFor !== id || !item) return;
      // From here on the client's reports concern this download. While the field was set,
      // `release` would have ignored them.
      this.askingFor = undefined;
      const task = downloadTask(lesson, item, videos, page.USER_INFO?.uid);
      // `takeFinish` later looks at `files` to see whether the client's list must be read again.
      Object.assign(item, { VideoSize: task.VideoSize, files: task.files, liveRoomId: task.liveRoomId, url: task.url });
      this.files.post('startDownload', task, 'startDownload');
      send({ name: 'TOVREL_PLAYBACK_DOWNLOAD_START', lessonId });
    } catch (reason) {
      console.warn(`The lesson ${lessonId} is not loaded`, reason);
      // A late failure must not free the slot that another lesson has taken meanwhile.
      if (this.askingFor !== id) return;
      // Must come before `release`, which does nothing as long as the current lesson is being
      // asked for.
      this.askingFor = undefined;
      this.release(id);
    }
  }

  private release(id: unknown): void {
    // If a lesson is stopped and started again at once, the report of the old stop arrives with
    // the same id. The second condition keeps it from ending the new download.
    if (String(id) !== this.currentId || this.askingFor === this.currentId) return;
    this.isDownloading = false;
    this.currentId = undefined;
  }

  private startNext(): void {
    const next = nextInLine(this.lists.unEndFiles);
    if (next) this.startDownload(next);
  }

  private dropUnfinished(id: string): void {
    // Frees the slot at once, so that `takeDeletion` can start the next lesson when the client
    // confirms.
    if (id === this.currentId) this.stopDownload();
    this.lists.unEndFiles = this.lists.unEndFiles.filter((one) => one.id !== id);
  }

  private takeProgress(progress: Progress & { id: string }): void {
    const item = this.find(progress.id);
    // Once progress is reported the saved pending copy goes, and `takeFinish` updates such a copy
    // only if it is still there.
    dropPending(pupil(), [String(progress.id)]);
    if (item) Object.assign(item, progressed(item, progress));
  }

  private takeFinish({ id, result, path }: Finish): void {
    const item = this.find(id);
    // Comes before the check for the item, so that a lesson missing from the list still frees the
    // slot. It must also precede `startNext`: with `isDownloading` still true, `startDownload`
    // would send a stop for the lesson that has just finished.
    this.release(id);
    if (!item) return;
    const { lessonId } = item;
    if (result === Result.done) {
      // Taken out before `startNext`, which would otherwise still have the finished lesson among
      // its candidates.
      this.lists.unEndFiles = this.lists.unEndFiles.filter((one) => one !== item);
      this.startNext();
      this.lists.endedFiles = withFinished(this.lists.endedFiles, finishedLesson(item, path));
      // If the lesson has several rooms, only the client's list has their paths.
      if (item.files?.length) this.getCacheFiles();
      GLOBAL_VUE.emit('file:download:end');
      sessionStorage.setItem('has:new:file', 'yes');
      // If this request fails, the lesson still counts as finished here and only a warning is
      // written.
      courseApi({ method: 'post', url: 'downloadFinish', params: { lessonId } }).catch((reason: unknown) =>
        console.warn('The school was not told of the download', reason),
      );
    } else if (result === Result.paused) {
      item.cacheStatus = CacheStatus.paused;
    } else if (result > 0) {
      const isPending = pendingOf(pupil()).some((one) => one.id === item.id);
      // The saved copy says `failed` even when the disk is full. Only the entry in the list shows
      // `diskFull`.
      if (isPending) void savePending(pupil(), { ...item, cacheStatus: CacheStatus.failed });
      item.cacheStatus = result === Result.diskFull ? CacheStatus.diskFull : CacheStatus.failed;
    }
    send({ name: 'TOVREL_PLAYBACK_DOWNLOAD_RESULT', lessonId, resultCode: result });
  }

  private takeStop(id: string): void {
    const item = this.find(id);
    if (item) item.cacheStatus = CacheStatus.paused;
    // Frees the slot without starting another lesson, so a pause does not set off the waiting
    // ones.
    this.release(id);
  }

  private takeDeletion(id: string): void {
    this.release(id);
    // Deleting a lesson that was not loading must not disturb the running download.
    if (!this.isDownloading) this.startNext();
    this.deleteFilesCallBack?.();
  }

  private async takeList({ courseList, fileList = [] }: { fileList?: CachedLesson[]; courseList?: Courses }) {
    const watched = storedRecord(StorageKey.watched);
    // The client's own grouping by course is preferred, and a flat list is grouped here. The
    // pending lessons saved for this pupil are merged in.
    const lists = split(courseList ?? byCourse(fileList), pendingOf(pupil()), watched);
    for (const { lessons } of Object.values(lists.endedFiles))
      for (const lesson of lessons) lesson.playProgress = watchedShare(lesson, watched);
    lists.unEndFiles = withSeen(lists.unEndFiles, this.lists.unEndFiles);
    // Assigned into the same reactive object, so whoever holds `lists` sees the change.
    Object.assign(this.lists, lists, { isRead: true });
    // The list is already in place, and names and terms are only added to it. If the names fail,
    // the terms are not asked for either.
    try {
      await this.nameCourses();
      await this.markExpired();
    } catch (reason) {
      console.warn('The school has not told the names or the terms of the courses', reason);
    }
  }

  private async nameCourses(): Promise<void> {
    const listed = this.lists.endedFiles;
    const courseId = Object.keys(listed)
      .filter((id) => !listed[id].courseName)
      .join(',');
    // No request is sent when each course has a name.
    if (!courseId) return;
    const answer = await courseApi<{ courseId: number; courseName: string }[]>({
      method: 'post',
      url: 'courseNames',
      params: { courseId },
    });
    // The list may have changed since the request.
    const courses = this.lists.endedFiles;
    // Courses that have left the list since the request are skipped.
    for (const one of listOf(granted(answer.data)))
      if (courses[one.courseId]) courses[one.courseId].courseName = one.courseName;
  }

  private async markExpired(): Promise<void> {
    const courseIds = Object.keys(this.lists.endedFiles).join(',');
    const answer = await courseApi<{ list?: { courseId: number; expireFlag: unknown }[] }>({
      method: 'post',
      url: 'vodValidExpire',
      params: { courseIds },
    });
    // One flag per course is copied to each of its finished lessons. A course that is gone by now
    // gives an empty list.
    for (const { courseId, expireFlag } of listOf(granted(answer.data).list))
      for (const lesson of this.lists.endedFiles[courseId]?.lessons ?? []) lesson.expireFlag = expireFlag;
  }
}

export const downloadManager = define('win-client-player:widget/common/download/download', () => new DownloadManager());
