// Hands a kept lesson to its player. Both the client and the player read the address and the storage entry.
import { type CachedLesson, playbackOf } from './lessons';
import { StorageKey, store } from './storage';

/** The settings that a page needs to open lessons. */
interface Settings {
  KCefClient: Pick<NonNullable<Window['KCefClient']>, 'invokeMethod'>;
  OFFLINE_MIX_URL: string;
}

interface Viewer {
  uid: number | string;
  versionCode: number | string | null;
  isOnline: boolean;
}

/** Returns parameters to append to an address that already has a query. Their order is fixed. */
export function lessonQuery(lesson: CachedLesson, { uid, versionCode, isOnline }: Viewer): string {
  const { path, lessonId, title, courseId, isThree = 0 } = lesson;
  const pairs = {
    lessonVideo: path,
    lessonId,
    lessonName: title,
    courseId,
    versionCode,
    ...(!isOnline && { isThree }),
    uid,
  };
  return Object.entries(pairs)
    .map(([key, value]) => `&${key}=${encodeURIComponent(value ?? '')}`)
    .join('');
}

/**
 * How long a player may take to open. Only then does it read the stored lesson, so no other lesson may take its place
 * before.
 */
const OPENING_MS = 5000;
let openedAt = -Infinity;

// The client hides this page while a player is open.
document.addEventListener('visibilitychange', () => {
  if (!document.hidden) openedAt = -Infinity;
});

/**
 * Opens a lesson, unless another one is just opening. Mixed-room lessons have their own player; the others play at
 * `playerAddress`.
 */
export function goClassRoom(lesson: CachedLesson, settings: Settings, playerAddress: string): void {
  const now = performance.now();
  if (now - openedAt < OPENING_MS) return;
  openedAt = now;
  const { KCefClient, OFFLINE_MIX_URL } = settings;
  store(StorageKey.opening, lesson);
  const { uid, id, bizLine } = lesson;
  const { inMixedRoom, roomType } = playbackOf(lesson);
  const room = { offline: true, url: OFFLINE_MIX_URL, uid, id, bizLine };
  if (inMixedRoom) KCefClient.invokeMethod('GoClassRoom', JSON.stringify(room));
  else KCefClient.invokeMethod('GoClassRoom', playerAddress, roomType);
}
