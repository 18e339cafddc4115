// Copies, moves, renames and removes files and folders. Some folders have to stay: whatever empties, deletes or moves a
// folder goes through `removable`, unless it has just made the folder itself.
import {
  type CopySyncOptions,
  cpSync,
  existsSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  rmdirSync,
  rmSync,
} from 'node:fs';
import { cp, mkdir, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { APP_EXE_ROOT_PATH, APP_HOME_PATH, APP_USER_DATA_PATH, CODE_SRC_PATH, STATIC_PATH } from '@/config/paths';
import { removal, removalSync, takeName, takeNameSync } from '@/shell/system/disk';
import { type KeptFolders, unlessKept } from './guard';

/** An account need not have a home. */
function accountHome(): string {
  try {
    return homedir();
  } catch {
    return APP_HOME_PATH;
  }
}

/** The pupil's home (a client with a data folder of its own has two), the client with its store, and the runtime. */
export const keptFolders: KeptFolders = {
  places: [APP_HOME_PATH, accountHome(), APP_EXE_ROOT_PATH, STATIC_PATH, APP_USER_DATA_PATH, dirname(process.execPath)],
  code: CODE_SRC_PATH,
};

/** Returns the path to work on. Throws for an empty path and for a folder that has to stay. */
export const removable = (path: string): string => unlessKept(path, keptFolders);

/** Removes a file, or a folder with its content. An absent path is no error. */
export const remove = async (path: string): Promise<void> => rm(removable(path), removal);

export function emptyFolder(path: string): void {
  const folder = removable(path);
  for (const name of readdirSync(folder)) rmSync(join(folder, name), removalSync);
}

export interface CopyChoice {
  /**
   * Replaces what is at the target already; without it that is an error. A folder at the target keeps its other files.
   */
  overwrite?: boolean;
}

const copying: CopySyncOptions = { recursive: true, force: true, verbatimSymlinks: true };

function checkTarget(to: string, { overwrite }: CopyChoice): void {
  if (!overwrite && existsSync(to)) {
    throw Object.assign(new Error(`EEXIST: file already exists, copy '${to}'`), { code: 'EEXIST' });
  }
}

/** Copies a file, or a folder with its content. */
export async function copyEntry(from: string, to: string, choice: CopyChoice = {}): Promise<void> {
  checkTarget(to, choice);
  await cp(from, to, copying);
}

// @offered: all that follows. It serves only operations that have this mark.

export const removeSync = (path: string): void => rmSync(removable(path), removalSync);

export function copyEntrySync(from: string, to: string, choice: CopyChoice = {}): void {
  checkTarget(to, choice);
  cpSync(from, to, copying);
}

/** Moves a file or folder, also to another disk. It replaces what is at the target, which goes only after the move. */
export async function moveEntry(source: string, target: string): Promise<void> {
  const [from, to] = [removable(source), removable(target)];
  await mkdir(dirname(to), { recursive: true });
  const aside = `${to}.${process.pid}.old`;
  const isTaken = existsSync(to);
  if (isTaken) await takeName(to, aside);
  try {
    await takeName(from, to).catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EXDEV') throw error;
      // The target is on another disk.
      await cp(from, to, { recursive: true, verbatimSymlinks: true });
      // Everything has been copied, so old files that other programs hold open may stay behind.
      await rm(from, removal).catch(() => undefined);
    });
  } catch (error) {
    await rm(to, removal);
    if (isTaken) await takeName(aside, to);
    throw error;
  }
  await rm(aside, removal);
}

/** The errors of systems that do not replace what is there: a folder with content, or an entry of another kind. */
const inTheWay = ['ENOTEMPTY', 'EEXIST', 'EISDIR', 'ENOTDIR', 'EPERM'];

/** Gives a file or folder another bare name. It replaces whatever has that name. */
export function renameInFolder(path: string, name: string): void {
  if (name !== basename(name) || ['', '.', '..'].includes(name)) throw new Error(`Not a bare file name: ${name}`);
  const from = removable(path);
  const to = removable(join(dirname(from), name));
  try {
    takeNameSync(from, to);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    if (!inTheWay.includes(code) || !lstatSync(to, { throwIfNoEntry: false })) throw error;
    replace(from, to);
  }
}

/** Removes what was at the target only after the new entry has taken its place. */
function replace(from: string, to: string): void {
  const aside = mkdtempSync(`${to}.temp-`);
  const old = join(aside, 'old');
  try {
    takeNameSync(to, old);
    takeNameSync(from, to);
  } catch (error) {
    if (lstatSync(old, { throwIfNoEntry: false })) takeNameSync(old, to);
    rmdirSync(aside);
    throw error;
  }
  removeSync(aside);
}
