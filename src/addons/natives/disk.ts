// Free disk space. Every figure that the client shows or checks comes from here.
import { statfsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';

const MB = 1024 ** 2;

/** Returns the free megabytes of the disk on which a path lies, or would lie. */
export function freeMegabytes(path: string): number {
  for (let place = resolve(path); ; place = dirname(place)) {
    try {
      const { bavail, bsize } = statfsSync(place);
      return Math.floor((bavail * bsize) / MB);
    } catch (error) {
      const isAbsent = ['ENOENT', 'ENOTDIR'].includes((error as NodeJS.ErrnoException).code ?? '');
      if (!isAbsent || place === dirname(place)) throw error;
    }
  }
}

export type DiskList = Record<string, { available: number }>;

const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((letter) => `${letter}:\\`);

/**
 * Lists the disks by their roots: "C:\" and so on, "mac", or "/". Drives without a medium are left out. On Windows,
 * name the drives that you need: a network drive that cannot be reached makes the client wait.
 */
export function getDiskList(wanted: readonly string[] = letters): DiskList {
  if (process.platform !== 'win32') {
    return { [process.platform === 'darwin' ? 'mac' : '/']: { available: freeMegabytes('/') } };
  }
  return Object.fromEntries(
    letters.flatMap((root) => {
      if (!wanted.includes(root)) return [];
      try {
        return [[root, { available: freeMegabytes(root) }]];
      } catch {
        return [];
      }
    }),
  );
}

/**
 * Returns the free megabytes at a path that a page names. On Windows, the path must begin like "C:\\". Others get 0.
 */
export function freeSpaceAt(path: string, system = process.platform, disks = getDiskList): number {
  if (system === 'darwin') return disks().mac?.available ?? 0;
  if (system !== 'win32') return freeMegabytes(path);
  const drive = `${path.split(':\\', 1)[0].toUpperCase()}:\\`;
  return disks([drive])[drive]?.available ?? 0;
}
