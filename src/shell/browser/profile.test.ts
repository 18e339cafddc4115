import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { notOnWindows } from '@test/support/systems';
import { moveForSnap, profileIn, renewProfile, restoreProfile } from './profile';

/** Where the machine has one, this folder is on a disk of its own. */
const otherDisk = existsSync('/dev/shm') ? '/dev/shm' : tmpdir();

notOnWindows('a profile moves to where a snap can write, and none is ever lost', async () => {
  const [home, userData] = [tmpdir(), otherDisk].map((place) => mkdtempSync(join(place, 'profile-')));
  onTestFinished(() => [home, userData].forEach((folder) => rmSync(folder, { recursive: true })));
  vi.stubEnv('HOME', home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const own = join(userData, 'browser');
  const snaps = join(home, 'snap/chromium/common');
  const use = (data: string): void => {
    mkdirSync(join(own, 'Default'), { recursive: true });
    writeFileSync(join(own, 'Default/Cookies'), data);
    symlinkSync('machine-1234', join(own, 'SingletonLock'));
  };

  use('first');
  expect(profileIn(userData)).toBe(own);
  // A copy that fails, here because of a file that cannot be copied, leaves nothing behind.
  execFileSync('mkfifo', [join(own, 'pipe')]);
  await expect(moveForSnap(userData)).rejects.toThrow();
  expect([profileIn(userData), readdirSync(snaps)]).toEqual([own, []]);
  rmSync(join(own, 'pipe'));
  for (let start = 0; start < 2; start++) {
    await moveForSnap(userData);
    expect(profileIn(userData)).toBe(join(snaps, readdirSync(snaps)[0]));
    expect(readdirSync(profileIn(userData))).toEqual(['Default']);
    expect(readFileSync(join(own, 'Default/Cookies'), 'utf8')).toBe('first');
  }

  // Somebody has removed the client without this folder, and used it again with another browser.
  rmSync(own);
  use('second');
  // A power cut has stopped the move.
  renameSync(own, `${own}.moved`);
  await moveForSnap(userData);
  expect(readFileSync(join(profileIn(userData), 'Default/Cookies'), 'utf8')).toBe('second');
  const kept = readdirSync(snaps).map((name) => readFileSync(join(snaps, name, 'Default/Cookies'), 'utf8'));
  expect(kept.sort()).toEqual(['first', 'second']);
  expect(readdirSync(userData)).toEqual(['browser']);
});

test('a profile gets new files, and is not lost if the client ends meanwhile', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [profile, diaries] = [join(folder, 'browser'), join(folder, 'diaries')];
  for (const made of [profile, diaries]) mkdirSync(made);
  writeFileSync(join(profile, 'Cookies'), 'login');
  writeFileSync(join(diaries, '2026'), 'dear diary');
  for (const link of [`${profile}.former`, join(profile, 'link')]) symlinkSync(diaries, link, 'junction');
  const before = statSync(join(profile, 'Cookies')).ino;
  expect(await renewProfile(profile)).toBe(true);
  expect(statSync(join(profile, 'Cookies')).ino).not.toBe(before);
  expect(readdirSync(folder)).toEqual(['browser', 'diaries']);
  expect(readdirSync(diaries)).toEqual(['2026']);

  renameSync(profile, `${profile}.former`);
  for (let start = 0; start < 2; start++) restoreProfile(profile);
  expect(readFileSync(join(profile, 'Cookies'), 'utf8')).toBe('login');
});

notOnWindows('a profile that cannot be copied stays, and the client knows it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const profile = join(folder, 'browser');
  mkdirSync(profile);
  writeFileSync(join(profile, 'Cookies'), 'login');
  execFileSync('mkfifo', [join(profile, 'pipe')]);
  expect(await renewProfile(profile)).toBe(false);
  expect([readdirSync(folder), readdirSync(profile)]).toEqual([['browser'], ['Cookies', 'pipe']]);
});

test('while a profile is replaced, the client gets a turn after each file, so that it can answer other computers', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const profile = join(folder, 'browser');
  mkdirSync(profile);
  for (let index = 0; index < 500; index++) writeFileSync(join(profile, `${index}`), '');
  let isDone = false;
  const renewed = renewProfile(profile).finally(() => (isDone = true));
  const turns = { copying: 0, removing: 0 };
  while (!isDone) {
    await new Promise(setImmediate);
    turns[existsSync(`${profile}.former`) ? 'removing' : 'copying']++;
  }
  await renewed;
  expect(Math.min(turns.copying, turns.removing)).toBeGreaterThan(450);
});
