// What the cache page needs from the application that shows it.
import type { CachedLesson, Courses } from '../lessons';

export type FirstList = 'unfinished' | 'finished';

export interface LessonCache {
  /** Reactive. */
  readonly lists: { readonly unEndFiles: readonly CachedLesson[]; readonly endedFiles: Courses };
  /** Whether the lists have been read. Until then, an empty list does not mean that there are no lessons. */
  isRead(): boolean;
  /** The pupil whose lessons these are; "" while nobody is signed in. Reactive. */
  uid(): string;
  /** Settles when the lists are read. With `isAnotherLook`, the school need not be asked again. */
  getCacheFiles(isAnotherLook?: boolean): unknown;
  /** Whether a lesson is being downloaded. Reactive. */
  isBusy(): boolean;
  /** Why an unfinished lesson that has not failed is not being downloaded. Reactive. */
  waitsFor(lesson: CachedLesson): string;
  /** Returns whether the lesson will be downloaded. */
  startDownload(lesson: CachedLesson): boolean;
  stopDownload(id: string): unknown;
  deleteFiles(ids: readonly string[], kind: 'unend' | 'end'): unknown;
  /** `find` is called just before the player opens, because the lesson may have been deleted meanwhile. */
  play(find: () => CachedLesson | undefined): unknown;
  /** Calls back when the pupil comes back from a player, until the component ends. */
  onReturn(callback: () => void): void;
  /** The label of the button that starts a download. */
  startHint?: string;
  /** The `dayjs` format of the weekday in the line about an unfinished lesson. */
  weekday?: string;
}
