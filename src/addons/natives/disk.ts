import { statfsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';

const MB = 1024 ** 2;

/** Free megabytes where a path lies or would lie. The only look-up of free space. */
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
 * The disks by their roots: "C:\" and so on, "mac", or "/". One without a medium is not in the list. Name those of Windows
 * that matter: a network drive that is out of reach holds the client up.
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
