// The one way by which a folder is emptied, deleted or moved away, unless its remover has just made it.
import { readdirSync, rmSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { removal, removalSync } from '@/shell/system/disk';
import { APP_EXE_ROOT_PATH, APP_HOME_PATH, APP_USER_DATA_PATH, CODE_SRC_PATH, STATIC_PATH } from '@/config/paths';
import { type KeptFolders, unlessKept } from './guard';

/** An account need not have a home. */
function accountHome(): string {
  try {
    return homedir();
  } catch {
    return APP_HOME_PATH;
  }
}

/** The home (a client with a data folder of its own has two), the client with its store, and the runtime. */
export const keptFolders: KeptFolders = {
  places: [APP_HOME_PATH, accountHome(), APP_EXE_ROOT_PATH, STATIC_PATH, APP_USER_DATA_PATH, dirname(process.execPath)],
  code: CODE_SRC_PATH,
};

/** The path to work on; throws for an empty one and for a folder that has to stay. */
export const removable = (path: string): string => unlessKept(path, keptFolders);

/** Removes a file, or a folder with its content. An absent one is no error. */
export const remove = async (path: string): Promise<void> => rm(removable(path), removal);

export const removeSync = (path: string): void => rmSync(removable(path), removalSync);

export function emptyFolder(path: string): void {
  const folder = removable(path);
  for (const name of readdirSync(folder)) rmSync(join(folder, name), removalSync);
}
