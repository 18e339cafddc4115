/*
 * Runs the file, folder and archive helpers on real files and compares what is left on disk.
 * Failures are judged by what the caller gets and by the lines that linesOf catches from the
 * loggers. Background work is awaited by polling those lines, so their number matters. Later steps
 * of a test build on the files of earlier ones, so their order counts.
 */
import { readdirSync, utimesSync } from 'node:fs';
import { EOL } from 'node:os';
import { afterEach, expect, test, vi } from 'vitest';
import { FileLog, FolderLog } from '@/logger';
import { decompress, FileOperation, fs2 } from '../file';
import { FileHelper } from './fileHelper';
import { FolderHelper } from './folderHelper';
import { ZipHelper } from './zipHelper';
import { at, text, write } from '@test/support/filesOfTest';

// The first archive waits for its thread, which is bundled first.
vi.setConfig({ testTimeout: 20_000 });

// Takes the spies off again, so the next test starts with its own lines and the real clock.
afterEach(() => void vi.restoreAllMocks());

/** The lines that a logger was given, its level before each. */
function linesOf(log: typeof FileLog): string[] {
  // The array stays live: a test may empty it and go on collecting.
  const lines: string[] = [];
  for (const level of ['info', 'error'] as const) {
    vi.spyOn(log, level).mockImplementation((...args) => void lines.push(`${level} ${args.join(' ')}`));
  }
  return lines;
}

test('a line file grows, is cleared, packed and renamed', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const file = new FileOperation(at('log/a.txt'));
  file.write('a', true);
  new FileOperation(at('log/a.txt')).write('b');
  expect(text('log/a.txt')).toBe(`a${EOL}b`);
  await file.zip(at('a.zip'));
  await decompress(at('a.zip'), at('out'));
  expect(text('out/a.txt')).toBe(`a${EOL}b`);
  expect(() => file.rename(at('log/a.txt'), '../b.txt')).toThrow('../b.txt');
  file.rename(at('log/a.txt'), 'b.txt');
  new FileOperation(at('log/b.txt'), true);
  expect(fs2.read(at('log/b.txt'))).toBe('');
  expect(fs2.exists(at('log/b.txt/c'))).toBe(false);
  expect(fs2.read(at('log/a.txt'), 'buffer')).toBeUndefined();
});

test('files: the last write stays, and failures are neutral answers with a line', async () => {
  const lines = linesOf(FileLog);
  const files = new FileHelper();
  // The pad shrinks from 50 letters to none, so the rest of an earlier, longer text would show in
  // the file.
  for (let number = 0; number <= 50; number++)
    files._writeFile(at('rules.tmp'), { number, pad: 'x'.repeat(50 - number) });
  // Each write logs its end, even when a later one replaces its text: 0 to 50 make 51 lines.
  await expect.poll(() => lines).toHaveLength(51);
  expect(await files._readFile(at('rules.tmp'))).toBe('{"number":50,"pad":""}');
  lines.length = 0;

  files._writeFile(at('missing/a'), 1);
  await expect.poll(() => lines).toHaveLength(1);
  expect(await files._readFile(at('missing/a'))).toBeNull();
  files._writeFileSync(at('missing/a'), 1);
  expect(files._writeFileSync('', 1)).toBeUndefined();
  expect(lines).toEqual([
    expect.stringContaining(`error 文件写入失败，文件路径：${at('missing/a')}, 错误详情: {`),
    expect.stringContaining(`error 异步读取文件错误，文件路径：${at('missing/a')}`),
    expect.stringContaining(`info 同步写入文件错误，文件路径：${at('missing/a')}`),
    'error 同步写入文件，文件路径入参为空',
  ]);
  // No temporary file is left, and the missing folder was not made on the way.
  expect(readdirSync(at())).toEqual(['rules.tmp']);
});

