// What the pages about kept lessons remember in the page's storage, which all built-in pages share.
import { KeptEntry } from '@/enum/storeKeys';

export const StorageKey = {
  /** Downloads on which no transfer has reported yet, by user id. */
  pending: KeptEntry.waiting,
  /** The ids of the lessons whose download the pupil has paused, by user id. */
  paused: KeptEntry.paused,
  /** How far each room of a lesson has been watched. */
  watched: KeptEntry.watched,
  /** The room in which each lesson was left. The keys are the lesson's id followed by "last". */
  lastRooms: KeptEntry.lastRooms,
  /** The lesson that a player is being opened for. */
  opening: 'current_playback_cache',
} as const;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Returns an empty record if the entry is missing or damaged. */
export function storedRecord(key: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(key) || '{}');
    if (isRecord(value)) return value;
  } catch {
    // The warning below covers this case too.
  }
  console.warn(`${key} in the page's storage is damaged`);
  return {};
}

export function store(key: string, value: object): void {
  localStorage.setItem(key, JSON.stringify(value));
  // The browser sends this event only to other pages, but the client may be listening in this page too.
  dispatchEvent(new StorageEvent('storage', { key }));
}
