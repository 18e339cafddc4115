import type { Stats } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { UNSENT } from '@/addons/natives/crashReporter';
import { remove } from '@/common/system/file/remove';

/** Other processes and the media players come and go in these folders. */
async function unlessGone<Value>(pending: Promise<Value>, instead: Value): Promise<Value> {
  return pending.catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return instead;
    throw error;
  });
}

/** Names of the entries; none for a folder that does not exist. */
export const namesIn = (folder: string): Promise<string[]> => unlessGone(readdir(folder), []);

const statOf = (path: string): Promise<Stats | null> => unlessGone<Stats | null>(lstat(path), null);

/** When an entry, or anything inside it, was changed last. */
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

/**
 * Removes a file, or the files of a folder, that are older than the given time. Whoever writes there now goes on, and
 * the record of a crash waits until the school has it.
 */
export async function removeOlder(path: string, time: number): Promise<void> {
  const stats = await statOf(path);
  if (stats?.isDirectory()) {
    await Promise.all((await namesIn(path)).map((name) => removeOlder(join(path, name), time)));
  } else if (stats && stats.mtimeMs < time && !path.endsWith(UNSENT)) {
    await rm(path, { force: true });
  }
}
