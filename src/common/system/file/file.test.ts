/*
 * Drives the archive, copy and folder-removal functions against real files and checks what the
 * disk holds afterwards. `write` lays out a small tree, the function under test works on it, and
 * `text`, `existsSync` or `readdirSync` read the outcome. Spies that silence the console are
 * restored after each test.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { compress, copyFile, decompress, removePath } from '.';
import { at, text, write } from '@test/support/filesOfTest';

// The first archive waits for its thread, which is bundled first.
vi.setConfig({ testTimeout: 20_000 });

afterEach(() => void vi.restoreAllMocks());

test('archives go by their extension, and unknown ones are passed over', async () => {
  // The doubled name shows that `ignoreBase` lifts just one level: pkg/pkg/a becomes pkg/a, not a.
  write({ 'pkg/pkg/a': 'a' });
  await compress(at('pkg'), at('a.sb3'), 'sb3');
  expect(readFileSync(at('a.sb3')).subarray(0, 2).toString()).toBe('PK');
  await decompress(at('a.sb3'), at('whole'));
  await decompress(at('a.sb3'), at('lifted'), { ignoreBase: true });
  expect([text('whole/pkg/pkg/a'), text('lifted/pkg/a')]).toEqual(['a', 'a']);

  await compress(at('pkg'), at('a.rar'), 'rar');
  write({ 'a.tar.gz': 'not unpacked' });
  // extname yields ".gz" here, which is no known kind, so the target folder is not even made.
  await decompress(at('a.tar.gz'), at('none'));
  expect([existsSync(at('a.rar')), existsSync(at('none'))]).toEqual([false, false]);
});

test('a folder is copied into another one child by child', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  write({ 'from/a': 'new', 'from/b/x': 'new', 'from/c': 'new', 'to/b/x': 'old', 'to/b/y': 'old' });
  expect(() => copyFile(at('from'), at('to'))).toThrow('EEXIST');
  // The child a is copied before b fails, and c is not reached.
  expect([existsSync(at('to/a')), text('to/b/x'), existsSync(at('to/c'))]).toEqual([true, 'old', false]);
  copyFile(at('from'), at('to'), { overwrite: true });
  expect([text('to/b/x'), text('to/b/y'), text('to/c')]).toEqual(['new', 'old', 'new']);
  expect(() => copyFile(at('missing'), at('to'))).toThrow('ENOENT');
});

test('only folders are removed as folders', async () => {
  write({ 'a/b': '', file: '' });
  expect(await Promise.all([at('a'), at('file'), at('missing')].map(removePath))).toEqual([true, false, false]);
  expect(readdirSync(at())).toEqual(['file']);
});
