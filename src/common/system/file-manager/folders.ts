// The folders that the pupil can choose: for screenshots, and for lessons that are kept on this machine.
import { existsSync, mkdirSync } from 'node:fs';
import { dirname, isAbsolute, join, resolve, sep } from 'node:path';
import { APP_DESKTOP_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { localData } from '@/data/localData';
import { FILE_DIR } from '@/enum/file';
import { OfflineFile_SUB_PATH_ENUM } from '@/enum/paths';
import { LocalDataKey } from '@/enum/storeKeys';
import { host } from '@/shell';
import { isPlainName } from '@/utils/preload';
import { givenPath } from '../file/guard';

/** Ends with a separator, because callers append file names to it. */
const notesFolderIn = (folder: string): string => join(folder, '笔记截屏') + sep;

/** Returns the folder of the pupil's screenshots, which need not exist yet. */
export const notesFolder = (): string => localData.get<string>(FILE_DIR.screenShot) || notesFolderIn(APP_DESKTOP_PATH);

function made(folder: string): string {
  mkdirSync(folder, { recursive: true });
  return folder;
}

function kept(kind: string, folder: string): string {
  localData.set(kind, folder);
  return folder;
}

/** Returns the folder of a kind: the chosen one, or its default. */
export function folderOf(kind: string): unknown {
  if (kind === FILE_DIR.desktop) return made(notesFolderIn(APP_DESKTOP_PATH));
  if (kind === FILE_DIR.documents) return made(notesFolderIn(host.app.path('documents')));
  const chosen = localData.get(kind);
  if (chosen) return chosen;
  if (kind === FILE_DIR.screenShot) return kept(kind, made(notesFolderIn(APP_DESKTOP_PATH)));
  if (kind === FILE_DIR.cacheVideo) return kept(kind, APP_USER_LOCAL_OFFLINE_PATH);
  return undefined;
}

/** Remembers the chosen folder of a kind. With an empty path, the default holds again. */
export function chooseFolder(kind: string, path: string, create: boolean): void {
  // The kind is a key of the store.
  if (!Object.values<string>(FILE_DIR).includes(kind)) throw new Error(`"${kind}" is no kind of folder`);
  // A later start may work in another folder, where a relative path leads elsewhere.
  if (path !== '' && !isAbsolute(givenPath(path))) throw new Error(`"${path}" is no whole path`);
  const isOpen = kind === FILE_DIR.screenShot && path !== '' && !path.endsWith('/');
  localData.set(kind, isOpen ? `${path}/` : path);
  if (create && !existsSync(path)) mkdirSync(path);
}

/** The folder of everything that is kept for use without a network. The pupil can change it at any time. */
export const offlineRoot = (): string => localData.get<string>(FILE_DIR.cacheVideo) || APP_USER_LOCAL_OFFLINE_PATH;

/** The end of the client's own root, which is the same for all accounts and on all computers. */
const OWN_END = APP_USER_LOCAL_OFFLINE_PATH.slice(dirname(dirname(dirname(APP_USER_LOCAL_OFFLINE_PATH))).length);

/**
 * Returns whether this was the client's own root when the data folder still lay elsewhere. It moves if the account gets
 * another name, and a home folder on a server can have another path on each computer.
 */
export const isFormerRoot = (root: string): boolean => root !== APP_USER_LOCAL_OFFLINE_PATH && root.endsWith(OWN_END);

/**
 * The own root is remembered like a chosen one, but has to move with the data folder. So each start notes where it is. A
 * folder that only looks like it has been chosen, perhaps after moving the data to a larger drive.
 */
export function forgetFormerRoot(): void {
  const root = resolve(localData.get<string>(FILE_DIR.cacheVideo) || APP_USER_LOCAL_OFFLINE_PATH);
  const former = localData.get<string>(LocalDataKey.OWN_ROOT);
  // Earlier clients have not noted it.
  if (isFormerRoot(root) && root === (former ?? root)) localData.del(FILE_DIR.cacheVideo);
  localData.set(LocalDataKey.OWN_ROOT, APP_USER_LOCAL_OFFLINE_PATH);
}

export const getOfflineVideoPath = (): string => join(offlineRoot(), OfflineFile_SUB_PATH_ENUM.VIDEO);
export const getOfflineNotesPath = (): string => join(offlineRoot(), OfflineFile_SUB_PATH_ENUM.NOTES);
export const getOfflineNormalPath = (): string => join(offlineRoot(), OfflineFile_SUB_PATH_ENUM.NORMAL);

/** Returns whether both can be part of a folder's name. They come from a page. */
export const namesLesson = (uid: unknown, id: unknown): boolean =>
  [uid, id].every((part) => typeof part === 'number' || isPlainName(part));

/** Returns a lesson's folder. Throws for ids that would lead elsewhere. */
export function makeVideoPathByData(uid: unknown, id: unknown): string {
  const name = `${String(uid)}_${String(id)}`;
  if (!namesLesson(uid, id)) throw new Error(`not a lesson's folder: ${name}`);
  return join(getOfflineVideoPath(), name);
}

export function parseVideoPath(name: string): { uid?: string; id?: string } {
  const pieces = name.split('_');
  return pieces.length === 2 ? { uid: pieces[0], id: pieces[1] } : {};
}
