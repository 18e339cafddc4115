/*
 * Tests both ways of writing a whole file in a real temporary folder, with the renaming of
 * `node:fs` and `node:fs/promises` wrapped so that it fails on demand. A test sets how many
 * renamings fail and which platform the process reports, writes, and looks at what the folder then
 * holds. Both wrappers count down the same number, which is set back to 0 before each test.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, type renameSync, rmSync, statSync } from 'node:fs';
import type { rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';

/** How often the next renaming fails, as it would while a scanner looks at the file. */
const scanner = vi.hoisted(() => ({ looks: 0 }));
const unlessScanned = vi.hoisted(() => <Rename extends (...names: [string, string]) => unknown>(rename: Rename) => {
  return (...names: [string, string]): unknown => {
    // The count drops with each call. With 3, the first three renamings throw and the fourth
    // reaches the file system.
    if (scanner.looks-- > 0) throw Object.assign(new Error('EPERM'), { code: 'EPERM' });
    return rename(...names);
  };
});
vi.mock('node:fs', async (original) => {
  const fs = await original<{ renameSync: typeof renameSync }>();
  return { ...fs, renameSync: unlessScanned(fs.renameSync) };
});
vi.mock('node:fs/promises', async (original) => {
  const fs = await original<{ rename: typeof rename }>();
  return { ...fs, rename: unlessScanned(fs.rename) };
});

// The tests' set-up has already loaded the host's modules with the system's own renaming, so they are loaded again.
vi.resetModules();
const { writeWhole, writeWholeSync } = await import('./writeWhole');

let folder: string;
let path: string;
const onSystem = (platform: string) => vi.spyOn(process, 'platform', 'get').mockReturnValue(platform as never);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'whole-'));
  path = join(folder, 'a.json');
  scanner.looks = 0;
  // Vitest runs a function returned by `beforeEach` after the test.
  return () => {
    vi.restoreAllMocks();
    rmSync(folder, { recursive: true });
  };
});

/**
 * The async wrapper turns what `writeWholeSync` throws into a rejection, so one test body fits
 * both writers.
 */
const writers = [
  ['writeWhole', writeWhole],
  ['writeWholeSync', async (...given: Parameters<typeof writeWholeSync>) => writeWholeSync(...given)],
] as const;

it.each(writers)('%s waits for a scanner, and keeps the rights of the file', async (_, write) => {
  await write(path, 'old', { mode: 0o600 });
  onSystem('win32');
  scanner.looks = 3;
  // No mode is given here, so 0o600 can only come from the file that is replaced.
  await write(path, 'new');
  expect([readFileSync(path, 'utf8'), statSync(path).mode & 0o777]).toEqual(['new', 0o600]);
});

it.each(writers)('%s leaves nothing of a write that fails', async (_, write) => {
  // A folder that is not empty has the name already, so no file can take it.
  mkdirSync(join(path, 'full'), { recursive: true });
  await expect(write(path, 'new')).rejects.toThrow();
  onSystem('linux');
  // On this platform a single refused renaming must already fail the write.
  scanner.looks = 1;
  await expect(write(join(folder, 'b.json'), 'new')).rejects.toThrow('EPERM');
  expect(readdirSync(folder)).toEqual(['a.json']);
});

it('leaves the last of several writes', async () => {
  // All twenty calls start before one is awaited. The last one writes 19.
  await Promise.all(Array.from({ length: 20 }, (_, n) => writeWhole(path, String(n))));
  expect(readFileSync(path, 'utf8')).toBe('19');
});
