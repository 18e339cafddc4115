// Lessons that the pupil wants to download but that the client does not know yet. All cache pages list them.
import { isEmpty, omit, pick, union, without } from 'lodash-es';
import { waitingLesson } from '@/enum/storeKeys';
import type { CachedLesson } from './lessons';
import { isRecord, StorageKey, store, storedRecord } from './storage';

/**
 * Only the lesson's player needs these fields. They are so large that the page's storage would soon be full, so the
 * client's own store keeps them until the client has a record of the lesson.
 */
export const playerFields = ['mixRoomPlayBackData', 'uiConfigData', 'themeConfigData'] as const;

const clientStore = () => window.KCefClient?.localData;

const entriesOf = (key: string, uid: string): unknown[] => {
  const items = storedRecord(key)[uid];
  return Array.isArray(items) ? items : [];
};

/** Returns false if the page's storage is full. */
function keep(key: string, uid: string, items: unknown[]): boolean {
  try {
    store(key, { ...storedRecord(key), [uid]: items });
    return true;
  } catch (error) {
    console.warn(`no room for ${key}`, error);
    return false;
  }
}

export const pendingOf = (uid: string): CachedLesson[] =>
  (entriesOf(StorageKey.pending, uid) as CachedLesson[]).filter(isRecord);

/** Returns what `savePending` has given to the client's store. */
export const forPlayer = (uid: string, id: string): object =>
  (clientStore()?.get(waitingLesson(uid, id)) as object | undefined) ?? {};

/** Returns whether the client has stored them. */
async function savePlayerFields(uid: string, item: CachedLesson): Promise<boolean> {
  const fields = pick(item, playerFields);
  return isEmpty(fields) || Boolean(await clientStore()?.set(waitingLesson(uid, item.id), fields));
}

const asListed = (item: CachedLesson): CachedLesson => omit(item, 'extInfo', ...playerFields);

function saveListed(uid: string, item: CachedLesson): boolean {
  const items = pendingOf(uid);
  const listed = asListed(item);
  const isKept = items.some(({ id }) => id === item.id);
  const all = isKept ? items.map((one) => (one.id === item.id ? listed : one)) : [...items, listed];
  return keep(StorageKey.pending, uid, all);
}

/** Replaces the lesson in its old place, or adds it at the end. Returns false if there is no room for it. */
export async function savePending(uid: string, item: CachedLesson): Promise<boolean> {
  const isStored = savePlayerFields(uid, item);
  if (saveListed(uid, item)) return isStored;
  void clientStore()?.del(waitingLesson(uid, item.id));
  return false;
}

/** Earlier clients kept whole lessons in the page's storage. This moves what is large to the client's store. */
export async function makeRoom(uid: string): Promise<void> {
  const isWhole = (item: CachedLesson): boolean => ['extInfo', ...playerFields].some((field) => field in item);
  const moved = new Set<string>();
  for (const item of pendingOf(uid).filter(isWhole)) if (await savePlayerFields(uid, item)) moved.add(item.id);
  if (moved.size === 0) return;
  const items = pendingOf(uid);
  keep(
    StorageKey.pending,
    uid,
    items.map((item) => (moved.has(item.id) ? asListed(item) : item)),
  );
  // Some lessons may have been deleted in the meantime.
  for (const id of moved) if (!items.some((item) => item.id === id)) void clientStore()?.del(waitingLesson(uid, id));
}

export function dropPending(uid: string, ids: readonly string[]): void {
  const items = pendingOf(uid);
  const dropped = items.filter(({ id }) => ids.includes(id));
  if (dropped.length === 0) return;
  const left = items.filter((item) => !dropped.includes(item));
  keep(StorageKey.pending, uid, left);
  for (const { id } of dropped) void clientStore()?.del(waitingLesson(uid, id));
}

/** Lists of paused lessons that the page's storage had no room for, by user id. The next change stores them. */
const unkeptPauses = new Map<string, string[]>();

/** The ids of the lessons that the pupil has paused. They wait until the pupil starts them. */
export const pausedOf = (uid: string): string[] =>
  unkeptPauses.get(uid) ?? (entriesOf(StorageKey.paused, uid) as string[]);

export function setPaused(uid: string, id: string, isPaused: boolean): void {
  const before = pausedOf(uid);
  if (before.includes(id) === isPaused && !unkeptPauses.has(uid)) return;
  const ids = isPaused ? union(before, [id]) : without(before, id);
  if (keep(StorageKey.paused, uid, ids)) unkeptPauses.delete(uid);
  else unkeptPauses.set(uid, ids);
}
