import { copyFile, link, mkdir, rm, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { filesAt, statOf } from './cleaning';

/** On a full disk, which may be what support has to hear of, the copy is another name for the file itself. */
async function copyOrLink(from: string, to: string): Promise<void> {
  try {
    await copyFile(from, to);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') throw error;
    await rm(to, { force: true });
    await link(from, to);
  }
}

async function copyWithTime(from: string, to: string): Promise<void> {
  const stats = await statOf(from);
  if (!stats) return;
  try {
    await mkdir(dirname(to), { recursive: true });
    await copyOrLink(from, to);
    await utimes(to, stats.atime, stats.mtime);
  } catch (error) {
    // A copy that was cut short is none.
    await rm(to, { force: true });
    throw error;
  }
}

/** Copies files, given by their paths in the folder, and goes on when one of them fails. Returns the errors. */
export async function copyFiles(paths: readonly string[], from: string, to: string): Promise<unknown[]> {
  const results = await Promise.allSettled(paths.map((path) => copyWithTime(join(from, path), join(to, path))));
  return results.filter((result) => result.status === 'rejected').map(({ reason }) => reason as unknown);
}

/** Whether the second folder has the file as it is in the first one. The system may keep times less exactly. */
async function isCopied(path: string, from: string, to: string): Promise<boolean> {
  const [original, copy] = await Promise.all([statOf(join(from, path)), statOf(join(to, path))]);
  return original?.size === copy?.size && Math.abs((original?.mtimeMs ?? 0) - (copy?.mtimeMs ?? 0)) < 2;
}

/** The paths of those files that are in the first folder just as they have been copied to the second one. */
export async function copiedFiles(from: string, to: string): Promise<string[]> {
  const paths = await filesAt(to);
  const areCopied = await Promise.all(paths.map((path) => isCopied(path, from, to)));
  return paths.filter((_path, index) => areCopied[index]);
}
