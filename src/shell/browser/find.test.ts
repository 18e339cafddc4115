import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { browserVersion, findBrowser, versionInside } from './find';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'browser-'));
  return () => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true });
  };
});

function install(name: string, version: string): string {
  const path = join(folder, name);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, `#!/bin/sh\necho Chromium ${version} built on Debian\n`, { mode: 0o755 });
  return path;
}

test('the client starts also where the browser’s version cannot be noted', () => {
  const browser = install('chromium', '156.0.8078.73');
  expect(browserVersion(browser, join(folder, 'full disk/engine.json'))).toBe('156.0.8078.73');
});

test('an old browser does not stand in the way of a newer one, unless it is asked for', () => {
  const old = install('chromium', '120.0.6099.224');
  vi.stubEnv('PATH', folder);
  expect(() => findBrowser()).toThrow(`"${old}" is too old`);
  const newer = install('microsoft-edge', '157.0.3000.4');
  expect(findBrowser()).toBe(newer);
  expect(() => findBrowser('chromium')).toThrow(`"${old}" is too old`);
});

test('a Windows program carries its version', () => {
  const record = Buffer.from('bd04effe00000100 00009c00 49008e1f 00009c00'.replaceAll(' ', ''), 'hex');
  expect(versionInside(Buffer.concat([Buffer.from('MZ\xbd\x04', 'latin1'), record]))).toBe('156.0.8078.73');
  expect(versionInside(Buffer.from('#!/bin/sh'))).toBeUndefined();
});
