/*
 * Tests the line writer and the folder operations of `FileBase` on real files below one temporary
 * folder, which is removed at the end. The tests share that folder, so their paths must not clash.
 * Writers open in the background: a test waits for `opened`, and polls for content because closing
 * a stream does not wait for the disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { APP_HOME_PATH } from '@/config/paths';
import { FileBase } from './FileBase';

const root = mkdtempSync(join(tmpdir(), 'text-file-'));
afterAll(() => rmSync(root, { recursive: true }));
const at = (path: string): string => join(root, path);

test('the latest lines wait for the file, and go out with the next one', async () => {
  const writer = new FileBase(at('new/lines.txt'), { flags: 'w' });
  writer.fileReadyCb = vi.fn();
  for (let line = 1; line <= 200; line++) writer.stroeMessage(String(line));
  await writer.opened;
  expect(writer.fileReadyCb).toHaveBeenCalledOnce();
  writer.stroeMessage('201');
  writer.streamClose();
  const lines = Array.from({ length: 149 }, (_, index) => `${53 + index}\n`).join('');
  await expect.poll(() => readFileSync(at('new/lines.txt'), 'utf8')).toBe(lines);

  // The flag `w` would empty the file, but the writer's own `a+` overrides it, so the earlier
  // lines survive.
  const next = new FileBase(at('new/lines.txt'), { flags: 'w' });
  next.stroeMessage('more');
  await next.opened;
  next.stroeMessage('not this', true);
  next.streamClose();
  await expect.poll(() => readFileSync(at('new/lines.txt'), 'utf8')).toBe(`${lines}more\n`);
});

// No extension, or two missing folder levels, fails before an attempt is counted. In the last case
// the parent is a file, so opening fails each time: the count goes 2, 4, 6, and 6 exceeds the
// limit of 5.
test.each([
  ['plain', undefined],
  ['two/deep/lines.txt', undefined],
  ['file/lines.txt', 6],
])('a writer of %s gives up', async (path, count) => {
  writeFileSync(at('file'), '');
  const writer = new FileBase(at(path));
  await writer.opened;
  expect([writer.fileReady, FileBase.trytimes.get(at(path))]).toEqual([false, count]);
});

test('folders are made, copied and emptied, and no failure reaches the caller', async () => {
  expect(await FileBase.JudgeAndReturnAnExitPath(`${root}/a//b/c`)).toBe(at('a/b/c'));
  for (const name of ['a/1', 'a/b/2', 'a/z']) writeFileSync(at(name), name);
  expect(await FileBase.JudgeAndReturnAnExitPath(at('a/1/under'))).toBe('');

  // A folder where the file `z` should go makes that one copy fail, while the other entries must
  // still arrive.
  mkdirSync(at('copy/z'), { recursive: true });
  const complaint = vi.spyOn(console, 'error');
  await FileBase.copyDirToAnotherDir(at('a'), at('copy'), true);
  expect(complaint).toHaveBeenLastCalledWith('下课状态拷贝z出问题');
  expect(readdirSync(at('copy'), { recursive: true }).sort()).toEqual(['1', 'b', 'b/2', 'b/c', 'z']);

  // The missing file comes first to show that its failure does not keep `a/1` from being deleted.
  await FileBase.dropFiles([at('a/missing'), at('a/1')]);
  expect(readdirSync(at('a'))).toEqual(['b', 'z']);
  await FileBase.emptyDir(at('a'), false);
  await FileBase.emptyDir(at('copy'));
  // The home folder has to exist beforehand, or the last check could not show that `emptyDir` left
  // it standing.
  mkdirSync(APP_HOME_PATH, { recursive: true });
  await FileBase.emptyDir(APP_HOME_PATH);
  expect([readdirSync(at('a')), existsSync(at('copy')), existsSync(APP_HOME_PATH)]).toEqual([[], false, true]);
});
