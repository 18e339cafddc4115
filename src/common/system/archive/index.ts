// All archives of the client are packed and unpacked here, in threads of their own.
import { existsSync } from 'node:fs';
import { mkdir, readdir, realpath, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { takeName } from '@/shell/system/disk';
import { givenPath } from '../file/guard';
import { inTurn } from '@/utils/inTurn';
import { keptFolders, removable } from '../file/entries';
import { archiveLimits, type ArchiveKind, type Limits } from './jobs';
import { mostWorkers, workers } from './workers';

export { archiveKinds, type ArchiveExtension, type ArchiveKind, type Limits } from './jobs';

export interface UnpackOptions {
  kind: ArchiveKind;
  /** If the archive contains nothing but one folder, unpacks only the content of that folder. */
  lift?: boolean;
  /** Removes all other files in the target folder. This happens in one step, when all new files are there. */
  replace?: boolean;
  /** Whether the files must survive a power cut, as they do by default. False is much faster for many small files. */
  isFlushed?: boolean;
  limits?: Partial<Limits>;
}

export interface PackOptions {
  kind: ArchiveKind;
  /** Packs the content of the folder without the folder itself. */
  contentOnly?: boolean;
}

/** Smaller archives are not worth a second thread. */
const worthSharing = 1024 ** 2;

let lastNumber = 0;
/** Whoever looks for finished folders leaves out names with "temp". */
const freshName = (path: string): string => `${path}.temp-${process.pid}-${++lastNumber}`;

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Removes what a client that was ended in the middle of its work has left beside the path. */
async function removeLeftovers(path: string): Promise<void> {
  const folder = dirname(path);
  const start = `${basename(path)}.temp-`;
  for (const name of await readdir(folder).catch(() => [])) {
    const pid = name.startsWith(start) && /^(\d+)-\d+(?:-old)?$/.exec(name.slice(start.length))?.[1];
    if (pid && !isRunning(Number(pid))) await workers.run({ do: 'remove', path: join(folder, name) });
  }
}

/** Lets `make` create something under a new name in the same folder. If that fails, nothing of it is left. */
async function beside(path: string, make: (fresh: string) => Promise<void>): Promise<void> {
  await removeLeftovers(path);
  const fresh = freshName(path);
  try {
    await make(fresh);
  } catch (error) {
    // The caller needs the first error. What cannot be removed now is removed with the next archive.
    await workers.run({ do: 'remove', path: fresh }).catch(() => {});
    throw error;
  }
}

/**
 * Unpacks an archive into a folder, which keeps its other files. Paths that lead out of it, links, and archives beyond
 * the limits are errors. After an error the folder is as it was.
 */
export async function unpack(archive: string, target: string, options: UnpackOptions): Promise<void> {
  const { kind, lift = false, replace = false, isFlushed = true } = options;
  const limits = { ...archiveLimits, ...options.limits };
  const place = await realpath(givenPath(target)).catch(() => resolve(target));
  const of = kind === 'zip' && (await stat(archive)).size > worthSharing ? mostWorkers : 1;
  await inTurn(place, () =>
    beside(place, async (folder) => {
      await mkdir(dirname(place), { recursive: true });
      await mkdir(folder);
      const parts = Array.from({ length: of }, (_, index) =>
        workers.run({ do: 'unpack', archive, kind, folder, isFlushed, limits, part: { index, of } }),
      );
      // All parts have to end before the folder can be removed.
      const failed = (await Promise.allSettled(parts)).find((part) => part.status === 'rejected');
      if (failed) throw failed.reason;
      await workers.run({ do: 'place', folder, target: place, lift, replace, kept: keptFolders });
    }),
  );
}

/** Packs a file or a folder. An earlier archive is replaced only when the new one is complete. */
export async function pack(source: string, archive: string, options: PackOptions): Promise<void> {
  const { kind, contentOnly = false } = options;
  const [content, place] = [resolve(givenPath(source)), resolve(givenPath(archive))];
  await inTurn(place, () =>
    beside(place, async (fresh) => {
      await workers.run({ do: 'pack', source: content, archive: fresh, kind, contentOnly });
      await takeName(fresh, place);
    }),
  );
}

/** Removes a folder. Nobody ever finds only a part of it under its name. A missing folder is no error. */
export async function discard(folder: string): Promise<void> {
  const place = removable(folder);
  await inTurn(place, () =>
    beside(place, async (aside) => {
      if (!existsSync(place)) return;
      await takeName(place, aside);
      await workers.run({ do: 'remove', path: aside });
    }),
  );
}

/** Returns the MD5 digest of an archive in lower-case hexadecimal digits. */
export const md5Of = async (archive: string): Promise<string> =>
  String(await workers.run({ do: 'md5', path: givenPath(archive) }));
