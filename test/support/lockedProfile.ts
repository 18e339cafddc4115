import { spawn } from 'node:child_process';
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** Starts a process that looks like the browser of this profile, and locks the profile for it. Returns the lock. */
export function lockProfile(profile: string): string {
  const browser = spawn('sh', ['-c', 'sleep 60; exit', 'browser', `--user-data-dir=${profile}`]);
  onTestFinished(() => void browser.kill());
  const lock = join(profile, 'SingletonLock');
  symlinkSync(`machine-${browser.pid}`, lock);
  return lock;
}
