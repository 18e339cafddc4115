// What the cache page needs of the application that shows it.
import type { CachedLesson, Courses } from '../lessons';

export interface LessonCache {
  /** Reactive. */
  readonly lists: { readonly unEndFiles: readonly CachedLesson[]; readonly endedFiles: Courses };
  /** Whether the lists have been read once: until then, empty ones say nothing. */
  isRead(): boolean;
  /** The pupil whose lessons these are; "" while nobody is signed in. Reactive. */
  uid(): string;
  /** Settled once the lists are read. Another look need not ask the school again. */
  getCacheFiles(isAnotherLook?: boolean): unknown;
  /** Whether a lesson is being loaded: only then do the others wait for something. Reactive. */
  isBusy(): boolean;
  /** Answers whether the lesson is going to be loaded. */
  startDownload(lesson: CachedLesson): boolean;
  stopDownload(id: string): unknown;
  deleteFiles(ids: readonly string[], kind: 'unend' | 'end'): unknown;
  /** The lesson is looked for when its player is about to open: it may have gone meanwhile. */
  play(find: () => CachedLesson | undefined): unknown;
  /** Calls back when the pupil comes back from a player, until the component ends. */
  onReturn(callback: () => void): void;
  /** What the button says that starts a download. */
  startHint?: string;
  /** In the line about an unfinished lesson, as `dayjs` writes it. */
  weekday?: string;
}
