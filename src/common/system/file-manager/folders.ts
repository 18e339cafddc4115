import { existsSync, mkdirSync } from 'node:fs';
import { isAbsolute, join, sep } from 'node:path';
import { APP_DESKTOP_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { localData } from '@/data/localData';
import { FILE_DIR } from '@/enum/file';
import { host } from '@/shell';
import { givenPath } from '../file/guard';

/** Callers append file names to it. */
const notesFolderIn = (folder: string): string => join(folder, '笔记截屏') + sep;

/** Where the pupil's screenshots go; only tells it. */
export const notesFolder = (): string => localData.get<string>(FILE_DIR.screenShot) || notesFolderIn(APP_DESKTOP_PATH);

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

/** Remembers a folder under its kind; the empty path brings the default back. */
export function chooseFolder(kind: string, path: string, create: boolean): void {
  // The kind is a key of the store.
  if (!Object.values<string>(FILE_DIR).includes(kind)) throw new Error(`"${kind}" is no kind of folder`);
  // A later start may work in another folder, where a relative path leads elsewhere.
  if (path !== '' && !isAbsolute(givenPath(path))) throw new Error(`"${path}" is no whole path`);
  const isOpen = kind === FILE_DIR.screenShot && path !== '' && !path.endsWith('/');
  localData.set(kind, isOpen ? `${path}/` : path);
  if (create && !existsSync(path)) mkdirSync(path);
}
