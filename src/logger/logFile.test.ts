/*
 * Checks that LogFile rolls full files and holds back text it cannot write. Appending is
 * synchronous, so the files can be read right after each call.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { LogFile } from './logFile';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('puts a full file aside and keeps the last ones', () => {
  const file = new LogFile(join(folder, 'fe.log'), { size: 4, files: 2 });
  // Two lines of 2 bytes fill a file. Before "g", the file with "c" and "d" moves to ".2" and
  // replaces the one with "a" and "b".
  for (const line of ['a\n', 'b\n', 'c\n', 'd\n', 'e\n', 'f\n', 'g\n']) file.append(line);
  const contents = readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]);
  expect(Object.fromEntries(contents)).toEqual({ 'fe.log': 'g\n', 'fe.log.1': 'e\nf\n', 'fe.log.2': 'c\nd\n' });
});

it('keeps lines until they can be written, whatever happens to its folder', () => {
  const path = join(folder, 'log', 'simple.log');
  const file = new LogFile(path);
  file.append('a\n');
  rmSync(join(folder, 'log'), { recursive: true });
  // A folder in the file's place makes "b" and "c" fail and wait. Once it is gone, "d" recreates
  // the parent folder and takes them along.
  mkdirSync(path, { recursive: true });
  file.append('b\n');
  file.append('c\n');
  rmSync(join(folder, 'log'), { recursive: true });
  file.append('d\n');
  expect(readFileSync(path, 'utf8')).toBe('b\nc\nd\n');
});
