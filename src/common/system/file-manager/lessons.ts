import { basename, join } from 'node:path';
import { APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { localData } from '@/data/localData';
import { FILE_DIR } from '@/enum/file';
import { OfflineFile_SUB_PATH_ENUM } from '@/enum/paths';
import { LocalDataKey } from '@/enum/storeKeys';
import { OfflineLog } from '@/logger';
import { remove } from '../file/remove';

/** What the store keeps of a lesson that was loaded for use without the network. */
export interface OfflineLesson {
  id: string | number;
  type: number;
  url: string;
  total: number;
  current: number;
  status: number;
  path: string;
  playProgress?: number;
  /** The page's own details. */
  extInfo?: Record<string, unknown>;
}

type Lessons = Record<string, OfflineLesson>;

const index = (): Record<string, Lessons> => localData.get(LocalDataKey.OFFLINE_CACHE_DATA) ?? {};

function lessonsOf(uid: string): Lessons | undefined {
  const all = index();
  return Object.hasOwn(all, uid) ? all[uid] : undefined;
}

/** The lessons of a user as pages list them. */
export function lectureList(uid: string): Record<string, unknown>[] {
  return Object.values(lessonsOf(uid) ?? {}).map(
    ({ extInfo, current, playProgress = 0, id, type, url, total, status, path }) => {
      if (!extInfo) throw new Error(`the lesson ${id} has no details`);
      return { ...extInfo, current, playProgress, id, type, url, total, status, path };
    },
  );
}

function lessonFolder(uid: string, id: string): string {
  const name = `${uid}_${id}`;
  // Both come from a page: nothing but a folder of this place is removed.
  if (name !== basename(name) || name.includes('\\')) throw new Error(`not a lesson's folder: ${name}`);
  const root = localData.get<string>(FILE_DIR.cacheVideo) || APP_USER_LOCAL_OFFLINE_PATH;
  return join(root, OfflineFile_SUB_PATH_ENUM.VIDEO, name);
}

/** Removes lessons that the store knows, their folders first. Answers the ids of those that are gone. */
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
      await remove(lessonFolder(uid, String(id)));
      removed.push(id);
    } catch (error) {
      OfflineLog.error('delete offline files failed', `${uid}_${id}`, error);
    }
  }
  // Read again: downloads have gone on writing meanwhile.
  const now = index();
  for (const id of removed) delete now[uid]?.[id];
  localData.set(LocalDataKey.OFFLINE_CACHE_DATA, now);
  return removed;
}
