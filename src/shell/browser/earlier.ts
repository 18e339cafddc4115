import { readFileSync, readlinkSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** Even a hanging browser has been killed by then. It ends only once a slow disk has written what it has begun. */
const LIMIT_MS = 30_000;

/**
 * Linux keeps the number of an ended process until its parent has asked how it ended. The browser of a killed client
 * has the system's first process as its parent, and in containers that one may ask late or never.
 */
function isEnded(pid: number): boolean {
  try {
    // The state comes after the program's name, which may contain brackets itself.
    return /\) Z [^)]*$/.test(readFileSync(`/proc/${pid}/stat`, 'utf8'));
  } catch {
    return false;
  }
}

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return !isEnded(pid);
  } catch {
    return false;
  }
}

/** Returns the process that the profile's lock names, as in "machine-1234", or 0 without a lock. */
function holderOf(profile: string): number {
  try {
    return Number(/-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1] ?? 0);
  } catch {
    return 0;
  }
}

/** Windows does not let anybody delete an open file. A file that a power cut has left behind is deleted here. */
function isHeld(file: string): boolean {
  try {
    rmSync(file);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ENOENT';
  }
  return false;
}

/** Whether a browser uses the profile now. */
export function isInUse(profile: string): boolean {
  if (process.platform === 'win32') return isHeld(join(profile, 'lockfile'));
  const pid = holderOf(profile);
  return pid !== 0 && isAlive(pid);
}

/**
 * Waits for the browser of a killed client, which takes a moment to end. Until then a new browser would hand its start
 * over to the old one and end as well. The caller holds the data folder, so no living client uses the old browser.
 */
export async function earlierBrowserGone(profile: string): Promise<void> {
  const until = performance.now() + LIMIT_MS;
  while (isInUse(profile) && performance.now() < until) await pause(10);
}
