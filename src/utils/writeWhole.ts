// The one way in which the client writes files that must outlast a killed client and a power cut: whole and flushed to the
// disk under another name first. (The packages for this take a file that a full disk has cut short for written.)
import { closeSync, fsyncSync, openSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { open, rename, rm, stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { inTurn } from './inTurn';

export interface WriteOptions {
  /** Without it the file keeps its own. */
  mode?: number;
  /** False leaves it to the system when the file reaches the disk: much faster, and enough against a killed client. */
  isFlushed?: boolean;
}

let lastNumber = 0;
const freshName = (path: string): string => `${path}.${process.pid}-${++lastNumber}.new`;

/** Under Windows, a scanner that looks at a file keeps it from being replaced for a moment. */
const mayPass = ({ code }: NodeJS.ErrnoException): boolean =>
  process.platform === 'win32' && ['EPERM', 'EACCES', 'EBUSY'].includes(code ?? '');
const PAUSE_MS = 20;
/** The main thread stands still meanwhile. */
const LONGEST_SYNC_MS = 200;
const LONGEST_MS = 5000;

/** Gives a whole file its name, also when another one has it. */
export async function takeName(fresh: string, path: string): Promise<void> {
  for (let waited = 0; ; waited += PAUSE_MS) {
    try {
      return await rename(fresh, path);
    } catch (error) {
      if (waited >= LONGEST_MS || !mayPass(error as Error)) throw error;
      await pause(PAUSE_MS);
    }
  }
}

function takeNameSync(fresh: string, path: string): void {
  for (let waited = 0; ; waited += PAUSE_MS) {
    try {
      return renameSync(fresh, path);
    } catch (error) {
      if (waited >= LONGEST_SYNC_MS || !mayPass(error as Error)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}

/** Flushes the names in a folder. Windows has no such call and writes them down by itself; some network drives refuse. */
export async function flushFolder(folder: string): Promise<void> {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** Others read the file at any time: they find the old content or the new one. The last write asked for stays. */
export function writeWhole(path: string, content: string | Uint8Array, { mode }: WriteOptions = {}): Promise<void> {
  return inTurn(resolve(path), async () => {
    const fresh = freshName(path);
    try {
      const file = await open(fresh, 'w', mode ?? (await stat(path).catch(() => undefined))?.mode);
      try {
        await file.writeFile(content);
        await file.sync();
      } finally {
        await file.close();
      }
      await takeName(fresh, path);
    } catch (error) {
      await rm(fresh, { force: true });
      throw error;
    }
    await flushFolder(dirname(path));
  });
}

export function writeWholeSync(
  path: string,
  content: string | Uint8Array,
  { mode, isFlushed = true }: WriteOptions = {},
): void {
  const fresh = freshName(path);
  try {
    const file = openSync(fresh, 'w', mode ?? statSync(path, { throwIfNoEntry: false })?.mode);
    try {
      writeFileSync(file, content);
      if (isFlushed) fsyncSync(file);
    } finally {
      closeSync(file);
    }
    takeNameSync(fresh, path);
  } catch (error) {
    rmSync(fresh, { force: true });
    throw error;
  }
}
