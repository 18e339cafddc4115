import { closeSync, fsyncSync, mkdirSync, openSync, statSync, writeSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { diskName } from '@/shell/system/disk';
import type { Limits } from './jobs';

/** Below this size, no ratio between archive and content is suspicious. */
const harmlessSize = 100 * 1024 ** 2;

/** Returns the names in an entry's path, the outermost first. Throws for a path that could lead out of the folder. */
export function namesOf(path: string): string[] {
  // On Windows, a backslash also separates names, whichever system made the archive.
  const names = path.replaceAll('\\', '/').split('/');
  if (path === '' || names[0] === '' || /^[a-z]:/i.test(path) || names.includes('..')) {
    throw new Error(`The archive holds a path that leads out of its folder: ${path}`);
  }
  return names.filter((name) => name !== '' && name !== '.').map(diskName);
}

/**
 * Everything that is unpacked is written through this class: into one new folder, under checked names, within the
 * limits. The folder never contains links, since none are ever made.
 */
export class Outlet {
  private entries = 0;
  private bytes = 0;
  private readonly folders: Set<string>;

  /** The folder must exist and be empty. */
  constructor(
    private readonly folder: string,
    private readonly archiveSize: number,
    private readonly limits: Limits,
    private readonly isFlushed = false,
  ) {
    this.folders = new Set([folder]);
  }

  /** Call this for each entry before any of it is written. */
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

  /**
   * Opens a file for writing; `close` ends it. If two entries have the same name, the later one replaces the earlier.
   */
  open(path: string): number {
    const file = join(this.folder, ...namesOf(path));
    this.makeFolder(dirname(file));
    return openSync(file, 'w');
  }

  /** A power cut leaves files empty that were not flushed, although their folder has its final name by then. */
  close(file: number): void {
    try {
      if (this.isFlushed) fsyncSync(file);
    } finally {
      closeSync(file);
    }
  }

  addFile(path: string, content: Buffer): void {
    const file = this.open(path);
    try {
      writeAll(file, content);
    } finally {
      this.close(file);
    }
  }

  /** Call this when the last file is closed. Also flushes the names in the folders, where the system has a call for it. */
  finish(): void {
    if (!this.isFlushed || process.platform === 'win32') return;
    for (const folder of this.folders) {
      try {
        this.close(openSync(folder, 'r'));
      } catch {
        // Some network drives refuse it.
      }
    }
  }

  /**
   * Never makes the outermost folder. If somebody clears the cache meanwhile, a new one would contain only the rest of
   * the files, and would be taken for complete.
   */
  private makeFolder(path: string): void {
    if (this.folders.has(path)) return;
    this.makeFolder(dirname(path));
    try {
      mkdirSync(path);
    } catch (error) {
      // Another thread may have made it for another part of the archive.
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST' || !statSync(path).isDirectory()) throw error;
    }
    this.folders.add(path);
  }
}

/**
 * When a disk is nearly full, it first accepts a part of the content, and reports the error only at the next attempt.
 */
export function writeAll(file: number, content: Buffer): void {
  for (let done = 0; done < content.length;) done += writeSync(file, content, done);
}
