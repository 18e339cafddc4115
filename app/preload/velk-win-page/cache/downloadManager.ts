import { noop, once } from 'lodash-es';
import { ref, shallowReactive } from 'vue';
import { finishedLesson, nextInLine, progressed, withFinished, withoutLessons } from '@kit/playback/changes';
import {
  type CachedLesson,
  CacheStatus,
  type Courses,
  megabytesOf,
  pendingItem,
  type RequestedLesson,
} from '@kit/playback/lessons';
import { savePending } from '@kit/playback/pending';
import { lectureDownloadTask, type LessonVideo } from '@kit/playback/task';
import { listOf } from '../course/answers';
import { $api } from '../shell/api';
import { $toast } from '../shell/widgets/toast';
import { type CacheFiles, CacheLists, isSameLesson, lessonsOf, uid } from './CacheLists';
import { HostCode, hostCache, type HostReport } from './hostCache';

/**
 * Where a start comes from. A lesson from a course's page waits for its turn, and so does the next in the queue. Any
 * other start pauses the running lesson.
 */
type Origin = 'course' | 'next';

const START_AFTER_MS = 1500;
/** The client answers two seconds after it was told to stop, and not at all if there was nothing to stop. */
const LONGEST_STOP_MS = 5000;

/**
 * Session storage key for the lesson whose turn it is. It survives a reload of this page, during which the client
 * continues to load, but not the end of the client.
 */
const TURN_KEY = 'downloading_lesson';

/**
 * The pupil's downloaded lessons, and those still to be downloaded. The client loads one at a time, while the others
 * wait.
 */
export class LessonDownloadManager {
  private readonly lists = new CacheLists();
  /** The lesson that the client has been told to load. */
  private readonly running = ref('');
  private readonly idBeforeReload = sessionStorage.getItem(TURN_KEY);
  private lastNewId = 0;
  /** Lessons that were requested on this page and may have no video. Without a video they are removed from the list. */
  private readonly unproven = new Set<string>();
  /** Timers of lessons that are about to start. */
  private readonly starts = shallowReactive(new Map<string, number>());
  /** How many lessons are being requested from the school, or wait until another one is paused. */
  private readonly starting = ref(0);
  private readonly stops = new Map<string, Promise<true>>();

  get unEndFiles(): CachedLesson[] {
    return this.lists.state.unEndFiles;
  }

  get endedFiles(): Courses {
    return this.lists.state.endedFiles;
  }

  /** False until the client has answered once. Until then the lists are empty, whatever is on disk. */
  get isRead(): boolean {
    return this.lists.state.isRead;
  }

  /** Whether the client has been given a lesson, and has not reported its end yet. */
  get isDownloading(): boolean {
    return this.running.value !== '';
  }

  /** Whether a lesson is running or about to start. Otherwise waiting lessons have nothing to wait for. */
  get isBusy(): boolean {
    return this.isDownloading || this.starts.size > 0 || this.starting.value > 0;
  }

  /** Reads both lists again from the client. Returns an empty record if that fails. */
  async getCacheFiles(isExpiryChecked = true): Promise<Partial<CacheFiles>> {
    if (!(await this.lists.read())) return {};
    this.goOn();
    if (isExpiryChecked) await this.lists.markExpired();
    return { unEndFiles: this.unEndFiles, endedFiles: this.endedFiles };
  }

  /** Adds the lesson to the list at once, but starts it a moment later, so that repeated clicks start it only once. */
  startDownload(lesson: RequestedLesson, origin?: Origin): void {
    let listed = this.unEndFiles.find((one) => (lesson.id ? one.id === lesson.id : isSameLesson(one, lesson)));
    if (!listed) {
      const size = megabytesOf(lesson);
      listed = pendingItem({ ...lesson, id: lesson.id ?? this.newId(), VideoSize: size, total: size });
      this.unproven.add(listed.id);
      this.lists.add(listed);
    } else if (origin === 'course') this.lists.change(listed.id, { cacheStatus: CacheStatus.waiting });
    const { id } = listed;
    if (!sessionStorage.getItem(TURN_KEY)) sessionStorage.setItem(TURN_KEY, id);
    this.cancelStart(id);
    const start = (): void => {
      this.starts.delete(id);
      void this.start({ ...lesson, id }, origin);
    };
    this.starts.set(id, window.setTimeout(start, START_AFTER_MS));
  }

