import { noop, omit, once } from 'lodash-es';
import { ref, shallowReactive } from 'vue';
import { finishedLesson, progressed, withFinished, withoutLessons } from '@kit/playback/changes';
import {
  type CachedLesson,
  CacheStatus,
  type Courses,
  megabytesOf,
  pendingItem,
  type RequestedLesson,
} from '@kit/playback/lessons';
import { forPlayer, makeRoom, playerFields, setPaused } from '@kit/playback/pending';
import { lectureDownloadTask, type LessonVideo } from '@kit/playback/task';
import { listOf } from '../course/answers';
import { $api } from '../shell/api';
import { LOGIN_EXPIRED } from '../shell/api/services';
import { $toast } from '../shell/widgets/toast';
import { type CacheFiles, CacheLists, isSameLesson, lessonsOf, uid } from './CacheLists';
import { HostCode, hostCache, type HostReport } from './hostCache';
import { folderOf, freeMegabytes } from './settings/files';

/**
 * Where a start comes from. A lesson from a course's page waits for its turn, and so does the next in the queue. Any
 * other start pauses the running lesson.
 */
type Origin = 'course' | 'next';

/**
 * Why no waiting lesson is started: the pupil has paused the one before, the school does not answer, the disk is full, or
 * a live class needs the line.
 */
export type Standstill = 'paused' | 'school' | 'diskFull' | 'class';

