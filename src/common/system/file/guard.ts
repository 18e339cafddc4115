// What no file operation does, whoever asks. Archive threads use this file too, so it must not need the configuration.
import { realpathSync, statSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { isInside } from '@/shell/system/isInside';

export interface KeptFolders {
  /** These folders stay, and so does every folder above them. */
  places: readonly string[];
  /** This folder stays, with the folders inside and above it. */
  code: string;
}

export const isBlank = (path: unknown): boolean => typeof path === 'string' && path.trim() === '';

/**
 * Throws for what is no path. Node.js takes an empty path for the working folder, and bytes for whatever they spell.
 */
export function givenPath(path: unknown): string {
  if (typeof path !== 'string') throw new TypeError('The path is no text');
  if (isBlank(path)) throw Object.assign(new Error('The path is empty'), { code: 'EINVAL' });
  return path;
}

/** Returns the path behind all links as the disk spells it, or nothing for an absent path. */
function realPath(path: string): string | undefined {
  try {
    return realpathSync.native(path);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    // When the system refuses to tell, the path has to do as it is.
    return ['ENOENT', 'ENOTDIR', 'ELOOP'].includes(code) ? undefined : path;
  }
}

/**
 * Returns every folder on the way down to a folder. Without one of them, even if it only holds a link, the folder is
 * lost.
 */
const wayTo = (path: string): string[] => (dirname(path) === path ? [path] : [...wayTo(dirname(path)), path]);

/** Returns whether a path leads to a root or to a kept folder, on whatever way. */
export function isKept(path: string, { places, code }: KeptFolders): boolean {
  const folder = realPath(resolve(path));
  if (!folder || !statSync(folder, { throwIfNoEntry: false })?.isDirectory()) return false;
  if (dirname(folder) === folder || isInside(realPath(code) ?? code, folder)) return true;
  const steps = new Set([...places, code].flatMap((place) => wayTo(resolve(place))));
  return [...steps].some((step) => isInside(folder, realPath(step) ?? step));
}

/**
 * Throws unless what stands at the path may be emptied, deleted or moved away. Work on the returned path, which is the
 * one that was checked: with a slash or ".." behind a link, the given path would lead the system elsewhere.
 */
export function unlessKept(path: string, kept: KeptFolders): string {
  const whole = resolve(givenPath(path));
  if (isKept(whole, kept)) throw Object.assign(new Error(`The folder has to stay: ${whole}`), { code: 'EPERM' });
  return whole;
}
