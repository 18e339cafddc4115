import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { localData } from '@/data/localData';
import { getThemeFileById, getThemePath } from './themeLookup';

const around = mkdtempSync(join(tmpdir(), 'skin-'));
const folder = join(around, 'skin');
mkdirSync(folder);
afterAll(() => rmSync(around, { recursive: true, force: true }));

it('finds the folder of a skin', () => {
  expect(getThemePath(11, 7)).toBe('');
  localData.set('PC_THEME_CONFIG', { 7: { 11: folder } });
  expect([getThemePath(11, 7), getThemePath(12, 7), getThemePath(11, 8)]).toEqual([folder, undefined, '']);
});

it('finds files of a skin by their name without extension', async () => {
  mkdirSync(join(folder, 'deep/button'), { recursive: true });
  writeFileSync(join(folder, 'deep/button.v2.png'), '');
  writeFileSync(join(folder, 'deep/colours.JSON'), '{"a":1}');
  writeFileSync(join(folder, 'broken.json'), '{');
  localData.set('PC_THEME_CONFIG', { 7: { 11: folder, 12: join(folder, 'missing') } });
  const find = (name: string, type = 11, id = 7) => getThemeFileById(name, type, id);
  expect(await find('button.v2')).toBe(join(folder, 'deep/button.v2.png'));
  expect(await find('colours')).toEqual({ a: 1 });
  for (const nothing of [find('button'), find('broken'), find('colours', 12), find('colours', 11, 8)]) {
    expect(await nothing).toBeUndefined();
  }
});

it('gives a page the pictures that lie beside an animation, but no other files', async () => {
  mkdirSync(join(folder, 'anim/images'), { recursive: true });
  writeFileSync(join(folder, 'anim/images/图 1#.png'), 'png');
  writeFileSync(join(folder, '../outside.png'), 'secret');
  const kept = [
    { id: 'parts', layers: [] },
    { u: '', p: 'data:image/png;base64,AA==', e: 1 },
    { u: 'https://pictures.test/', p: 'a.png' },
    { u: 'images/', p: 'missing.png' },
    { u: '../../', p: 'outside.png' },
  ];
  const assets = [{ id: 'image_0', w: 4, u: 'images/', p: '图 1#.png', e: 0 }, ...kept];
  writeFileSync(join(folder, 'anim/hooray.json'), JSON.stringify({ layers: [], assets }));
  localData.set('PC_THEME_CONFIG', { 7: { 11: folder } });
  const embedded = { id: 'image_0', w: 4, u: '', p: 'data:image/png;base64,cG5n', e: 1 };
  expect(await getThemeFileById('hooray', 11, 7)).toEqual({ layers: [], assets: [embedded, ...kept] });
});
