import { ref } from 'vue';
import { CacheStatus } from '@kit/playback/lessons';
import type { CacheLists } from './CacheLists';
import { folderOf, freeMegabytes } from './settings/files';

/**
 * Why no waiting lesson is started: the pupil has paused the one before, the school does not answer, the disk is full, or
 * a live class needs the line.
 */
export type Standstill = 'paused' | 'school' | 'diskFull' | 'class';

/** How long the queue waits for a school that does not answer. The browser does not always tell that it is back. */
const ASK_AGAIN_MS = 30_000;
/** Nobody tells this page that there is room on the disk again. */
const LOOK_FOR_ROOM_MS = 60_000;
/** With less free space, the client begins no lesson. */
const LEAST_MEGABYTES = 500;

/** Knows why the queue of downloads stands still, and finds out when it can go on. */
export class QueueGuard {
  private readonly lasting = ref<Exclude<Standstill, 'class'>>();
  private readonly isInClass = ref(false);
  /** The lesson whose pause has stopped the queue. */
  private pausedLesson = '';
  /** Set when the school that did not answer may be asked again. A class or a running lesson can delay the next start. */
  private maySchoolAnswer = false;
  private askAgain?: number;
  private lookAgain?: number;

  constructor(
    private readonly lists: CacheLists,
    /** Starts the next lesson, if there is nothing else against it. */
    private readonly goOn: () => void,
  ) {}

  /** Undefined as long as the queue goes on. */
  get standstill(): Standstill | undefined {
    return this.lasting.value ?? (this.isInClass.value ? 'class' : undefined);
  }

  get hasClass(): boolean {
    return this.isInClass.value;
  }

  /** Whether the next lesson has to wait. It does not while the reason is shown, but may have gone. */
  get holdsNext(): boolean {
    const mayHaveGone = this.lasting.value === 'school' && this.maySchoolAnswer;
    return this.isInClass.value || (this.lasting.value !== undefined && !mayHaveGone);
  }

  /** The queue goes on, unless there is a class. */
  end(): void {
    this.lasting.value = undefined;
  }

  classHasBegun(): void {
    this.isInClass.value = true;
  }

  classIsOver(): void {
    if (!this.isInClass.value) return;
    this.isInClass.value = false;
    this.goOn();
  }

  lessonIsPaused(id: string): void {
    this.pausedLesson = id;
    this.lasting.value = 'paused';
  }

  /** A deletion makes room on the disk. */
  lessonsAreDeleted(ids: readonly string[]): void {
    if (ids.includes(this.pausedLesson) || this.lasting.value === 'diskFull') this.end();
  }

  schoolIsSilent(): void {
    this.lasting.value = 'school';
    this.maySchoolAnswer = false;
    clearTimeout(this.askAgain);
    this.askAgain = window.setTimeout(() => this.schoolMayAnswer(), ASK_AGAIN_MS);
  }

  schoolMayAnswer(): void {
    this.maySchoolAnswer = true;
    this.goOn();
  }

  schoolHasAnswered(): void {
    if (this.lasting.value === 'school') this.end();
  }

  diskIsFull(): void {
    this.lasting.value = 'diskFull';
    this.waitForRoom();
  }

  private waitForRoom(): void {
    clearTimeout(this.lookAgain);
    this.lookAgain = window.setTimeout(() => void this.lookForRoom(), LOOK_FOR_ROOM_MS);
  }

  /** Lessons that found no room wait again as soon as there is some. */
  private async lookForRoom(): Promise<void> {
    const hasRoom = (await freeMegabytes(await folderOf('cacheVideo'))) >= LEAST_MEGABYTES;
    const stopped = this.lists.state.unEndFiles.filter(({ cacheStatus }) => cacheStatus === CacheStatus.diskFull);
    if (stopped.length === 0 && this.lasting.value !== 'diskFull') return;
    if (!hasRoom) return this.waitForRoom();
    for (const { id } of stopped) this.lists.change(id, { cacheStatus: this.lists.standing(id) });
    if (this.lasting.value === 'diskFull') this.end();
    this.goOn();
  }
}
