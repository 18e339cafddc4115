// What Windows asks of everybody who names, replaces and removes files.
import { closeSync, fsyncSync, openSync, renameSync, type RmOptions, rmSync, statSync, writeFileSync } from 'node:fs';
import { rename, unlink } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { isMainThread } from 'node:worker_threads';

const PAUSE_MS = 20;
/** The main thread stands still meanwhile. */
const LONGEST_SYNC_MS = isMainThread ? 200 : 5000;
const LONGEST_MS = 5000;

/** A scanner that looks at a new file keeps it, and every folder around it, as they are for a moment. */
const mayPass = ({ code }: NodeJS.ErrnoException, target: string): boolean =>
  process.platform === 'win32' &&
  ['EPERM', 'EACCES', 'EBUSY'].includes(code ?? '') &&
  // The same is said of a folder in the way, which stays.
  !statSync(target, { throwIfNoEntry: false })?.isDirectory();

async function patiently(change: () => Promise<void>, target: string): Promise<void> {
  for (let waited = 0; ; waited += PAUSE_MS) {
    try {
      return await change();
    } catch (error) {
      if (waited >= LONGEST_MS || !mayPass(error as Error, target)) throw error;
      await pause(PAUSE_MS);
    }
  }
}

/** Gives a file or folder its name, also when another file has it. */
export const takeName = (from: string, to: string): Promise<void> => patiently(() => rename(from, to), to);

/** Fails for a folder, and where there is no file. */
export const removeFile = (path: string): Promise<void> => patiently(() => unlink(path), path);

export function takeNameSync(from: string, to: string): void {
  for (let waited = 0; ; waited += PAUSE_MS) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (waited >= LONGEST_SYNC_MS || !mayPass(error as Error, to)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS);
    }
  }
}

export interface WriteOptions {
  /** Without it the file keeps its own. */
  mode?: number;
  /** False leaves it to the system when the file reaches the disk: much faster, and enough against a killed client. */
  isFlushed?: boolean;
}

let lastNumber = 0;
export const freshName = (path: string): string => `${path}.${process.pid}-${++lastNumber}.new`;

/** Writes a file whole under another name first: whoever reads it at any time finds the old content or the new one. */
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

/** Each pause is longer than the one before it by this. */
const retryDelay = PAUSE_MS;
const wholly = (maxRetries: number): RmOptions => ({
  recursive: true,
  force: true,
  ...(process.platform === 'win32' && { maxRetries, retryDelay }),
});

/** For `rm`: a file, or a folder with all that it holds, if it is there. A scanner may keep a part of it for a moment. */
export const removal = wholly(20);
export const removalSync = isMainThread ? wholly(4) : removal;

const FULL_WIDTH = 0xfee0;
const look = (sign: string): string => (sign > ' ' ? String.fromCharCode(sign.charCodeAt(0) + FULL_WIDTH) : '_');

/** Names of devices, whatever extension follows. */
const device = /^(con|prn|aux|nul|(?:com|lpt)[1-9¹²³])(?= *(?:\.|$))/i;

/** A name like the given one that Windows takes too: wide signs stand for those that it forbids. */
export const windowsName = (name: string): string =>
  // eslint-disable-next-line no-control-regex -- they are forbidden as well
  name.replace(/[\0-\x1f<>:"/\\|?*]|[. ]$/g, look).replace(device, '$1_');

/** Drives and steps such as ".." are no names. */
const windowsPath = (path: string): string =>
  path.replace(/[^\\/]+/g, (name, at) =>
    (at === 0 && /^[a-z]:$/i.test(name)) || /^\.+$/.test(name) ? name : windowsName(name),
  );

const same = (name: string): string => name;
const isWindows = process.platform === 'win32';

/** The name that a file gets on this system's disks, for the one that an archive or a server gives it. */
export const diskName: (name: string) => string = isWindows ? windowsName : same;

/** Where such a file lies that a page names by its path. */
export const diskPath: (path: string) => string = isWindows ? windowsPath : same;
