/*
 * Runs the file calls that pages get against a real temporary folder, and path formatting as plain
 * text work without touching the disk. A fresh folder is made before each test and removed after
 * it, so tests share no files, only the variable that names the folder. Success and failure are
 * both checked as complete records, because most trouble is reported by value and not thrown.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { dir, exists, fileDelete, fileReader, fileWriter, listDir } from '.';
import { pathStrFormat } from '../pagePaths';

let folder: string;
beforeEach(() => {
  // The space in the name makes addresses differ from paths: `pathToFileURL` writes it as `%20`,
  // so a call that forgets to decode misses the folder.
  folder = mkdtempSync(join(tmpdir(), 'page files-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

// The system is passed in, so both sets of rules run on any machine. Only addresses are decoded,
// hence the plain path keeps `%E8%AF%BE`. An encoded slash makes `fileURLToPath` throw, so the
// last text comes back unchanged.
test.each([
  ['file:///C:/Lessons/a%20b/index', 'C:\\Lessons\\a b\\index', true],
  ['C:/x/../y', 'C:\\y', true],
  ['file:///lessons/a%20b/../c', '/lessons/c', false],
  ['file:\\C:\\x', 'C:\\x', true],
  ['file:/lessons', '/lessons', false],
  ['/lessons//%E8%AF%BE', '/lessons/%E8%AF%BE', false],
  ['file:///a%2Fb', 'file:///a%2Fb', false],
])('%s is the path %s', (text, path, windows) => expect(pathStrFormat(text, windows)).toBe(path));

test('a page writes, reads, tests and deletes by path and by address', async () => {
  const file = join(folder, '新', '1.txt');
  const address = pathToFileURL(file).href;
  expect(await fileWriter(address, '课')).toEqual({ result: true, message: '' });
  // Backslashes on every system, as pages join names. The append has to reach the file written by
  // address, or the read below would not give both characters.
  const joined = `${folder}\\新\\1.txt`;
  expect(await fileWriter(joined, Buffer.from('件'), { flag: 'a' })).toEqual({ result: true, message: '' });
  expect(await fileReader(joined)).toEqual({ status: 0, message: '', content: '课件' });
  expect((await fileReader(address, { encoding: 'base64' })).content).toBe(Buffer.from('课件').toString('base64'));
  expect(await Promise.all([exists(file), exists(file, { type: 'dir' }), exists('')])).toEqual([
    { result: 'file' },
    { result: false },
    { result: '', path: '' },
  ]);
  expect(await fileDelete(address)).toEqual({ result: true, path: address });
  expect(await exists(file)).toEqual({ result: false });
  // The file is already gone here: deleting an absent one still counts as success.
  expect(await fileDelete(file)).toEqual({ result: true, path: file });
});

test('trouble comes back in records', async () => {
  expect(await fileReader('')).toEqual({ status: 1, message: 'filePath not found', content: '' });
  const missing = { status: 1, message: expect.stringContaining('ENOENT') as string, content: '' };
  expect(await fileReader(join(folder, 'missing'))).toEqual(missing);
  expect(await fileReader(folder, { encoding: 'klingon' })).toMatchObject({ status: 1 });
  expect(await fileWriter(folder, 'a')).toMatchObject({ result: false });
  // Content of the wrong type is the caller's mistake and rejects, unlike the disk failure above,
  // which comes back as a record.
  await expect(fileWriter(join(folder, 'a'), 5 as never)).rejects.toThrow(TypeError);
  await expect(fileDelete('')).rejects.toEqual({ result: false, path: '' });
  expect(readdirSync(folder)).toEqual([]);
});

test('a folder is listed with the sizes of what lies in it, and emptied', async () => {
  mkdirSync(join(folder, 'img/deep'), { recursive: true });
  // Five bytes each: `img` counts `b` and `deep/c`, so 10, and nothing for the folders themselves.
  for (const name of ['a.txt', 'img/b', 'img/deep/c']) writeFileSync(join(folder, name), '12345');
  const file = { name: 'a.txt', type: 'file', size: 5, path: './a.txt' };
  expect(await listDir(folder)).toEqual([file, { name: 'img', type: 'dir', size: 10, path: './img' }]);
  expect((await listDir(folder, { fullPath: true }))[1].path).toBe(join(folder, 'img'));
  for (const name of ['a.txt', 'missing']) expect(await listDir(join(folder, name))).toEqual([]);
  expect(dir(join(folder, 'a.txt'))).toMatchObject({ result: false, err: { code: 'EEXIST' } });
  expect(dir(folder, { empty: true })).toEqual({ result: true });
  expect(readdirSync(folder)).toEqual([]);
});
