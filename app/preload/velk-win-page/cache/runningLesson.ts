import { ref } from 'vue';
import type { CacheLists } from './CacheLists';
import { hostCache } from './hostCache';

/** The client answers two seconds after it was told to stop, and not at all if there was nothing to stop. */
const LONGEST_STOP_MS = 5000;

/**
 * Session storage key for the lesson whose turn it is. It survives a reload of this page, during which the client
 * continues to load, but not the end of the client.
 */
const TURN_KEY = 'downloading_lesson';

/** The lesson that the client has been told to load. */
export class RunningLesson {
  readonly idBeforeReload = sessionStorage.getItem(TURN_KEY);
  private readonly running = ref('');
  private readonly stops = new Map<string, Promise<true>>();

  constructor(private readonly lists: CacheLists) {}

  /** "" if there is none. */
  get id(): string {
    return this.running.value;
  }

  isStopping = (id: string): boolean => this.stops.has(id);

  /** The lesson is about to run. After a reload of the page it comes first, unless another one was running. */
  reserve(id: string): void {
    if (!sessionStorage.getItem(TURN_KEY)) sessionStorage.setItem(TURN_KEY, id);
  }

  take(id: string): void {
    this.running.value = id;
    sessionStorage.setItem(TURN_KEY, id);
  }

  release(id: string): void {
    if (sessionStorage.getItem(TURN_KEY) === id) sessionStorage.removeItem(TURN_KEY);
    if (this.running.value === id) this.running.value = '';
  }

  /** Stops the lesson for now, also if it is not running yet. */
  stop(id: string): Promise<true> {
    const stop = this.stops.get(id) ?? this.tellToStop(id).finally(() => this.stops.delete(id));
    this.stops.set(id, stop);
    return stop;
  }

  private async tellToStop(id: string): Promise<true> {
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
}
