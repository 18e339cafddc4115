import { readlinkSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';

/** Longer than a browser may take that hangs. */
const LIMIT_MS = 10_000;

function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch {
    return false;
  }
}

/** The process that the profile's lock names, "machine-1234"; 0 without one. */
function holderOf(profile: string): number {
  try {
    return Number(/-(\d+)$/.exec(readlinkSync(join(profile, 'SingletonLock')))?.[1] ?? 0);
  } catch {
    return 0;
  }
}

/** Windows lets nobody delete a file that is open. One that a power cut has left behind goes here. */
function isHeld(file: string): boolean {
  try {
    rmSync(file);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code !== 'ENOENT';
  }
  return false;
}

/** Whether a browser works in the profile. */
export function isInUse(profile: string): boolean {
  if (process.platform === 'win32') return isHeld(join(profile, 'lockfile'));
  const pid = holderOf(profile);
  return pid !== 0 && isAlive(pid);
}

/**
 * The browser of a killed client takes a moment to end. Until then a new one would hand itself over to it and end, too.
 * The caller holds the data folder: no living client is behind that browser.
 */
export async function earlierBrowserGone(profile: string): Promise<void> {
  const until = Date.now() + LIMIT_MS;
  while (isInUse(profile) && Date.now() < until) await pause(10);
}
