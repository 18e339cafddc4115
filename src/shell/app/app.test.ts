import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { onLinux } from '@test/support/systems';
import { BrowserNeeded, NoBrowser } from '../browser/find';
import { adviceFor } from './advice';
import { App } from './app';
import { OpenElsewhere } from './claim';

const { platform } = process;
afterEach(() => {
  Object.defineProperty(process, 'platform', { value: platform });
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

test.each([
  ['ends in order on Windows, as when the person logs off', 'win32', 0, ['will-quit', 'quit']],
  ['crashes on Windows', 'win32', 1, ['fault']],
  ['ends in order elsewhere', 'linux', 0, ['fault']],
])('the client ends with a browser that %s', (_, system, code, expected) => {
  const dataDir = mkdtempSync(join(tmpdir(), 'app-'));
  const app = new App();
  app.configure({ name: 'test', headless: true, dataDir });
  rmSync(dataDir, { recursive: true });
  const heard: string[] = [];
  for (const event of ['will-quit', 'quit', 'fault'] as const) app.on(event, () => heard.push(event));
  vi.spyOn(console, 'error').mockReturnValue();
  const exit = vi.spyOn(process, 'exit').mockImplementation((): never => {
    throw new Error('ended');
  });
  Object.defineProperty(process, 'platform', { value: system });
  expect(() => app.browserLost(code, '')).toThrow('ended');
  expect(heard).toEqual(expected);
  expect(exit).toHaveBeenCalledExactlyOnceWith(expected.includes('fault') ? 3 : 0);
});

test.each([
  [new OpenElsewhere('room-01'), '客户端已经在另一台电脑（room-01）上打开'],
  [new OpenElsewhere('', true), '客户端后来在另一台电脑上打开过'],
  [new BrowserNeeded('No Chromium found'), '请安装最新的 Google Chrome'],
  [new NoBrowser('A policy forbids it'), '客户端遇到问题'],
  [Object.assign(new Error('write'), { code: 'ENOSPC' }), '磁盘已满'],
])('after "%s" the person reads "%s"', (error, words) => {
  expect(adviceFor(error)[0]).toContain(words);
});

onLinux('an empty variable counts as not set', () => {
  for (const name of ['XDG_CONFIG_HOME', 'XDG_DOWNLOAD_DIR']) vi.stubEnv(name, '');
  vi.stubEnv('HOME', '/home/pupil');
  const app = new App();
  expect([app.path('appData'), app.path('downloads')]).toEqual(['/home/pupil/.config', '/home/pupil/Downloads']);
});
