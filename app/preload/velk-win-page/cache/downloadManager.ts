import { noop, once } from 'lodash-es';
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
import { forPlayer, makeRoom, setPaused } from '@kit/playback/pending';
import { $api } from '../shell/api';
import { $toast } from '../shell/widgets/toast';
import { type CacheFiles, CacheLists, isSameLesson, lessonsOf, uid } from './CacheLists';
import { HostCode, hostCache, type HostReport } from './hostCache';
import { videosOf, withTask } from './lessonTask';
import { QueueGuard, type Standstill } from './queueGuard';
import { RunningLesson } from './runningLesson';

/**
 * Where a start comes from. A lesson from a course's page waits for its turn, and so does the next in the queue. Any
 * other start pauses the running lesson.
 */
type Origin = 'course' | 'next';

const START_AFTER_MS = 1500;

/**
 * The pupil's downloaded lessons, and those still to be downloaded. The client loads one at a time, while the others
 * wait.
 */
export class LessonDownloadManager {
  private readonly lists = new CacheLists();
  private readonly running = new RunningLesson(this.lists);
  private lastNewId = 0;
  /** Timers of lessons that are about to start. */
  private readonly starts = shallowReactive(new Map<string, number>());
  /** How many lessons are being requested from the school, or wait until another one is paused. */
  private readonly starting = ref(0);
  private readonly guard = new QueueGuard(this.lists, () => this.startNext());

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
    return this.lists.find(this.running.id) !== undefined;
  }

  /** Undefined as long as the queue goes on. */
  get standstill(): Standstill | undefined {
    return this.guard.standstill;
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
      this.lists.add(listed);
      void this.keep(listed);
    } else if (origin === 'course') this.lists.change(listed.id, { cacheStatus: CacheStatus.waiting });
    const { id } = listed;
    setPaused(uid(), id, false);
    this.running.reserve(id);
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
  stopDownload(id = this.running.id): Promise<true> {
    if (this.lists.find(id)) {
      setPaused(uid(), id, true);
      this.guard.lessonIsPaused(id);
    }
    return this.halt(id);
  }

  /** Called at the start, and when somebody has signed in or out. */
  pupilHasChanged(): void {
    this.guard.end();
    if (!uid()) return;
    this.lists.startOver();
    void makeRoom(uid());
  }

  /** Called when the network is back. */
  schoolMayAnswer(): void {
    this.guard.schoolMayAnswer();
  }

  /** The queue waits until the class is over. The pupil can still start a lesson. */
  classHasBegun(): void {
    this.guard.classHasBegun();
    for (const id of this.starts.keys()) this.cancelStart(id);
    // The class may be over before the lesson has stopped.
    if (this.running.id) void this.halt(this.running.id).then(() => this.startNext());
  }

  classIsOver(): void {
    this.guard.classIsOver();
  }

  /** Resolves when the client has been asked. The callback runs when the client confirms the deletion. */
  async deleteFiles(ids: readonly string[], kind: 'unend' | 'end', callback?: () => void): Promise<void> {
    // None of these lessons may start while another one is being stopped.
    for (const id of ids) this.cancelStart(id);
    if (kind === 'end') this.lists.state.endedFiles = withoutLessons(this.endedFiles, ids);
    else await Promise.all(ids.map((id) => this.dropUnfinished(id)));
    void hostCache.remove(uid(), ids).then((isDone) => {
      this.guard.lessonsAreDeleted(ids);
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
    const id = this.running.idBeforeReload;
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

  /** A lesson for whose record there is no room does not start, since it would be lost with this page. */
  private async keep(lesson: CachedLesson): Promise<boolean> {
    const isKept = await this.lists.keep(lesson).catch(() => false);
    if (isKept || lesson.id === this.running.id) return true;
    this.cancelStart(lesson.id);
    this.findNoRoom(lesson.id);
    return false;
  }

  /** Stops the lesson for now. */
  private halt(id: string): Promise<true> {
    this.cancelStart(id);
    return this.running.stop(id);
  }

  /** If the lesson is not loaded now, the next one can start. */
  private async start(lesson: RequestedLesson & { id: string }, origin?: Origin): Promise<void> {
    this.starting.value++;
    try {
      const task = await this.prepare(lesson);
      if (task) await this.load(task, origin);
    } finally {
      this.starting.value--;
    }
    this.startNext();
  }

  /** Returns what the client needs to load the lesson, or undefined if it cannot be loaded now. */
  private async prepare(lesson: RequestedLesson & { id: string }): Promise<CachedLesson | undefined> {
    const { id } = lesson;
    const user = uid();
    const find = (): CachedLesson | undefined => (user === uid() ? this.lists.find(id) : undefined);
    // A lesson that the client was loading when this page was reloaded may be finished by now.
    await this.lists.read();
    const unkept = this.lists.isUnkept(id) && find();
    if (unkept && !(await this.keep(unkept))) return undefined;
    if (!find()) return undefined;
    const videos = await videosOf(lesson);
    if (videos !== 'silent') this.guard.schoolHasAnswered();
    const listed = find();
    if (!listed) return undefined;
    if (videos === 'silent') return void this.waitForSchool(id);
    if (videos === 'refused') return void this.fail(id);
    const task = withTask({ ...forPlayer(user, id), ...listed, ...lesson }, videos);
    // If no room is the class itself, the lesson has no address, and the client loads all its rooms.
    if (!task.url && !task.files?.some(({ url }) => url)) return void this.fail(id);
    this.lists.change(id, task);
    return task;
  }

  /** Does nothing if another lesson keeps its turn. If the running one is to make room, that is stopped first. */
  private async load(task: CachedLesson, origin?: Origin): Promise<void> {
    const { id } = task;
    if (this.guard.hasClass && origin === 'next') return;
    while (this.running.id) {
      const isRunning = this.running.id === id && !this.running.isStopping(id);
      if (this.isDownloading && (origin || isRunning)) return;
      await this.halt(this.running.id);
    }
    // From here to the client's call there may be no `await`. Otherwise two lessons that have waited for the same stop
    // would both start.
    if (this.lists.find(id)) await this.handOver(task);
  }

  private async handOver(task: CachedLesson): Promise<void> {
    this.running.take(task.id);
    this.guard.end();
    try {
      if (!task.extInfo) throw new Error(`no record of the lesson ${task.id}`);
      await hostCache.start(task, (report) => this.downloadCb(report));
    } catch (error) {
      console.error('startDownload', error);
      this.fail(task.id);
      $toast({ msg: '下载异常，请稍后重试' });
    }
  }

  /** The other lessons would fail as well, so the queue waits until the school answers again. */
  private waitForSchool(id: string): void {
    this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    this.guard.schoolIsSilent();
  }

  private fail(id: string): void {
    this.running.release(id);
    this.lists.change(id, { cacheStatus: CacheStatus.failed });
  }

  private findNoRoom(id: string): void {
    this.running.release(id);
    this.lists.change(id, { cacheStatus: CacheStatus.diskFull });
    // The next lesson would fail as well.
    this.guard.diskIsFull();
  }

  private async keepFromRunning(id: string): Promise<void> {
    if (id === this.running.id) await this.halt(id);
    // The lesson may still wait in the client's own queue. In that case the client does not answer.
    else void hostCache.stop(id, noop);
  }

  private async dropUnfinished(id: string): Promise<void> {
    await this.keepFromRunning(id);
    this.lists.dropUnfinished(id);
  }

  private takeProgress(report: HostReport): void {
    const { id } = report;
    this.running.take(id);
    const lesson = this.lists.find(id);
    if (lesson) this.lists.change(id, progressed(lesson, report));
  }

  private takeEnd({ id, code, path, extInfo }: HostReport): void {
    this.running.release(id);
    const lesson = this.lists.find(id);
    if (lesson && code === HostCode.done) {
      this.lists.dropUnfinished(id);
      this.lists.state.endedFiles = withFinished(this.endedFiles, finishedLesson({ ...lesson, ...extInfo }, path));
      return this.afterEnd(lesson);
    }
    if (code === HostCode.diskFull) this.findNoRoom(id);
    else if (code === HostCode.pausedWhileWaiting) this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    else this.fail(id);
    if (lesson && code === HostCode.failed) void this.askAfterFailure(lesson);
    // Also after a lesson of another pupil, who has signed out meanwhile.
    else this.startNext();
  }

  /** If the school cannot be reached either, the lesson itself is not at fault, and waits like the others. */
  private async askAfterFailure(lesson: CachedLesson): Promise<void> {
    this.starting.value++;
    const isCutOff = (await videosOf(lesson).finally(() => this.starting.value--)) === 'silent';
    if (isCutOff && this.lists.find(lesson.id)?.cacheStatus === CacheStatus.failed) this.waitForSchool(lesson.id);
    this.startNext();
  }

  private afterEnd({ id, lessonId }: CachedLesson): void {
    this.running.release(id);
    this.startNext();
    void $api.doneDownload({ lessonId }).catch(noop);
  }

  /** Does nothing while the queue stands still. */
  private startNext(): void {
    if (this.guard.holdsNext || this.isBusy || !uid()) return;
    const waiting = this.unEndFiles.filter(({ cacheStatus }) => cacheStatus === CacheStatus.waiting);
    const next = waiting.find(({ current }) => Number(current) > 0) ?? waiting[0];
    if (next) this.startDownload(next, 'next');
  }
}

export const lessonDownloadManager = new LessonDownloadManager();
