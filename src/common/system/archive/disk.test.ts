// What a disk that is full or may not be written does to archives. Needs a disk of its own, which only root may mount.
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { pack, unpack } from '.';
import { zipOf } from '@test/support/archives';

const folder = mkdtempSync(join(tmpdir(), 'archives-disk-'));
const disk = join(folder, 'disk');
const mounted: string[] = [];

function mount(path: string, options: string): void {
  mkdirSync(path, { recursive: true });
  execFileSync('mount', ['-t', 'tmpfs', '-o', options, 'tmpfs', path], { stdio: 'pipe' });
  if (!mounted.includes(path)) mounted.unshift(path);
}

/** Why there is no such disk here, or nothing. */
function mountDisk(): string {
  try {
    mount(disk, 'size=8m');
    return '';
  } catch (error) {
    return `no small disk can be mounted: ${(error as Error).message}`;
  }
}

afterAll(() => {
  // Lazily: after a test that ran out of time the disk is still in use.
  for (const path of mounted) execFileSync('umount', ['-l', path]);
  rmSync(folder, { recursive: true });
});

const reason = mountDisk();

test(
  'a full disk, a read-only one and one that fails halfway leave everything as it was',
  { timeout: 30_000 },
  async ({ skip }) => {
    skip(reason !== '', reason);
    const [out, large, small] = [join(disk, 'out'), join(folder, 'large'), join(folder, 'small.zip')];
    mkdirSync(join(out, 'b'), { recursive: true });
    writeFileSync(join(out, 'a'), 'old');
    writeFileSync(large, randomBytes(9_000_000));
    writeFileSync(small, await zipOf(['a', 'b/x', 'c'].map((name) => ({ name, content: 'new' }))));
    const state = (): unknown => [readdirSync(disk, { recursive: true }).sort(), readFileSync(join(out, 'a'), 'utf8')];
    const before = state();

    for (const kind of ['zip', 'tar', 'gzip'] as const) {
      const archive = join(folder, `large.${kind}`);
      await pack(large, archive, { kind });
      await expect(unpack(archive, out, { kind }), kind).rejects.toMatchObject({ code: 'ENOSPC' });
      await expect(pack(large, join(out, 'a'), { kind }), kind).rejects.toMatchObject({ code: 'ENOSPC' });
    }
    expect(state()).toEqual(before);

    // Its turn comes when "a" has been replaced already.
    mount(join(out, 'b'), 'size=1m');
    await expect(unpack(small, out, { kind: 'zip' })).rejects.toMatchObject({ code: 'EXDEV' });
    expect(state()).toEqual(before);

    mount(disk, 'remount,ro');
    await expect(unpack(small, out, { kind: 'zip' })).rejects.toMatchObject({ code: 'EROFS' });
    await expect(pack(small, join(disk, 'new.zip'), { kind: 'zip' })).rejects.toMatchObject({ code: 'EROFS' });
    expect(state()).toEqual(before);
  },
);
