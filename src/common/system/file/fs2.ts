import { lstatSync, mkdirSync, readdirSync, readFileSync, type Stats, statSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as giveWay } from 'node:timers/promises';

export { removeSync } from './remove';

export type EntryKind = 'file' | 'dir' | 'symlink' | 'other';

export function kindOf(stats: Stats): EntryKind {
  if (stats.isFile()) return 'file';
  if (stats.isDirectory()) return 'dir';
  return stats.isSymbolicLink() ? 'symlink' : 'other';
}

const isAbsence = (error: unknown): boolean =>
  ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '');

/** What stands at a path, behind links too; false when nothing does. */
export function exists(path: string): EntryKind | false {
  try {
    return kindOf(statSync(path));
  } catch (error) {
    if (isAbsence(error)) return false;
    throw error;
  }
}

/** A whole file; nothing when it is absent. */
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

export const dir = (path: string): void => void mkdirSync(path, { recursive: true });

export const isFile = (path: string): boolean => exists(path) === 'file';

/** The entries of a folder as full paths. */
export const listPaths = (folder: string): string[] => readdirSync(folder).map((name) => join(folder, name));

/** So many entries are looked at before others get their turn: a folder of course-ware holds tens of thousands. */
const AT_ONCE = 500;

/** Size of a file, or of everything below a folder. Links count as themselves, and what goes meanwhile as nothing. */
export async function sizeOf(path: string): Promise<number> {
  let size = 0;
  const left = [path];
  for (let count = 1; left.length > 0; count++) {
    const one = left.pop() ?? path;
    const stats = lstatSync(one, { throwIfNoEntry: false });
    if (stats?.isDirectory()) for (const inside of listPaths(one)) left.push(inside);
    else size += stats?.size ?? 0;
    if (count % AT_ONCE === 0) await giveWay();
  }
  return size;
}
