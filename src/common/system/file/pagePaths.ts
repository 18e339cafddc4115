// The paths that pages name. Whatever takes a path from a page turns it into one of this system here.
import { existsSync } from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { APP_LOCAL_TEMP_PATH, APP_USER_LOCAL_DATA_PATH, STATIC_PATH } from '@/config/paths';
import { isInside } from '@/shell/system/isInside';
import { isWindows } from '@/utils/platform';
import { offlineRoot } from '../file-manager/folders';
import { givenPath } from './guard';

/** Turns a path or a file's address into a path of this system. Returns the text itself when that is impossible. */
export function pathStrFormat(pathStr: string, windows = process.platform === 'win32'): string {
  try {
    if (!pathStr.startsWith('file:')) return (windows ? path.win32 : path.posix).normalize(pathStr);
    // Pages write any number of slashes, and backslashes too.
    return fileURLToPath(pathStr.replace(/^file:[\\/]*/, 'file:///'), { windows });
  } catch {
    return pathStr;
  }
}

/**
 * Returns the path that a page means by a path or a file's address. On every system, pages join folders and names with
 * backslashes. Throws for an empty path and for what is no text.
 */
export function pagePath(given: unknown): string {
  const found = pathStrFormat(givenPath(given));
  return isWindows || existsSync(found) ? found : path.normalize(found.replaceAll('\\', '/'));
}

/** Like `pagePath`, but throws for a path outside the client's data and downloads. */
export function inOwnFolders(given: unknown, { toRead = false } = {}): string {
  const found = pagePath(given);
  const folders = [APP_USER_LOCAL_DATA_PATH, APP_LOCAL_TEMP_PATH, offlineRoot(), ...(toRead ? [STATIC_PATH] : [])];
  if (path.isAbsolute(found) && folders.some((folder) => isInside(folder, found))) return path.resolve(found);
  throw new Error(`not in a folder of the client: ${found}`);
}

/**
 * Returns the folder of a file that a page wants to write, with "/" on every system. Folders that exist keep their
 * names; new ones lose the given signs.
 */
export function folderFor(file: string, signs: RegExp): string {
  const [first = '', ...names] = file.replaceAll('\\', '/').split('/').slice(0, -1);
  return names.reduce((above, name) => {
    const folder = `${above}/${name}`;
    return existsSync(folder) ? folder : `${above}/${name.replace(signs, '')}`;
  }, first);
}
