// What a disk that is full or may not be written does to archives.
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { pack, unpack } from '.';
import { zipOf } from '@test/support/archives';
import { mount, tryToMount, unmountAll } from '@test/support/smallDisk';

const folder = mkdtempSync(join(tmpdir(), 'archives-disk-'));
const disk = join(folder, 'disk');
const reason = tryToMount(disk, 'size=8m');
afterAll(() => {
  unmountAll();
  rmSync(folder, { recursive: true });
});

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
