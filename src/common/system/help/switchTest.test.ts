/*
 * Checks what `saveAppConfig` does to the runtime file on disk. All tests share one file, so each
 * writes its own starting content first. Results are compared as raw text, which also catches a
 * changed key order.
 */
import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { commandLine } from '@/config/commandLine';
import { SwitchTest } from './switchTest';

/**
 * `join` throws without a data folder, so the test run has to supply one.
 */
const file = join(commandLine.data!, 'runtime.json');
const tool = new SwitchTest(file);

test('saving changes the tool’s own keys in their places, and nothing else', () => {
  const before = { tips: 0, appName: 'korvani', secrets: { key: 'k' }, appHost: 'https://old.test', browser: '/a' };
  writeFileSync(file, JSON.stringify(before), { mode: 0o600 });
  expect(tool.saveAppConfig({ appHost: '', tips: 1, logOpenAll: 1, browser: '/evil' })).toBe(true);
  // The empty host falls back to the default address, `browser` is not an editable key, and
  // `logOpenAll` is copied to its second name.
  const after = { ...before, tips: 1, appHost: 'https://www.korvani.test', logOpenAll: 1, logLevelOpenAll: 1 };
  expect([readFileSync(file, 'utf8'), statSync(file).mode & 0o777]).toEqual([JSON.stringify(after, null, 2), 0o600]);
});

test('a file that cannot be read stays as it is', () => {
  writeFileSync(file, '{"appName":');
  expect([tool.saveAppConfig({ tips: 1 }), readFileSync(file, 'utf8')]).toEqual([false, '{"appName":']);
});

// One bad value rejects the whole save: the valid `tips` is not written either.
test.each(['www.korvani.test', 'https://'])('"%s" is not saved as the host', (appHost) => {
  writeFileSync(file, '{"appName":"a"}');
  expect([tool.saveAppConfig({ tips: 1, appHost }), readFileSync(file, 'utf8')]).toEqual([false, '{"appName":"a"}']);
});
