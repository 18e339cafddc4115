import { copyFile, link, mkdir, rm, utimes } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isFull, removal } from '@/shell/system/disk';
import { filesAt, statOf } from './cleaning';

/** On a full disk, makes a hard link instead of a copy: the full disk may be just what support must hear of. */
async function copyOrLink(from: string, to: string): Promise<void> {
  try {
    await copyFile(from, to);
  } catch (error) {
    if (!isFull(error)) throw error;
    await rm(to, removal);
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
    // An incomplete copy must not stay.
    await rm(to, removal);
    throw error;
  }
}

/** Copies files, whose paths are relative to the folders. Goes on if one of them fails, and returns the errors. */
export async function copyFiles(paths: readonly string[], from: string, to: string): Promise<unknown[]> {
  const results = await Promise.allSettled(paths.map((path) => copyWithTime(join(from, path), join(to, path))));
  return results.filter((result) => result.status === 'rejected').map(({ reason }) => reason as unknown);
}

/** Returns whether both folders have the same file. The times of a copy may be slightly less exact. */
async function isCopied(path: string, from: string, to: string): Promise<boolean> {
  const [original, copy] = await Promise.all([statOf(join(from, path)), statOf(join(to, path))]);
  return original?.size === copy?.size && Math.abs((original?.mtimeMs ?? 0) - (copy?.mtimeMs ?? 0)) < 2;
}

/** Returns the paths of the files in `to` that have not changed in `from` since they were copied. */
export async function copiedFiles(from: string, to: string): Promise<string[]> {
  const paths = await filesAt(to);
  const areCopied = await Promise.all(paths.map((path) => isCopied(path, from, to)));
  return paths.filter((_path, index) => areCopied[index]);
}
