// What the system, above all Windows, requires of programs that name, replace and remove files.
import { closeSync, fsyncSync, openSync, renameSync, type RmOptions, rmSync, statSync, writeFileSync } from 'node:fs';
import { rename, unlink } from 'node:fs/promises';
import { constants } from 'node:os';
import { setTimeout as pause } from 'node:timers/promises';
import { isMainThread } from 'node:worker_threads';

/**
 * Returns whether an error says that the disk is full, or the share of it that the account may use. Node.js has no name for
 * the second one, and gives its errors no usable code.
 */
export const isFull = (error: unknown): boolean => {
  const { code, errno } = (error ?? {}) as NodeJS.ErrnoException;
  return code === 'ENOSPC' || errno === -constants.errno.EDQUOT;
};

const PAUSE_MS = 20;
/** The synchronous functions block their thread, so they wait only briefly on the main thread. */
const LONGEST_SYNC_MS = isMainThread ? 200 : 5000;
const LONGEST_MS = 5000;

/** On Windows a scanner that looks at a new file locks it, and every folder around it, for a moment. */
const mayPass = ({ code }: NodeJS.ErrnoException, target: string): boolean =>
  process.platform === 'win32' &&
  ['EPERM', 'EACCES', 'EBUSY'].includes(code ?? '') &&
  // A folder that is in the way causes the same error, but does not go away.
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

/** Renames a file or folder. A file that has the new name already is replaced. */
export const takeName = (from: string, to: string): Promise<void> => patiently(() => rename(from, to), to);

/** Removes a file. Fails for a folder, and if there is no file. */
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
  /** The file's permissions; when absent, an existing file keeps its own. */
  mode?: number;
  /** Whether to wait until the file is on the disk. False is much faster, and enough against a killed client. */
  isFlushed?: boolean;
}

let lastNumber = 0;
export const freshName = (path: string): string => `${path}.${process.pid}-${++lastNumber}.new`;

/** Writes a new file and then renames it: a reader finds either the whole old content or the whole new one. */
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
    rmSync(fresh, removalSync);
    throw error;
  }
}

/** Each pause between two tries is longer than the last one by this time. */
const retryDelay = PAUSE_MS;
const wholly = (maxRetries: number): RmOptions => ({
  recursive: true,
  force: true,
  ...(process.platform === 'win32' && { maxRetries, retryDelay }),
});

/** Options for `rm`: remove a file or a whole folder, if it exists, even if a scanner locks a part for a moment. */
export const removal = wholly(20);
export const removalSync = isMainThread ? wholly(4) : removal;

const FULL_WIDTH = 0xfee0;
const look = (sign: string): string => (sign > ' ' ? String.fromCharCode(sign.charCodeAt(0) + FULL_WIDTH) : '_');

/** Names that Windows reserves for devices, with any extension. */
const device = /^(con|prn|aux|nul|(?:com|lpt)[1-9¹²³])(?= *(?:\.|$))/i;

/** Returns a similar name that Windows accepts. Full-width characters replace those that Windows forbids. */
export const windowsName = (name: string): string =>
  // eslint-disable-next-line no-control-regex -- they are forbidden as well
  name.replace(/[\0-\x1f<>:"/\\|?*]|[. ]$/g, look).replace(device, '$1_');

/** Makes every name in a path one that Windows accepts. Drives, "." and ".." stay as they are. */
const windowsPath = (path: string): string =>
  path.replace(/[^\\/]+/g, (name, at) =>
    (at === 0 && /^[a-z]:$/i.test(name)) || /^\.+$/.test(name) ? name : windowsName(name),
  );

const same = (name: string): string => name;
const isWindows = process.platform === 'win32';

/** Returns the name under which this system can store a file whose name comes from an archive or a server. */
export const diskName: (name: string) => string = isWindows ? windowsName : same;

/** Returns the path at which such a file is stored, for the path that a page names. */
export const diskPath: (path: string) => string = isWindows ? windowsPath : same;

/** How long a name may be. Windows counts UTF-16 units, other systems count bytes. */
const LONGEST_NAME = 255;
/** Enough for what other names add to this one, such as ".2.partial" or " (12)". */
const SPARE = 15;

/**
 * Returns the name itself, or its beginning and its extension if this system does not allow such a long name. Never cuts
 * through a letter or an emoji.
 */
export function shortName(name: string, onWindows = isWindows): string {
  const isFitting = (text: string): boolean =>
    (onWindows ? text.length : Buffer.byteLength(text)) <= LONGEST_NAME - SPARE;
  if (isFitting(name)) return name;
  // In a title, a dot can also stand between two sentences.
  const [extension] = /\.[a-z0-9]{1,10}$/i.exec(name) ?? [''];
  let beginning = '';
  for (const { segment } of new Intl.Segmenter().segment(name.slice(0, name.length - extension.length))) {
    if (!isFitting(beginning + segment + extension)) break;
    beginning += segment;
  }
  return beginning.replace(/[. ]+$/, '') + extension;
}
