// Looks at files and folders, and changes none of them.
import { lstatSync, mkdirSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs';
import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setImmediate as giveWay } from 'node:timers/promises';

export { removeSync } from './entries';

export type EntryKind = 'file' | 'dir' | 'symlink' | 'other';

export function kindOf(stats: Stats): EntryKind {
  if (stats.isFile()) return 'file';
  if (stats.isDirectory()) return 'dir';
  return stats.isSymbolicLink() ? 'symlink' : 'other';
}

const isAbsence = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Returns the kind of what stands at a path, and false when nothing does. Follows links. */
export function exists(path: string): EntryKind | false {
  try {
    return kindOf(statSync(path));
  } catch (error) {
    if (isAbsence(error)) return false;
    throw error;
  }
}

export const isFile = (path: string): boolean => exists(path) === 'file';

/** The entries of a folder as full paths. */
export const listPaths = (folder: string): string[] => readdirSync(folder).map((name) => join(folder, name));

/** After this many entries others get their turn: a folder of course-ware holds tens of thousands. */
const AT_ONCE = 500;

/**
 * The size of a file, or of everything below a folder. A link counts with its own size, a vanished entry not at all.
 */
export async function sizeOf(path: string): Promise<number> {
  let size = 0;
  const left = [path];
  for (let count = 1; left.length > 0; count++) {
    const next = left.pop() ?? path;
    const stats = lstatSync(next, { throwIfNoEntry: false });
    if (stats?.isDirectory()) for (const inside of listPaths(next)) left.push(inside);
    else size += stats?.size ?? 0;
    if (count % AT_ONCE === 0) await giveWay();
  }
  return size;
}

/** A file or folder with its times, and everything below it. */
export interface TreeRecord {
  name: string;
  type: 'file' | 'dir';
  /** A folder's size is the total of its content. */
  size: number;
  modifyTime: Date;
  accessTime: Date;
  changeTime: Date;
  birthTime: Date;
  children?: TreeRecord[];
}

const timesOf = ({ mtime, atime, ctime, birthtime }: Stats) => ({
  modifyTime: mtime,
  accessTime: atime,
  changeTime: ctime,
  birthTime: birthtime,
});

async function childrenOf(folder: string): Promise<TreeRecord[]> {
  const children: TreeRecord[] = [];
  for (const name of await readdir(folder)) {
    const child = await inspectTree(join(folder, name));
    if (child) children.push(child);
  }
  return children;
}

/** Returns nothing for an absent path, and for what is neither a file nor a folder. */
export async function inspectTree(path: string): Promise<TreeRecord | undefined> {
  const stats = await lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (!stats?.isFile() && !stats?.isDirectory()) return undefined;
  const record = { name: basename(path), ...timesOf(stats) };
  if (stats.isFile()) return { ...record, type: 'file', size: stats.size };
  const children = await childrenOf(path);
  return { ...record, type: 'dir', size: children.reduce((sum, { size }) => sum + size, 0), children };
}

export interface SubFolder {
  /** Milliseconds since 1970. */
  modifyTime: number;
  path: string;
}

/**
 * Lists the folders in a folder by the time of their last change. Returns nothing for a file; fails for an absent path.
 */
export async function subFolders(parent: string, desc?: boolean): Promise<SubFolder[] | undefined> {
  if (!(await stat(parent)).isDirectory()) return undefined;
  const folders = (await readdir(parent, { withFileTypes: true })).filter((entry) => entry.isDirectory());
  const list = await Promise.all(
    folders.map(async ({ name }) => {
      const path = join(parent, name);
      return { modifyTime: (await stat(path)).mtimeMs, path };
    }),
  );
  return list.sort((a, b) => (desc ? b.modifyTime - a.modifyTime : a.modifyTime - b.modifyTime));
}

// @offered: the next two.

/** Returns a whole file, or nothing when it is absent. */
export function read(path: string, as: 'buffer'): Buffer | undefined;
export function read(path: string, as?: 'utf8'): string | undefined;
export function read(path: string, as: 'buffer' | 'utf8' = 'utf8'): Buffer | string | undefined {
  try {
    return as === 'buffer' ? readFileSync(path) : readFileSync(path, as);
  } catch (error) {
    if (isAbsence(error)) return undefined;
    throw error;
  }
}

/** Creates a folder with its missing parents. */
export const dir = (path: string): void => void mkdirSync(path, { recursive: true });
