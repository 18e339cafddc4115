// What no file operation does, whoever asks. Archive threads use it too: it needs no configuration.
import { realpathSync, statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { isInside } from '@/utils/isInside';

export interface KeptFolders {
  /** These stay, and so does every folder above them. */
  places: readonly string[];
  /** The folders inside it stay as well. */
  code: string;
}

export const isBlank = (path: unknown): boolean => typeof path === 'string' && path.trim() === '';

/** Throws for what is no path. An empty one would be taken for the working folder, and bytes for any path at all. */
export function givenPath(path: unknown): string {
  if (typeof path !== 'string') throw new TypeError('The path is no text');
  if (isBlank(path)) throw Object.assign(new Error('The path is empty'), { code: 'EINVAL' });
  return path;
}

/** Behind all links, in the spelling of the disk; nothing for what is absent. */
function realPath(path: string): string | undefined {
  try {
    return realpathSync.native(path);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    // Where the system cannot tell more, the name has to do.
    return ['ENOENT', 'ENOTDIR', 'ELOOP'].includes(code) ? undefined : path;
  }
}

/** Every step down to a folder: one that holds only a link on that way cuts it off all the same. */
const wayTo = (path: string): string[] => (dirname(path) === path ? [path] : [...wayTo(dirname(path)), path]);

/** Whether a path names a root or a kept folder, by whatever way. Only looks. */
export function isKept(path: string, { places, code }: KeptFolders): boolean {
  const folder = realPath(resolve(path));
  if (!folder || !statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return false;
  if (dirname(folder) === folder || isInside(realPath(code) ?? code, folder)) return true;
  const steps = new Set([...places, code].flatMap((place) => wayTo(resolve(place))));
  return [...steps].some((step) => isInside(folder, realPath(step) ?? step));
}

/**
 * Throws unless what stands at the path may be emptied, deleted or moved away. Work on the answer, which is the path
 * that was checked: with a slash or ".." behind a link, the given one would lead the system elsewhere.
 */
export function unlessKept(path: string, kept: KeptFolders): string {
  const whole = resolve(givenPath(path));
  if (isKept(whole, kept)) throw Object.assign(new Error(`The folder has to stay: ${whole}`), { code: 'EPERM' });
  return whole;
}