  /** Pauses the given lesson, or the running one. Does not start another. */
  stopDownload(id = this.running.value): Promise<true> {
    this.cancelStart(id);
    const stop = this.stops.get(id) ?? this.stop(id).finally(() => this.stops.delete(id));
    this.stops.set(id, stop);
    return stop;
  }

  /** Resolves when the client has been asked. The callback runs when the client confirms the deletion. */
  async deleteFiles(ids: readonly string[], kind: 'unend' | 'end', callback?: () => void): Promise<void> {
    // None of these lessons may start while another one is being stopped.
    for (const id of ids) this.cancelStart(id);
    if (kind === 'end') this.lists.state.endedFiles = withoutLessons(this.endedFiles, ids);
    else await Promise.all(ids.map((id) => this.dropUnfinished(id)));
    void hostCache.remove(uid(), ids).then((isDone) => {
      if (!isDone) return;
      callback?.();
      // Lessons that the client could not delete appear again.
      void this.lists.read();
    });
  }

  /**
   * Loads all unfinished lessons again from their beginning, under new ids, because their folder has changed. Returns
   * false if the client cannot delete the old ones, which then stay as they were.
   */
  async renewUnfinished(): Promise<boolean> {
    const old = this.unEndFiles;
    for (const { id } of old) this.cancelStart(id);
    for (const { id } of old) await this.keepFromRunning(id);
    const isForgotten = await hostCache.remove(
      uid(),
      old.map(({ id }) => id),
    );
    if (!isForgotten) return false;
    const anew = { path: '', current: '0.0', progress: '0%', cacheStatus: CacheStatus.waiting };
    for (const lesson of old) {
      this.lists.dropUnfinished(lesson.id);
      const renewed = { ...lesson, ...anew, id: this.newId() };
      this.lists.add(renewed);
      this.startDownload(renewed, 'course');
    }
    return true;
  }

  /** Handles the client's reports on the lesson that it is loading. */
  downloadCb(report: HostReport): void {
    if (report.type === 'progress') this.takeProgress(report);
    if (report.type === 'done') this.takeEnd(report);
  }

  /**
   * Continues the queue after a reload of the page. The running lesson is started again, since the client reports its
   * progress only to the page that has started it last.
   */
  private readonly goOn = once(() => {
    const isIt = ({ id }: CachedLesson): boolean => id === this.idBeforeReload;
    const [unfinished, finished] = [this.unEndFiles.find(isIt), lessonsOf(this.endedFiles).find(isIt)];
    if (unfinished) void this.start(unfinished, 'next');
    else if (finished) this.afterEnd(finished);
  });

  /** Returns a higher id each time, even for two lessons in the same millisecond. */
  private newId(): string {
    this.lastNewId = Math.max(Date.now(), this.lastNewId + 1);
    return String(this.lastNewId);
  }

  private cancelStart(id: string): void {
    clearTimeout(this.starts.get(id));
    this.starts.delete(id);
  }

  private async start(lesson: RequestedLesson & { id: string }, origin?: Origin): Promise<void> {
    this.starting.value++;
    const isOut = await this.tryToStart(lesson, origin).finally(() => this.starting.value--);
    if (isOut) this.startNext();
  }

  /** Returns true if this lesson will not be loaded now, so that the next one can start. */
  private async tryToStart(lesson: RequestedLesson & { id: string }, origin?: Origin): Promise<boolean> {
    const { id, courseId, lessonId } = lesson;
    // A lesson that the client was loading when this page was reloaded may be finished by now.
    await this.lists.read();
    let videos: LessonVideo[];
    try {
      videos = listOf(await $api.lessonVideoUrl<LessonVideo[]>({ courseId, lessonId }));
    } catch (answer) {
      const isRefused = answer !== undefined;
      // If the school cannot be reached, the other lessons would fail as well. They stay as they are until the pupil
      // starts one.
      if (isRefused || origin !== 'next') this.fail(id);
      return isRefused;
    }
    const listed = this.lists.find(id);
    if (!listed) return origin === 'next';
    const item = withTask({ ...listed, ...lesson }, videos);
    if (!item.url) {
      if (this.unproven.delete(id)) this.lists.dropUnfinished(id);
      else this.fail(id);
      return true;
    }
    this.unproven.delete(id);
    this.lists.change(id, item);
    savePending(uid(), item);
    return !(await this.takeTurn(id, origin));
  }

