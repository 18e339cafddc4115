import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { lockProfile } from '@test/support/lockedProfile';
import { onLinux } from '@test/support/systems';
import { earlierBrowserGone, isAlive, isInUse } from './earlier';

test.each<[platform: string, take: (profile: string) => string, leave: (profile: string) => void]>([
  [
    'linux',
    lockProfile,
    // This number now belongs to another program.
    (profile) => symlinkSync(`machine-${process.pid}`, join(profile, 'SingletonLock')),
  ],
  [
    'win32',
    (profile) => {
      // A folder stands for the open file: here `rmSync` does not delete it either.
      const lock = join(profile, 'lockfile');
      mkdirSync(lock);
      return lock;
    },
    (profile) => writeFileSync(join(profile, 'lockfile'), ''),
  ],
])(
  'on %s the next browser waits for the earlier one, and not for what a power cut has left',
  async (system, take, leave) => {
    const profile = mkdtempSync(join(tmpdir(), 'profile-'));
    const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue(system as NodeJS.Platform);
    onTestFinished(() => {
      platform.mockRestore();
      rmSync(profile, { recursive: true });
    });
    const lock = take(profile);
    let isGone = false;
    const gone = earlierBrowserGone(profile).then(() => (isGone = true));
    await new Promise((done) => setTimeout(done, 50));
    expect([isInUse(profile), isGone]).toEqual([true, false]);
    rmSync(lock, { recursive: true });
    await gone;
    leave(profile);
    expect(isInUse(profile)).toBe(false);
  },
);

test.each(['former-name', hostname()])('a lock of "%s" whose browser has ended is deleted', async (machine) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  // On another machine this was the browser. Here it is another program.
  symlinkSync(`${machine}-${process.pid}`, join(profile, 'SingletonLock'));
  await earlierBrowserGone(profile);
  expect(readdirSync(profile)).toEqual([]);
});

onLinux('a browser has ended even if nobody asks how', async () => {
  const parent = spawn('sh', ['-c', 'sleep 60 & echo $!; wait']);
  onTestFinished(() => void parent.kill('SIGKILL'));
  const [number] = (await once(parent.stdout, 'data')) as [Buffer];
  // A stopped shell never asks.
  parent.kill('SIGSTOP');
  const child = Number(number);
  expect(isAlive(child)).toBe(true);
  process.kill(child, 'SIGKILL');
  await expect.poll(() => isAlive(child)).toBe(false);
  expect(() => process.kill(child, 0)).not.toThrow();
});
