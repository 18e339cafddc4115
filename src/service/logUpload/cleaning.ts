import type { Stats } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { remove } from '@/common/system/file/entries';

/** Other processes and the media players may delete files in these folders at any time. */
async function unlessGone<Value>(pending: Promise<Value>, instead: Value): Promise<Value> {
  return pending.catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return instead;
    throw error;
  });
}

/** Returns the names of the entries, or none if the folder does not exist. */
export const namesIn = (folder: string): Promise<string[]> => unlessGone(readdir(folder), []);

export const statOf = (path: string): Promise<Stats | null> => unlessGone<Stats | null>(lstat(path), null);

/** Lists the file at this path, or all files below it. All paths are relative to the folder. */
export async function filesAt(folder: string, path = ''): Promise<string[]> {
  const stats = await statOf(join(folder, path));
  if (stats?.isFile()) return [path];
  if (!stats?.isDirectory()) return [];
  const inside = await namesIn(join(folder, path));
  return (await Promise.all(inside.map((name) => filesAt(folder, join(path, name))))).flat();
}

/** Returns when the entry, or anything inside it, was last changed. */
async function lastChange(path: string): Promise<number> {
  const stats = await statOf(path);
  if (!stats) return 0;
  const inside = stats.isDirectory() ? await namesIn(path) : [];
  return Math.max(stats.mtimeMs, ...(await Promise.all(inside.map((name) => lastChange(join(path, name))))));
}

/** Removes the entries of a folder in which nothing has changed since the given time. */
export async function removeUnchanged(folder: string, since: number): Promise<void> {
  for (const name of await namesIn(folder)) {
    const path = join(folder, name);
    if ((await lastChange(path)) <= since) await remove(path);
  }
}

/** Removes the entries of a folder that were changed first, until no more than `most` are left. */
export async function removeOldest(folder: string, most: number): Promise<void> {
  const names = await namesIn(folder);
  if (names.length <= most) return;
  const changes = await Promise.all(names.map(async (name) => ({ name, at: await lastChange(join(folder, name)) })));
  const oldest = changes.toSorted((one, other) => one.at - other.at).slice(0, -most);
  for (const { name } of oldest) await remove(join(folder, name));
}
