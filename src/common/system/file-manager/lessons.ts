// The only index of the lessons that are kept for use without the network. It lists them by user, then by lesson.
import { existsSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { APP_USER_LOCAL_DATA_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { LectureDownloadType } from '@/config/records/offlineLecture';
import { localData } from '@/data/localData';
import { OfflineFile_SUB_PATH_ENUM } from '@/enum/paths';
import { LocalDataKey } from '@/enum/storeKeys';
import { OfflineLog } from '@/logger';
import { isObject } from '@/utils/kinds';
import { remove } from '../file/entries';
import { isFormerRoot, makeVideoPathByData } from './folders';

/** What the store keeps of a lesson that was loaded for use without the network. */
export interface OfflineLesson {
  id: string | number;
  type: number;
  url: string;
  /** `total` and `current` are bytes. Pages count a lesson as finished when the two are equal. */
  total?: number;
  current?: number;
  status: number;
  /** The path of the encoded playlist. */
  path?: string;
  /** Whether the lesson lies on another disk than the client's own data. Set when its download begins. */
  isOnDrive?: boolean;
  /** How the last download ended. */
  code?: number;
  errmsg?: string;
  /** Whether the lesson comes from the older client. */
  _convert?: boolean;
  /** The watched share, 0 to 100. */
  playProgress?: number;
  /** The second at which the pupil has stopped. Only the player of mixed-room lessons saves it. */
  playPosition?: number;
  /** Details that only pages read. */
  extInfo?: Record<string, unknown>;
}

type Lessons = Record<string, OfflineLesson>;

const { OFFLINE_CACHE_DATA: INDEX } = LocalDataKey;

/** All lessons here are frozen, because they belong to the store. Copying hundreds of them each time takes too long. */
const index = (): Record<string, Lessons> => localData.view(INDEX) ?? {};

function lessonsOf(uid: string): Lessons | undefined {
  const all = index();
  return Object.hasOwn(all, uid) ? all[uid] : undefined;
}

export const getOfflineDataFromLocalData = (uid: unknown): Lessons => lessonsOf(String(uid)) ?? {};

export function storedLesson(uid: unknown, id: unknown): OfflineLesson | undefined {
  const lessons = getOfflineDataFromLocalData(uid);
  return Object.hasOwn(lessons, String(id)) ? lessons[String(id)] : undefined;
}

export const allLessons = (): OfflineLesson[] => Object.values(index()).flatMap((lessons) => Object.values(lessons));

function folderIn({ path, id, extInfo }: OfflineLesson): string | undefined {
  if (typeof path !== 'string' || !isAbsolute(path)) return undefined;
  // When a lesson has several rooms, their playlists lie one folder deeper.
  const folders = [dirname(path), dirname(dirname(path))];
  return folders.find(
    (folder) =>
      basename(folder) === `${String(extInfo?.uid)}_${id}` &&
      basename(dirname(folder)) === OfflineFile_SUB_PATH_ENUM.VIDEO,
  );
}

/** Each file that a page loads may be looked for in the folders of all lessons, so these are worked out only once. */
const folders = new WeakMap<OfflineLesson, string | undefined>();

/** Returns the folder to which a lesson was loaded. The lesson stays there when the pupil chooses another root. */
export function recordedFolder(lesson: OfflineLesson): string | undefined {
  if (!isObject(lesson)) return undefined;
  if (!folders.has(lesson)) folders.set(lesson, folderIn(lesson));
  return folders.get(lesson);
}

/** Changes some members of a stored lesson, or stores a new one. Returns whether the file has the change. */
export const changeLesson = (uid: unknown, id: unknown, fields: Partial<OfflineLesson>): boolean =>
  localData.set([INDEX, String(uid), String(id)], { ...storedLesson(uid, id), ...fields });

/** Removes lessons from the index. Their files stay. */
export const forgetLessons = (uid: unknown, ids: readonly (string | number)[]): boolean =>
  localData.together(() => {
    for (const id of ids) localData.del([INDEX, String(uid), String(id)]);
  });

/** Corrects the records of lessons that have moved together with the data folder. They contain whole paths. */
export function followDataFolder(): void {
  const inJson = (folder: string): string => JSON.stringify(join(folder, sep)).slice(1, -1);
  localData.together(() => {
    for (const [uid, lessons] of Object.entries(index())) {
      for (const [id, lesson] of Object.entries(lessons ?? {})) {
        const folder = recordedFolder(lesson) ?? '';
        const root = dirname(dirname(folder));
        if (!isFormerRoot(root) || !existsSync(join(APP_USER_LOCAL_OFFLINE_PATH, relative(root, folder)))) continue;
        const text = JSON.stringify(lesson).replaceAll(inJson(dirname(root)), () => inJson(APP_USER_LOCAL_DATA_PATH));
        localData.set([INDEX, uid, id], JSON.parse(text));
      }
    }
  });
}

/** Writes the record's members over those of the stored lesson with the same user and id. */
export function cacheOfflineData2LocalData(record: OfflineLesson): boolean {
  if (record.type === LectureDownloadType.NORMAL) return false;
  const { id, extInfo } = record;
  const isKept = changeLesson(extInfo?.uid, id, record);
  if (!isKept) OfflineLog.error('cacheOfflineData2LocalData error', id);
  return isKept;
}

/** Throws for a lesson that is not stored. The player saves its place every few seconds, so a crash may cost the last. */
export function savePlayProgress(
  uid: unknown,
  id: unknown,
  progress: Pick<OfflineLesson, 'playProgress' | 'playPosition'>,
): void {
  if (!storedLesson(uid, id)) throw new Error(`no lesson ${String(id)} of ${String(uid)}`);
  localData.soon(() => changeLesson(uid, id, progress));
}

/** Players look for a room's path in its entry. If only the room at `url` was downloaded, the path is not there yet. */
function roomsOf(files: unknown, url: string, path: string | undefined): { files?: unknown[] } {
  if (!Array.isArray(files) || !path) return {};
  return { files: files.map((file: unknown) => (isObject(file) && file.url === url ? { ...file, path } : file)) };
}

/** Returns the lessons of a user as pages list them. Damaged records are left out. */
export function lectureList(uid: string): Record<string, unknown>[] {
  return Object.entries(lessonsOf(uid) ?? {}).flatMap(([key, lesson]) => {
    if (!isObject(lesson) || !isObject(lesson.extInfo)) {
      OfflineLog.error(`the record of the lesson ${key} is damaged and left out`);
      return [];
    }
    const { extInfo, current, playProgress = 0, id, type, url, total, status, path } = lesson;
    return {
      ...extInfo,
      ...roomsOf(extInfo.files, url, path),
      current,
      playProgress,
      id,
      type,
      url,
      total,
      status,
      path,
    };
  });
}

/** Removes the folders of stored lessons, then their records. Returns the ids of the removed lessons. */
export async function removeOffLineLectureFiles(
  uid: string,
  idList: readonly (string | number)[],
): Promise<(string | number)[]> {
  OfflineLog.info('removeOffLineLectureFiles ', uid, idList);
  if (!Array.isArray(idList)) throw new TypeError('the ids are no list');
  const known = lessonsOf(uid);
  if (!known) return [];
  const removed: (string | number)[] = [];
  for (const id of idList as readonly (string | number)[]) {
    if (!Object.hasOwn(known, id)) continue;
    try {
      for (const folder of [makeVideoPathByData(uid, id), recordedFolder(known[id])]) if (folder) await remove(folder);
      removed.push(id);
    } catch (error) {
      OfflineLog.error('delete offline files failed', `${uid}_${id}`, error);
    }
  }
  forgetLessons(uid, removed);
  return removed;
}
