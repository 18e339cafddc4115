// How a kept lesson is handed to its player. The client and the players read it.
import { type CachedLesson, MIXED_ROOM } from './lessons';
import { StorageKey, store } from './storage';

/** What the pages that open lessons have in their settings. */
interface Settings {
  KCefClient: Pick<NonNullable<Window['KCefClient']>, 'invokeMethod'>;
  OFFLINE_MIX_URL: string;
  GO_CLASSROOM_TYPE: { commonPlayback: number; mvpPlayBack: number };
}

interface Viewer {
  uid: number | string;
  versionCode: number | string | null;
  isOnline: boolean;
}

/** To be put behind an address that has a query. The keys keep their order. */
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

/** The second click of a double one would open the lesson anew. */
const DOUBLE_CLICK_MS = 1000;
let opened = { id: '', at: -Infinity };

/** A lesson of the mixed room has a player of its own; all others need the address of theirs. */
export function goClassRoom(lesson: CachedLesson, settings: Settings, playerAddress: string): void {
  const now = performance.now();
  if (lesson.id === opened.id && now - opened.at < DOUBLE_CLICK_MS) return;
  opened = { id: lesson.id, at: now };
  const { KCefClient, OFFLINE_MIX_URL, GO_CLASSROOM_TYPE } = settings;
  store(StorageKey.opening, lesson);
  const { integrateRoomCheck, isMvpCourse, uid, id, bizLine } = lesson;
  if (integrateRoomCheck === MIXED_ROOM) {
    const request = { offline: true, url: OFFLINE_MIX_URL, uid, id, bizLine };
    return KCefClient.invokeMethod('GoClassRoom', JSON.stringify(request));
  }
  const { mvpPlayBack, commonPlayback } = GO_CLASSROOM_TYPE;
  KCefClient.invokeMethod('GoClassRoom', playerAddress, isMvpCourse === 1 ? mvpPlayBack : commonPlayback);
}
