import { execFileSync } from 'node:child_process';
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

const lockOf = (profile: string): string => join(profile, 'SingletonLock');

/** Returns the process that the profile's lock names. The lock is a link to the machine and the process, as in "room-1234". */
function holderOf(profile: string): number | undefined {
  try {
    const [, pid] = /-(\d+)$/.exec(readlinkSync(lockOf(profile))) ?? [];
    return pid ? Number(pid) : undefined;
  } catch {
    return undefined;
  }
}

/** After a power cut, or on another machine, any other program can have the number that the lock names. */
function isBrowserOf(profile: string, pid: number): boolean {
  try {
    const line =
      process.platform === 'darwin'
        ? execFileSync('ps', ['-ww', '-o', 'command=', '-p', String(pid)], { encoding: 'utf8' })
        : readFileSync(`/proc/${pid}/cmdline`, 'utf8');
    return line.includes(`--user-data-dir=${profile}`);
  } catch {
    return false;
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
  return pid !== undefined && isAlive(pid) && isBrowserOf(profile, pid);
}

/**
 * Waits for the browser of a killed client, which takes a moment to end. Until then a new browser would hand its start
 * over to the old one and end as well. The caller holds the data folder, so no living client uses the old browser.
 *
 * A lock that is left after that is deleted. If it names another machine, or this one by a former name, the new browser
 * would ask the person about it. Otherwise it could end the program that has the process number now.
 */
export async function earlierBrowserGone(profile: string, limitMs = LIMIT_MS): Promise<void> {
  const until = performance.now() + limitMs;
  while (isInUse(profile)) {
    if (performance.now() > until) return;
    await pause(10);
  }
  rmSync(lockOf(profile), { force: true });
}