const START_AFTER_MS = 1500;
/** The client answers two seconds after it was told to stop, and not at all if there was nothing to stop. */
const LONGEST_STOP_MS = 5000;
/** How long the queue waits for a school that does not answer. The browser does not always tell that it is back. */
const ASK_AGAIN_MS = 30_000;
/** Nobody tells this page that there is room on the disk again. */
const LOOK_FOR_ROOM_MS = 60_000;
/** With less free space, the client begins no lesson. */
const LEAST_MEGABYTES = 500;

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
  private readonly reason = ref<Standstill>();
  /** The lesson whose pause has stopped the queue. */
  private pausedLast = '';
  private readonly isInClass = ref(false);
  /** Set when the school that did not answer may be asked again. A class or a running lesson can delay the next start. */
  private maySchoolAnswer = false;
  private askAgain?: number;
  private lookAgain?: number;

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

  /** Whether the client is loading one of the pupil's lessons. It may still be loading one of an earlier pupil. */
  get isDownloading(): boolean {
    return this.lists.find(this.running.value) !== undefined;
  }

  /** Undefined as long as the queue goes on. */
  get standstill(): Standstill | undefined {
    return this.reason.value ?? (this.isInClass.value ? 'class' : undefined);
  }

  /** Whether a lesson is running or about to start. */
  get isBusy(): boolean {
    return this.isDownloading || this.starts.size > 0 || this.starting.value > 0;
  }

  /** Reads both lists again from the client. Returns an empty record if that fails. */
  async getCacheFiles(isExpiryChecked = true): Promise<Partial<CacheFiles>> {
    if (!(await this.lists.read())) return {};
    this.resume();
    this.startNext();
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
      void this.keep(listed);
    } else if (origin === 'course') this.lists.change(listed.id, { cacheStatus: CacheStatus.waiting });
    const { id } = listed;
    setPaused(uid(), id, false);
    if (!sessionStorage.getItem(TURN_KEY)) sessionStorage.setItem(TURN_KEY, id);
    this.cancelStart(id);
    const start = (): void => {
      this.starts.delete(id);
      void this.start({ ...lesson, id }, origin);
    };
    this.starts.set(id, window.setTimeout(start, START_AFTER_MS));
  }

  /**
   * Pauses the given lesson, or the running one, until the pupil starts it again. No other starts in its place: the pupil
   * may need the network for something else.
   */
  stopDownload(id = this.running.value): Promise<true> {
    if (this.lists.find(id)) {
      setPaused(uid(), id, true);
      this.pausedLast = id;
      this.reason.value = 'paused';
    }
    return this.halt(id);
  }

  /** Called at the start, and when somebody has signed in or out. */
  pupilHasChanged(): void {
    this.reason.value = undefined;
    if (uid()) void makeRoom(uid());
  }

  /** Called when the network is back. */
  schoolMayAnswer(): void {
    this.maySchoolAnswer = true;
    this.startNext();
  }

  /** The queue waits until the class is over. The pupil can still start a lesson. */
  classHasBegun(): void {
    this.isInClass.value = true;
    for (const id of this.starts.keys()) this.cancelStart(id);
    // The class may be over before the lesson has stopped.
    if (this.running.value) void this.halt(this.running.value).then(() => this.startNext());
  }

  classIsOver(): void {
    if (!this.isInClass.value) return;
    this.isInClass.value = false;
    this.startNext();
  }

  /** Resolves when the client has been asked. The callback runs when the client confirms the deletion. */
  async deleteFiles(ids: readonly string[], kind: 'unend' | 'end', callback?: () => void): Promise<void> {
    // None of these lessons may start while another one is being stopped.
    for (const id of ids) this.cancelStart(id);
    if (kind === 'end') this.lists.state.endedFiles = withoutLessons(this.endedFiles, ids);
    else await Promise.all(ids.map((id) => this.dropUnfinished(id)));
    void hostCache.remove(uid(), ids).then((isDone) => {
      if (ids.includes(this.pausedLast) || this.reason.value === 'diskFull') this.reason.value = undefined;
      this.startNext();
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
      const renewed = { ...forPlayer(uid(), lesson.id), ...lesson, ...anew, id: this.newId() };
      const isPaused = lesson.cacheStatus === CacheStatus.paused;
      this.lists.dropUnfinished(lesson.id);
      this.lists.add(renewed);
      void this.keep(renewed);
      if (!isPaused) this.startDownload(renewed, 'course');
      else {
        setPaused(uid(), renewed.id, true);
        this.lists.change(renewed.id, { cacheStatus: CacheStatus.paused });
      }
    }
    return true;
  }

  /** Handles the client's reports on the lesson that it is loading. */
  downloadCb(report: HostReport): void {
    if (report.type === 'progress') this.takeProgress(report);
    if (report.type === 'done') this.takeEnd(report);
  }

  /**
   * Takes over the lesson that was running before a reload of the page. It is started again, since the client reports its
   * progress only to the page that has started it last.
   */
  private readonly resume = once(() => {
    const id = this.idBeforeReload;
    if (id === null) return;
    const unfinished = this.lists.find(id);
    const finished = lessonsOf(this.endedFiles).find((one) => one.id === id);
    if (unfinished?.cacheStatus === CacheStatus.waiting) void this.start(unfinished, 'next');
    else if (finished) this.afterEnd(finished);
    // It may belong to an earlier pupil, and would hold up the lessons of this one.
    else if (!unfinished) void hostCache.stop(id, noop);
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

  /** A lesson that cannot be stored has failed, since it would be lost with this page. */
  private async keep(lesson: CachedLesson): Promise<boolean> {
    const isKept = await this.lists.keep(lesson).catch(() => false);
    if (isKept || lesson.id === this.running.value) return true;
    this.cancelStart(lesson.id);
    this.fail(lesson.id);
    return false;
  }

  /** Stops the lesson for now. */
  private halt(id: string): Promise<true> {
    this.cancelStart(id);
    const stop = this.stops.get(id) ?? this.stop(id).finally(() => this.stops.delete(id));
    this.stops.set(id, stop);
    return stop;
  }

  private async start(lesson: RequestedLesson & { id: string }, origin?: Origin): Promise<void> {
    this.starting.value++;
    const isOut = await this.tryToStart(lesson, origin).finally(() => this.starting.value--);
    if (isOut) this.startNext();
  }

  /** Returns true if this lesson will not be loaded now, so that the next one can start. */
  private async tryToStart(lesson: RequestedLesson & { id: string }, origin?: Origin): Promise<boolean> {
    const { id, courseId, lessonId } = lesson;
    const user = uid();
    const find = (): CachedLesson | undefined => (user === uid() ? this.lists.find(id) : undefined);
    // A lesson that the client was loading when this page was reloaded may be finished by now.
    await this.lists.read();
    const unkept = this.lists.isUnkept(id) && find();
    if (unkept && !(await this.keep(unkept))) return true;
    if (!find()) return true;
    let videos: LessonVideo[];
    try {
      videos = listOf(await $api.lessonVideoUrl<LessonVideo[]>({ courseId, lessonId }));
    } catch (answer) {
      if (!find()) return true;
      if (isNoAnswer(answer)) return this.waitForSchool(id);
      this.schoolHasAnswered();
      this.fail(id);
      return true;
    }
    this.schoolHasAnswered();
    const listed = find();
    if (!listed) return true;
    const item = withTask({ ...forPlayer(user, id), ...listed, ...lesson }, videos);
    if (!item.url) {
      if (this.unproven.delete(id)) this.lists.dropUnfinished(id);
      else this.fail(id);
      return true;
    }
    this.unproven.delete(id);
    this.lists.change(id, item);
    return !(await this.takeTurn(item, origin));
  }

  /** Returns false if neither this lesson nor another is being loaded now, and the next one can start. */
  private async takeTurn(item: CachedLesson, origin?: Origin): Promise<boolean> {
    const { id } = item;
    if (this.isInClass.value && origin === 'next') return true;
    while (this.running.value) {
      const isRunning = this.running.value === id && !this.stops.has(id);
      if (this.isDownloading && (origin || isRunning)) return true;
      await this.halt(this.running.value);
    }
    // No `await` may come before this. Otherwise two lessons that have waited for the same stop would both start.
    return this.lists.find(id) !== undefined && this.handOver(item);
  }

  private async handOver(task: CachedLesson): Promise<boolean> {
    const { id } = task;
    this.take(id);
    this.reason.value = undefined;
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

  /** The other lessons would fail as well, so the queue waits until the school answers again. */
  private waitForSchool(id: string): false {
    this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    this.reason.value = 'school';
    this.maySchoolAnswer = false;
    clearTimeout(this.askAgain);
    this.askAgain = window.setTimeout(() => this.schoolMayAnswer(), ASK_AGAIN_MS);
    return false;
  }

  private waitForRoom(): void {
    clearTimeout(this.lookAgain);
    this.lookAgain = window.setTimeout(() => void this.lookForRoom(), LOOK_FOR_ROOM_MS);
  }

  /** Lessons that found no room wait again as soon as there is some. */
  private async lookForRoom(): Promise<void> {
    const hasRoom = (await freeMegabytes(await folderOf('cacheVideo'))) >= LEAST_MEGABYTES;
    const stopped = this.unEndFiles.filter(({ cacheStatus }) => cacheStatus === CacheStatus.diskFull);
    if (stopped.length === 0 && this.reason.value !== 'diskFull') return;
    if (!hasRoom) return this.waitForRoom();
    for (const { id } of stopped) this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    if (this.reason.value === 'diskFull') this.reason.value = undefined;
    this.startNext();
  }

  private schoolHasAnswered(): void {
    if (this.reason.value === 'school') this.reason.value = undefined;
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
    this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    return true;
  }

  private async keepFromRunning(id: string): Promise<void> {
    if (id === this.running.value) await this.halt(id);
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
    if (code === HostCode.diskFull) {
      this.lists.change(id, { cacheStatus: CacheStatus.diskFull });
      // The next lesson would fail as well.
      this.reason.value = 'diskFull';
      this.waitForRoom();
    } else if (code === HostCode.pausedWhileWaiting) {
      this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    } else this.fail(id);
    if (lesson && code === HostCode.failed) void this.askAfterFailure(lesson);
    // Also after a lesson of another pupil, who has signed out meanwhile.
    else this.startNext();
  }

  /** If the school cannot be reached either, the lesson itself is not at fault, and waits like the others. */
  private async askAfterFailure({ id, courseId, lessonId }: CachedLesson): Promise<void> {
    this.starting.value++;
    const isCutOff = await $api
      .lessonVideoUrl({ courseId, lessonId })
      .then(() => false, isNoAnswer)
      .finally(() => this.starting.value--);
    if (isCutOff && this.lists.find(id)?.cacheStatus === CacheStatus.failed) this.waitForSchool(id);
    this.startNext();
  }

  private afterEnd({ id, lessonId }: CachedLesson): void {
    this.release(id);
    this.startNext();
    void $api.doneDownload({ lessonId }).catch(noop);
  }

  /** Does nothing while the queue stands still. */
  private startNext(): void {
    const standsStill = this.reason.value === 'school' ? !this.maySchoolAnswer : this.reason.value !== undefined;
    if (standsStill || this.isInClass.value || this.isBusy || !uid()) return;
    const waiting = this.unEndFiles.filter(({ cacheStatus }) => cacheStatus === CacheStatus.waiting);
    const next = waiting.find(({ current }) => Number(current) > 0) ?? waiting[0];
    if (next) this.startDownload(next, 'next');
  }
}

/** Whether the school is out of reach, or has not even looked at the request because the login has expired. */
function isNoAnswer(answer: unknown): boolean {
  const { status = 0, errNo = 0 } = (answer ?? { status: 503 }) as { status?: number; errNo?: number };
  return status >= 500 || LOGIN_EXPIRED.includes(errNo);
}

/** Adds what the client needs to load the lesson. If the school names no videos, nothing is added. */
function withTask(lesson: CachedLesson & RequestedLesson, videos: LessonVideo[]): CachedLesson {
  if (videos.length === 0) return { ...lesson, cacheStatus: CacheStatus.waiting };
  const { extInfo, url, ...task } = lectureDownloadTask(lesson, videos, uid());
  const all = { ...lesson, ...extInfo, ...task, extInfo, url: url || lesson.url, cacheStatus: CacheStatus.waiting };
  // The client stores everything that it gets. These large fields are in `extInfo` already.
  return omit(all, ...playerFields);
}

export const lessonDownloadManager = new LessonDownloadManager();
