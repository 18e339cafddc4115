import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { mountedIn } from './places';

test('each stick that is plugged in is a place, wherever the desktop mounts it', async () => {
  const root = await mkdtemp(join(tmpdir(), 'places-'));
  onTestFinished(() => rm(root, { recursive: true }));
  for (const name of ['media/小满的U盘', 'media/.hidden', 'run/BACKUP'])
    await mkdir(join(root, name), { recursive: true });
  const places = await mountedIn(['media', 'run', 'absent'].map((name) => join(root, name)));
  expect(places).toEqual([
    { name: '小满的U盘', path: join(root, 'media/小满的U盘'), isDrive: true },
    { name: 'BACKUP', path: join(root, 'run/BACKUP'), isDrive: true },
  ]);
});
