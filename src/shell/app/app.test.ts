import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { App } from './app';

const { platform } = process;
afterEach(() => {
  Object.defineProperty(process, 'platform', { value: platform });
  vi.restoreAllMocks();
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
