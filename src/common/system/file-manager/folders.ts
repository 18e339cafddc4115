import { existsSync, mkdirSync } from 'node:fs';
import { join, sep } from 'node:path';
import { APP_DESKTOP_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { localData } from '@/data/localData';
import { membersOfKey } from '@/data/dottedKey';
import { COMMONDATA_CACHE_PREFIX } from '@/enum/commonData/defaultData';
import { FILE_DIR } from '@/enum/file';
import { LocalDataKey } from '@/enum/storeKeys';
import { host } from '@/shell';

/** Callers append file names to it. */
const notesFolderIn = (folder: string): string => join(folder, '笔记截屏') + sep;

function made(folder: string): string {
  mkdirSync(folder, { recursive: true });
  return folder;
}

function kept(kind: string, folder: string): string {
  localData.set(kind, folder);
  return folder;
}

/** The folder of a kind: the chosen one, or its default. */
export function folderOf(kind: string): unknown {
  if (kind === FILE_DIR.desktop) return made(notesFolderIn(APP_DESKTOP_PATH));
  if (kind === FILE_DIR.documents) return made(notesFolderIn(host.app.path('documents')));
  const chosen = localData.get(kind);
  if (chosen) return chosen;
  if (kind === FILE_DIR.screenShot) return kept(kind, made(notesFolderIn(APP_DESKTOP_PATH)));
  if (kind === FILE_DIR.cacheVideo) return kept(kind, APP_USER_LOCAL_OFFLINE_PATH);
  return undefined;
}

/** What the client itself keeps in the store. The last two begin the names of many entries. */
const ownKeys: readonly string[] = Object.values(LocalDataKey);
const ownBeginnings = [LocalDataKey.LCS_CONNECT_ID_PREFIX, COMMONDATA_CACHE_PREFIX];

/** Remembers a folder under its kind, which may be any name that the store does not use otherwise. */
export function chooseFolder(kind: string, path: string, create: boolean): void {
  const [name = ''] = membersOfKey(kind) ?? [];
  if (!name || ownKeys.includes(name) || ownBeginnings.some((start) => name.startsWith(start))) {
    throw new Error(`"${kind}" is no kind of folder`);
  }
  const isOpen = kind === FILE_DIR.screenShot && path !== '' && !path.endsWith('/');
  localData.set(kind, isOpen ? `${path}/` : path);
  if (create && !existsSync(path)) mkdirSync(path);
}
