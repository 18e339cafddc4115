// Lessons that the pupil wants to download but that the client does not know yet. All cache pages list them.
import type { CachedLesson } from './lessons';
import { isRecord, StorageKey, store, storedRecord } from './storage';

export function pendingOf(uid: string): CachedLesson[] {
  const items = storedRecord(StorageKey.pending)[uid];
  return Array.isArray(items) ? (items as CachedLesson[]).filter(isRecord) : [];
}

const keep = (uid: string, items: CachedLesson[]): void =>
  store(StorageKey.pending, { ...storedRecord(StorageKey.pending), [uid]: items });

/** Replaces the lesson in its old place, or adds it at the end. */
export function savePending(uid: string, item: CachedLesson): void {
  const items = pendingOf(uid);
  const isKept = items.some(({ id }) => id === item.id);
  keep(uid, isKept ? items.map((one) => (one.id === item.id ? item : one)) : [...items, item]);
}

export function dropPending(uid: string, ids: readonly string[]): void {
  const [items, left] = [pendingOf(uid), pendingOf(uid).filter(({ id }) => !ids.includes(id))];
  if (left.length < items.length) keep(uid, left);
}
