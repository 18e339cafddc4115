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

export { archiveKinds, archiveLimits, type ArchiveExtension, type ArchiveKind, type Limits } from './jobs';

export interface UnpackOptions {
  kind: ArchiveKind;
  /** Leaves out the top folder when everything lies in that one. */
  lift?: boolean;
  /** The folder loses its other files, in the moment in which the new ones are all there. */
  replace?: boolean;
  limits?: Partial<Limits>;
}

export interface PackOptions {
  kind: ArchiveKind;
  /** Packs what lies in the folder, not the folder itself. */
  contentOnly?: boolean;
}

/** Smaller archives are not worth a second thread. */
const worthSharing = 1024 ** 2;

let lastNumber = 0;
/** "temp" in the name keeps it out of the way of those who look for finished folders. */
const freshName = (path: string): string => `${path}.temp-${process.pid}-${++lastNumber}`;

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** Removes what a client left beside the path that was ended in the middle of its work. */
async function removeLeftovers(path: string): Promise<void> {
  const folder = dirname(path);
  const start = `${basename(path)}.temp-`;
  for (const name of await readdir(folder).catch(() => [])) {
    const pid = name.startsWith(start) && /^(\d+)-\d+(?:-old)?$/.exec(name.slice(start.length))?.[1];
    if (pid && !isRunning(Number(pid))) await workers.run({ do: 'remove', path: join(folder, name) });
  }
}

/** Makes something under a new name beside its place; nothing is left of it when that fails. */
async function beside(path: string, make: (fresh: string) => Promise<void>): Promise<void> {
  await removeLeftovers(path);
  const fresh = freshName(path);
  try {
    await make(fresh);
  } catch (error) {
    // The error that counts is the first one; what could not be removed goes with the next archive.
    await workers.run({ do: 'remove', path: fresh }).catch(() => {});
    throw error;
  }
}

/**
 * Unpacks an archive into a folder, which keeps its other files. Paths that lead out of it, links, and archives beyond
 * the limits are errors. After an error the folder is as it was.
 */
export async function unpack(archive: string, target: string, options: UnpackOptions): Promise<void> {
  const { kind, lift = false, replace = false } = options;
  const limits = { ...archiveLimits, ...options.limits };
  const place = await realpath(givenPath(target)).catch(() => resolve(target));
  const of = kind === 'zip' && (await stat(archive)).size > worthSharing ? mostWorkers : 1;
  await inTurn(place, () =>
    beside(place, async (folder) => {
      await mkdir(dirname(place), { recursive: true });
      await mkdir(folder);
      const parts = Array.from({ length: of }, (_, index) =>
        workers.run({ do: 'unpack', archive, kind, folder, limits, part: { index, of } }),
      );
      // All have to end before the folder can be removed.
      const failed = (await Promise.allSettled(parts)).find((part) => part.status === 'rejected');
      if (failed) throw failed.reason;
      await workers.run({ do: 'place', folder, target: place, lift, replace, kept: keptFolders });
    }),
  );
}

/** Packs a file or a folder. An archive that is there already is replaced when the new one is whole. */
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

/** Removes a folder so that nobody ever finds a part of it under its name. An absent one is no error. */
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

/** The MD5 digest of an archive, in small hexadecimal digits. */
export const md5Of = async (archive: string): Promise<string> =>
  String(await workers.run({ do: 'md5', path: givenPath(archive) }));
