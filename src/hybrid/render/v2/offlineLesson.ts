import type { PageLocalData } from '../localData';

interface Lesson {
  id?: string | null;
  /** Which player the school wants for lessons. */
  WinStuKrtc2NewPlayer?: unknown;
  [more: string]: unknown;
}

/** The downloaded lesson that the page's address names, as it is stored. Fails when there is none. */
export function offlineLesson(localData: PageLocalData, address: URLSearchParams): Lesson {
  const lessons = localData.get('OFFLINE_CACHE_DATA') as Record<string, Record<string, Lesson>>;
  const switches = localData.get('GRAY_CONFIG') as Record<string, unknown> | undefined;
  const [uid, id] = [address.get('uid'), address.get('id')];
  const lesson = lessons[String(uid)]?.[String(id)];
  if (!lesson) throw new Error(`no lesson ${id} of ${uid}`);
  return { ...lesson, id, WinStuKrtc2NewPlayer: switches?.WinStuKrtc2NewPlayer || 0 };
}
