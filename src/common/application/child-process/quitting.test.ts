/*
 * Runs the two halves of quitting against real things instead of mocks. The first test lays out
 * browser folders on disk and calls clearCaches on them twice, the profile lock being the one
 * thing changed between the calls. The second starts two Node processes from the same executable
 * and hands only one of them to ChildProcess.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { lockProfile } from '@test/support/lockedProfile';
import { APP_DATA_PATH, APP_TEMP_PATH, APP_USER_DATA_PATH } from '@/config/paths';
import { onLinux } from '@test/support/systems';
import { ChildProcess } from '.';
import { clearCaches } from './caches';

onLinux('caches are deleted wherever the browser keeps them, but not while it runs again', () => {
  vi.stubEnv('XDG_CONFIG_HOME', APP_DATA_PATH).stubEnv('XDG_CACHE_HOME', APP_TEMP_PATH);
  onTestFinished(() => void vi.unstubAllEnvs());
  const [profile, twin] = [APP_USER_DATA_PATH, join(APP_TEMP_PATH, 'korvani')].map((root) => join(root, 'browser'));
  const ofPages = 'Default/Storage/ext/a/p/p=/948FE603F61D';
  const storage = join(profile, ofPages, 'Local Storage');
  const folders = [storage, join(profile, ofPages, 'Code Cache'), join(twin, ofPages, 'Cache')];
  for (const folder of folders) mkdirSync(join(folder, 'data'), { recursive: true });
  const lock = lockProfile(profile);
  clearCaches(APP_USER_DATA_PATH);
  // With the lock in place clearCaches returns before it touches a folder, so all three folders
  // are still there.
  expect(folders.filter(existsSync)).toEqual(folders);
  rmSync(lock);
  clearCaches(APP_USER_DATA_PATH);
  expect(folders.filter(existsSync)).toEqual([storage]);
});

test('the client’s own processes end, and others of the same program live on', async () => {
  const [own, other] = [1, 2].map(() => spawn(process.execPath, ['-e', 'process.stdin.resume()']));
  const processes = new ChildProcess();
  processes.endAtExit(own);
  processes.exit();
  expect(await once(own, 'exit')).toEqual([null, 'SIGKILL']);
  // The child reads its input until that ends, so a normal exit with code 0 here proves that
  // exit() did not kill it.
  other.stdin.end();
  expect(await once(other, 'exit')).toEqual([0, null]);
});
