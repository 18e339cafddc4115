import { mkdirSync, mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { factsInside, findBrowser, isUbuntu, noteRefusal } from './find';
import { LastBrowser } from './lastBrowser';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'browser-'));
  vi.stubEnv('PATH', folder);
  return () => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  };
});

function install(name: string, says: string): string {
  const path = join(folder, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\necho ${says}\n`, { mode: 0o755 });
  return path;
}

test('the client starts also where the browser cannot be noted', () => {
  const path = install('chromium', 'Chromium 156.0.8078.73 built on Debian');
  const found = findBrowser(undefined, join(folder, 'full disk/engine.json'));
  expect(found).toMatchObject({ path, name: 'Chromium', version: '156.0.8078.73' });
});

test('an old browser does not stand in the way of a newer one, unless it is asked for', () => {
  const old = install('chromium', 'Chromium 120.0.6099.224');
  expect(() => findBrowser()).toThrow(`"${old}" is too old`);
  const newer = install('microsoft-edge', 'Microsoft Edge 157.0.3000.4');
  expect(findBrowser().path).toBe(newer);
  expect(() => findBrowser('chromium')).toThrow(`"${old}" is too old`);
});

test('the client stays with the browser that has made its profile, as long as that is there', () => {
  const note = join(folder, 'engine.json');
  const first = install('google-chrome', 'Google Chrome 156.0.8078.73');
  expect(findBrowser(undefined, note).path).toBe(first);
  const other = install('chromium', 'Chromium 158.0.8200.1');
  expect(findBrowser(undefined, note).path).toBe(first);
  install('google-chrome', 'Google Chrome 157.0.8100.10');
  expect(findBrowser(undefined, note)).toMatchObject({ path: first, version: '157.0.8100.10' });
  rmSync(first);
  expect(findBrowser(undefined, note).path).toBe(other);
  install('google-chrome', 'Google Chrome 157.0.8100.10');
  expect(findBrowser(undefined, note).path).toBe(other);
});

test('a browser that has refused the client is only tried again if there is no other', () => {
  const note = join(folder, 'engine.json');
  const refusing = ['chromium', 'google-chrome'].map((name) => install(name, 'Chromium 156.0.8078.73'));
  for (const path of refusing) {
    expect(findBrowser(undefined, note).path).toBe(path);
    expect(noteRefusal(new LastBrowser(note), 'RemoteDebuggingAllowed').message).toMatch(
      / Chromium .*RemoteDebuggingAllowed = true$/,
    );
  }
  expect(findBrowser(undefined, note).path).toBe(refusing[0]);
  const free = install('brave-browser', 'Brave Browser 156.1.90.2');
  expect(findBrowser(undefined, note).path).toBe(free);
  rmSync(free);
  expect(findBrowser(undefined, note).path).toBe(refusing[0]);
  // By now it works, and has made a profile.
  new LastBrowser(note).judge('works');
  install('brave-browser', 'Brave Browser 156.1.90.2');
  expect(findBrowser(undefined, note).path).toBe(refusing[0]);
});

test('one bad start changes nothing, but after a second one in a row another browser has its turn', () => {
  const note = join(folder, 'engine.json');
  const [usual, other] = ['chromium', 'google-chrome'].map((name) => install(name, 'Chromium 156.0.8078.73'));
  for (const verdict of ['fails', 'works', 'fails'] as const) {
    expect(findBrowser(undefined, note).path).toBe(usual);
    new LastBrowser(note).judge(verdict);
  }
  expect(findBrowser(undefined, note).path).toBe(usual);
  new LastBrowser(note).judge('fails');
  expect(findBrowser(undefined, note).path).toBe(other);
  // The other one has not failed yet.
  new LastBrowser(note).judge('fails');
  expect(findBrowser(undefined, note).path).toBe(other);
});

test('Ubuntu’s own Chromium is the last choice, even after it has been used', () => {
  const note = join(folder, 'engine.json');
  const snap = install('chromium', 'Chromium 156.0.8078.73 snap');
  // An earlier client has noted it like any other.
  const { mtimeMs, size } = statSync(snap);
  writeFileSync(note, JSON.stringify({ path: snap, version: '155.0.0.0', stamp: `${snap} ${mtimeMs} ${size}` }));
  for (let start = 0; start < 2; start++)
    expect(findBrowser(undefined, note)).toMatchObject({ path: snap, version: '156.0.8078.73', isSnap: true });
  const other = install('microsoft-edge', 'Microsoft Edge 156.0.3000.4');
  expect(findBrowser(undefined, note)).toMatchObject({ path: other, isSnap: false });
  expect(findBrowser(snap, note).path).toBe(snap);
});

test.each([
  ['NAME="Ubuntu"\nID=ubuntu\nID_LIKE=debian', true],
  ['NAME="Linux Mint"\nID=linuxmint\nID_LIKE="ubuntu debian"', false],
  ['ID=debian', false],
])('Chromium is a package of the system, except on Ubuntu: %j', (system, expected) => {
  expect(isUbuntu(system)).toBe(expected);
});

test('a Windows program carries its name and version', () => {
  const record = Buffer.from('bd04effe00000100 00009c00 49008e1f 00009c00'.replaceAll(' ', ''), 'hex');
  const name = Buffer.from('ProductName\0\0Google Chrome\0\0', 'utf16le');
  const program = Buffer.concat([Buffer.from('MZ\xbd\x04', 'latin1'), record, name]);
  expect(factsInside(program)).toEqual({ name: 'Google Chrome', version: '156.0.8078.73', isSnap: false });
  expect(factsInside(Buffer.from('#!/bin/sh'))).toBeUndefined();
});
