// Where downloads for use without the network lie. The pupil can choose another root at any time.
import { join } from 'node:path';
import { APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { localData } from '@/data/localData';
import { FILE_DIR } from '@/enum/file';
import { OfflineFile_SUB_PATH_ENUM } from '@/enum/paths';
import { isPlainName } from '@/utils/preload';

export const offlineRoot = (): string => localData.get<string>(FILE_DIR.cacheVideo) || APP_USER_LOCAL_OFFLINE_PATH;

export const getOfflineVideoPath = (): string => join(offlineRoot(), OfflineFile_SUB_PATH_ENUM.VIDEO);
export const getOfflineNotesPath = (): string => join(offlineRoot(), OfflineFile_SUB_PATH_ENUM.NOTES);
export const getOfflineNormalPath = (): string => join(offlineRoot(), OfflineFile_SUB_PATH_ENUM.NORMAL);

/** Both come from a page and become the name of a folder. */
export const namesLesson = (uid: unknown, id: unknown): boolean =>
  [uid, id].every((part) => typeof part === 'number' || isPlainName(part));

/** A lesson's folder; throws for ids that would lead elsewhere. */
export function makeVideoPathByData(uid: unknown, id: unknown): string {
  const name = `${String(uid)}_${String(id)}`;
  if (!namesLesson(uid, id)) throw new Error(`not a lesson's folder: ${name}`);
  return join(getOfflineVideoPath(), name);
}

export function parseVideoPath(name: string): { uid?: string; id?: string } {
  const pieces = name.split('_');
  return pieces.length === 2 ? { uid: pieces[0], id: pieces[1] } : {};
}