test('a file is as old as its creation or its last change', () => {
  const files = new FileHelper();
  write({ a: '' });
  // The argument is read from the real clock before the spy takes over, so the pretended now lies
  // ten minutes after the creation.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 600_000);
  // Changed one second before the pretended now, which is within the minute allowed.
  utimesSync(at('a'), new Date(), new Date(Date.now() - 1000));
  expect([files._checkCreateTime(at('a'), 60_000), files._checkModifyTime(at('a'), 60_000)]).toEqual([true, false]);
});

test('sub-folders come by the time of their change', async () => {
  const folders = new FolderHelper();
  write({ 'a/x': '', 'b/x': '', 'c/x': '', file: '' });
  // Set after the files are written, because a new entry changes its folder's time. utimesSync
  // takes seconds and modifyTime has milliseconds, so 3 becomes 3000.
  for (const [name, seconds] of Object.entries({ a: 3, b: 1, c: 2 })) utimesSync(at(name), seconds, seconds);
  const names = async (desc: boolean): Promise<unknown> =>
    (await folders._listDir(at(), desc))?.map(({ path, modifyTime }) => [path, modifyTime]);
  const [a, b, c] = [
    [at('a'), 3000],
    [at('b'), 1000],
    [at('c'), 2000],
  ];
  expect(await names(true)).toEqual([a, c, b]);
  expect(await names(false)).toEqual([b, c, a]);
  expect(await folders._listDir(at('file'))).toBeUndefined();
  await expect(folders._listDir(at('missing'))).rejects.toThrow('ENOENT');
});

test('folders: a move that fails keeps the target, a merge keeps the others, a copy is tried twice', async () => {
  const lines = linesOf(FolderLog);
  const folders = new FolderHelper();
  write({ 'a/x': 'new', 'b/x': 'old', 'b/y': 'old' });
  expect(await folders._move(at('missing'), at('b'))).toBe(false);
  expect(text('b/x')).toBe('old');
  expect(await folders._merge(at('a'), at('b'))).toBe(true);
  expect([text('b/x'), text('b/y')]).toEqual(['new', 'old']);
  expect(await folders._inspect(at('b'))).toMatchObject({
    type: 'dir',
    size: 6,
    children: [{ name: 'x' }, { name: 'y' }],
  });
  // Unlike the merge, a move replaces the whole target, so y goes.
  expect(await folders._move(at('a'), at('b'))).toBe(true);
  expect(readdirSync(at(), { recursive: true })).toEqual(['b', 'b/x']);

  lines.length = 0;
  folders._copy(at('b'), at('b'));
  // Existence, start, first failure, existence again and second failure make five lines.
  await expect.poll(() => lines).toHaveLength(5);
  expect(lines.at(-1)).toBe('error 拷贝文件夹重试后也失败了');
});

test('a new name replaces whatever has it, and only when there is something to rename', () => {
  write({ 'a/x': 'new', 'b/y': 'old', file: 'file', 'c/z': 'old' });
  // A missing source must be noticed before the target is touched, so b survives this.
  expect(() => new FileHelper()._rename(at('missing'), 'b')).toThrow('ENOENT');
  new FolderHelper()._rename(at('b'), 'b');
  expect(text('b/y')).toBe('old');
  new FolderHelper()._rename(at('a'), 'b');
  new FileHelper()._rename(at('file'), 'c');
  expect(text('c')).toBe('file');
  new FolderHelper()._rename(at('b'), 'c');
  expect(readdirSync(at(), { recursive: true })).toEqual(['c', 'c/x']);
});

test('the content of each folder is packed beside it', async () => {
  linesOf(FolderLog);
  write({ 'log/a': 'a', 'other/b': 'b' });
  const done = vi.fn();
  // The closing slash must not put the archive inside the folder.
  await new ZipHelper().zip(`${at('log')}/`, done);
  await new ZipHelper().zip(at('other'), done);
  // A missing folder ends without an error and without the callback, hence two calls.
  await new ZipHelper().zip(at('missing'), done);
  expect(done).toHaveBeenCalledTimes(2);
  await decompress(at('log.zip'), at('out'));
  expect(readdirSync(at('out'))).toEqual(['a']);
});
