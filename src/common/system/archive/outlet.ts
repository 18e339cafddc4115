import { closeSync, mkdirSync, openSync, statSync, writeSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { diskName } from '@/shell/system/disk';
import type { Limits } from './jobs';

/** Below this size no ratio is suspicious. */
const harmlessSize = 100 * 1024 ** 2;

/** The names of an entry's path, the outermost first. Throws for a path that could lead out of the folder. */
export function namesOf(path: string): string[] {
  // On Windows a backslash separates as well, whatever system made the archive.
  const names = path.replaceAll('\\', '/').split('/');
  if (path === '' || names[0] === '' || /^[a-z]:/i.test(path) || names.includes('..')) {
    throw new Error(`The archive holds a path that leads out of its folder: ${path}`);
  }
  return names.filter((name) => name !== '' && name !== '.').map(diskName);
}

/**
 * The only way by which anything comes out of an archive: into one new folder, by checked names, within the limits.
 * There are no links in that folder, since none are ever made.
 */
export class Outlet {
  private entries = 0;
  private bytes = 0;
  private readonly folders: Set<string>;

  /** The folder is there and empty. */
  constructor(
    private readonly folder: string,
    private readonly archiveSize: number,
    private readonly limits: Limits,
  ) {
    this.folders = new Set([folder]);
  }

  /** Counts an entry before anything of it is written. */
  admit(size: number): void {
    if (++this.entries > this.limits.entries) throw new Error('The archive holds too many files');
    this.grow(size);
  }

  grow(size: number): void {
    this.bytes += size;
    const { bytes, ratio } = this.limits;
    if (this.bytes > bytes || (this.bytes > harmlessSize && this.bytes > ratio * this.archiveSize)) {
      throw new Error('The archive would become too large');
    }
  }

  addFolder(path: string): void {
    this.makeFolder(join(this.folder, ...namesOf(path)));
  }

  /** Opens a file for `write`; a later entry of the same name takes the place of an earlier one. */
  open(path: string): number {
    const file = join(this.folder, ...namesOf(path));
    this.makeFolder(dirname(file));
    return openSync(file, 'w');
  }

  addFile(path: string, content: Buffer): void {
    const file = this.open(path);
    try {
      writeAll(file, content);
    } finally {
      closeSync(file);
    }
  }

  /** Never the outermost: were that made anew after a clearing of the cache, the rest would pass for the whole. */
  private makeFolder(path: string): void {
    if (this.folders.has(path)) return;
    this.makeFolder(dirname(path));
    try {
      mkdirSync(path);
    } catch (error) {
      // Another thread may be unpacking another part.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST' || !statSync(path).isDirectory()) throw error;
    }
    this.folders.add(path);
  }
}

/** A disk that is nearly full takes a part first and tells the error only when asked again. */
export function writeAll(file: number, content: Buffer): void {
  for (let done = 0; done < content.length;) done += writeSync(file, content, done);
}