  /** Returns false if the client could not accept the lesson. */
  private async takeTurn(id: string, origin?: Origin): Promise<boolean> {
    while (this.isDownloading) {
      const isRunning = this.running.value === id && !this.stops.has(id);
      if (origin || isRunning) return true;
      await this.stopDownload();
    }
    // No `await` may come before this. Otherwise two lessons that have waited for the same stop would both start.
    return !this.lists.find(id) || this.handOver(id);
  }

  private async handOver(id: string): Promise<boolean> {
    const task = this.lists.find(id)!;
    this.take(id);
    try {
      if (!task.extInfo) throw new Error(`no record of the lesson ${id}`);
      await hostCache.start(task, (report) => this.downloadCb(report));
      return true;
    } catch (error) {
      console.error('startDownload', error);
      this.fail(id);
      $toast({ msg: '下载异常，请稍后重试' });
      return false;
    }
  }

  private fail(id: string): void {
    this.release(id);
    this.lists.change(id, { cacheStatus: CacheStatus.failed });
  }

  private take(id: string): void {
    this.running.value = id;
    sessionStorage.setItem(TURN_KEY, id);
  }

  private release(id: string): void {
    if (sessionStorage.getItem(TURN_KEY) === id) sessionStorage.removeItem(TURN_KEY);
    if (this.running.value === id) this.running.value = '';
  }

  private async stop(id: string): Promise<true> {
    if (id) {
      await new Promise<void>((done) => {
        setTimeout(done, LONGEST_STOP_MS);
        void hostCache.stop(id, done);
      });
    }
    this.release(id);
    this.lists.change(id, { cacheStatus: CacheStatus.paused });
    return true;
  }

  private async keepFromRunning(id: string): Promise<void> {
    if (id === this.running.value) await this.stopDownload(id);
    // The lesson may still wait in the client's own queue. In that case the client does not answer.
    else void hostCache.stop(id, noop);
  }

  private async dropUnfinished(id: string): Promise<void> {
    await this.keepFromRunning(id);
    this.unproven.delete(id);
    this.lists.dropUnfinished(id);
  }

  private takeProgress(report: HostReport): void {
    const { id } = report;
    this.take(id);
    const lesson = this.lists.find(id);
    if (lesson) this.lists.change(id, progressed(lesson, report));
  }

  private takeEnd({ id, code, path }: HostReport): void {
    this.release(id);
    const lesson = this.lists.find(id);
    if (lesson && code === HostCode.done) {
      this.lists.dropUnfinished(id);
      this.lists.state.endedFiles = withFinished(this.endedFiles, finishedLesson(lesson, path));
      return this.afterEnd(lesson);
    }
    this.lists.change(id, { cacheStatus: stateAfter[code] ?? CacheStatus.failed });
    // Nothing starts after a pause, nor on a full disk, where the next lesson would fail as well. Otherwise the next
    // one
    // starts, even if this lesson belonged to another pupil who has signed out meanwhile.
    if (!(code in stateAfter)) this.startNext();
  }

  private afterEnd({ id, lessonId }: CachedLesson): void {
    this.release(id);
    this.startNext();
    void $api.doneDownload({ lessonId }).catch(noop);
  }

  private startNext(): void {
    const next = this.isBusy ? undefined : nextInLine(this.unEndFiles);
    if (next) this.startDownload(next, 'next');
  }
}

/** The state of a lesson after the client has stopped with one of these codes. All other codes are failures. */
const stateAfter: Partial<Record<number, number>> = {
  [HostCode.pausedWhileWaiting]: CacheStatus.paused,
  [HostCode.diskFull]: CacheStatus.diskFull,
};

/** Adds what the client needs to load the lesson. If the school names no videos, nothing is added. */
function withTask(lesson: CachedLesson & RequestedLesson, videos: LessonVideo[]): CachedLesson {
  if (videos.length === 0) return { ...lesson, cacheStatus: CacheStatus.waiting };
  const { extInfo, url, ...task } = lectureDownloadTask(lesson, videos, uid());
  return { ...lesson, ...extInfo, ...task, extInfo, url: url || lesson.url, cacheStatus: CacheStatus.waiting };
}

export const lessonDownloadManager = new LessonDownloadManager();
