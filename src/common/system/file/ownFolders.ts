import { isAbsolute, resolve } from 'node:path';
import { APP_LOCAL_TEMP_PATH, APP_USER_LOCAL_DATA_PATH, STATIC_PATH } from '@/config/paths';
import { isInside } from '@/utils/isInside';
import { offlineRoot } from '../file-manager/lessonFolders';
import { pagePath } from './pagePath';

/** The path to work on, for one that a page names; throws unless it lies among the client's data and downloads. */
export function inOwnFolders(path: unknown, { toRead = false } = {}): string {
  const given = pagePath(path);
  const folders = [APP_USER_LOCAL_DATA_PATH, APP_LOCAL_TEMP_PATH, offlineRoot(), ...(toRead ? [STATIC_PATH] : [])];
  if (isAbsolute(given) && folders.some((folder) => isInside(folder, given))) return resolve(given);
  throw new Error(`not in a folder of the client: ${given}`);
}
