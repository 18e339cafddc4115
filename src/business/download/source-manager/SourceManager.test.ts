/*
 * Checks where packages are placed, which containers a room reports, and how AI packages are
 * deciphered. Most tests only compare computed paths, while the last one writes real files under
 * the lecture folder. A new manager before each test starts with no recorded rooms or layouts.
 * Container tests go through `finish`, which lays packages out and then records them as
 * downloaded.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { enciphered } from '@test/support/courseware';
import { type LayoutOptions, type ResourceItem, SourceManager, type ZipDoneRecord } from '.';
import { findSourceFromCode } from './sourceHandle';

let manager: SourceManager;
beforeEach(() => void (manager = new SourceManager()));

const split = { reSourceSplit: true, hdSourceCopy: false };
const whole = { reSourceSplit: false, hdSourceCopy: true };
const item = (sourceType: number): ResourceItem => ({ sourceType, digest: 'd', url: 'u', tid: 5 });
const inRoom = (path: string, id = 7): string => join(manager.lecturePath, `${id}`, path);

/** Makes records as if these packages of a room had been downloaded. */
function finish(types: number[], options: LayoutOptions, id: number | string = 7): void {
  const records = manager
    .formatSourceData(types.map(item), id, options)
    .map((zip) => ({ ...zip, ...zip.extData, unzipPath: zip.targetUnzipPath }) as unknown as ZipDoneRecord);
  // `formatSourceData` must run first, because this call reads the layout that it has stored for
  // the room.
  manager.cacheSourceTypePath(records, id);
}

// With `split`, the tid 5 names the folder of a resource package, the room's id 7 that of HD
// packages, and the digest the others. In the code ranges, resources lie 20 above their container,
// so 111 gives 131.
test.each([
  [2, 'H5SOURCE', undefined, '', '2/5'],
  [25, 'HD', undefined, '', 'HD_7/'],
  [81, 'COCOS', 2, 'courseContainer', '81_d'],
  [106, 'CONTAINER_SHULT_GRID', 106, 'shultContainer', '106_d'],
  [111, 'CONTAINER_VELK_SCRATCH', 131, 'CODE_111', '111_d'],
  [150, 'SOURCE', undefined, '', '150/5'],
  [200, 'HD2', undefined, '', 'HD_7/'],
  [419, 'VELK_CODE', 439, 'CODE_419', '419_d'],
  [420, 'VELK_SOURCE', undefined, '', '420/5'],
  [500, 'CONTAINER_COLLAGE', 520, 'collageContainer', '500_d'],
  [600, 'common', undefined, '', '600_d'],
])('type %i is %s', (type, name, pair, container, splitFolder) => {
  const [zip] = manager.layOut([item(type)], 7, split);
  expect(zip.extData.sourceTypeName).toBe(name);
  expect([findSourceFromCode(type), manager.queryContainerNameByType(type)]).toEqual([pair, container]);
  expect([zip.fullPath, zip.targetUnzipPath]).toEqual([join(manager.zipPath, `${type}/d.zip`), inRoom(splitFolder)]);
  expect(manager.layOut([item(type)], 7, whole)[0].targetUnzipPath).toBe(inRoom(`${type}_d`));
});

// `constructor` must not be found through the prototype of the name table, and `CODE_` has no
// digits to read.
test.each([
  ['UI_CONFIG', 9],
  ['CODE_115', 115],
  ['SOURCE_130', 130],
  ['CODE_', undefined],
  ['constructor', undefined],
])('the name %s is that of type %s', (alias, type) => {
  expect(manager.querySourceTypeByAlias(alias)).toBe(type);
});

test('mirrors take the place of the address, and types of other clients are left out', () => {
  const list = [
    { ...item(9), cdnUrlList: [] },
    { ...item(9), cdnUrlList: [{ url: '' }] },
    { ...item(9), cdnUrlList: [{ url: 'a' }, {}, 'b'] },
    item(80),
    { ...item(9), sourceType: '107' },
  ];
  // Types 80 and '107' drop out, the latter because its text becomes a number before the check.
  // Empty mirrors are discarded, so the first two entries fall back to `u`.
  expect(manager.layOut(list, 7).map(({ url }) => url)).toEqual([['u'], ['u'], ['a', 'b']]);
  // Some services write lists as records.
  const written = { 1: { ...item(9), cdnUrlList: { 2: 'a', 5: 'b' } } };
  expect(manager.layOut(written, 7).map(({ url }) => url)).toEqual([['a', 'b']]);
});

test.each([
  ['a digest', { digest: '../../x' }, 7],
  ['a tid', { tid: '..' }, 7],
  ['a room', {}, '..\\..'],
  ['a missing room', {}, ''],
])('%s that is no plain name gets no place', (_name, fields, id) => {
  // Type 2 with `split` matters for the tid, which only then names the folder. With `whole`, the
  // digest would take its place.
  const [zip] = manager.layOut([{ ...item(2), ...fields }], id, split);
  expect(zip).toMatchObject({ isRefused: true, fullPath: '', targetUnzipPath: '' });
});

test('containers find their resources, each room by its own options', () => {
  finish([115, 81, 9, 110, 25], split);
  // The text '7' means the same room as the number 7, so these records join the earlier ones. Type
  // 130 holds the resources of 110.
  finish([130, 106], split, '7');
  finish([81, 2], whole, 8);
  // Skins and lessons ahead of a class use `layOut`, which must not change the layout of the room.
  manager.layOut([item(11)], 7, whole);
  // Type 2 is not recorded, so 81 gets its future folder, and 115 gets the room's folder because
  // 135 is absent. Types 9 and 130 are no containers. Integer keys run in ascending order, which
  // sorts the result.
  expect(manager.getNowRuntimeContainerConf(7)).toMatchObject([
    { path: inRoom('81_d'), resourcePath: inRoom('2/'), HDSourcePath: inRoom('HD_7/'), hdSourceCopy: false },
    { path: inRoom('106_d'), resourcePath: inRoom('106_d') },
    { containerName: 'velkContainer', resourcePath: inRoom('/') },
    { containerName: 'CODE_115', resourcePath: inRoom('/'), resourceSplitConfig: true },
  ]);
  expect(manager.getNowRuntimeContainerConf('8')).toEqual([
    {
      path: inRoom('81_d', 8),
      resourcePath: inRoom('2_d', 8),
      sourceType: 81,
      sourceTypeName: 'COCOS',
      containerName: 'courseContainer',
      hdSourceCopy: true,
      resourceSplitConfig: false,
    },
  ]);
  expect(manager.getNowRuntimeContainerConf(9)).toEqual([]);
});

test('the texts at the top of an AI package are deciphered, and the first entry decides the answer', async () => {
  const folder = inRoom('5_d');
  const files = { 'a.txt': enciphered('甲'), 'b.json': 'plain', 'c.png': enciphered('c'), 'd/e.txt': enciphered('e') };
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), content);
  }
  const contents = () => Object.keys(files).map((name) => readFileSync(join(folder, name)));
  // `b.json` cannot be deciphered and keeps its content, the `.png` name does not match, and the
  // folder `d` is not entered.
  const expected = Object.values({ ...files, 'a.txt': '甲' }).map((content) => Buffer.from(content));
  expect([await manager.decryptAISource(folder), contents()]).toEqual(['success', expected]);
  // `a.txt` is plain text by now, so deciphering it fails, and as the first entry it decides the
  // answer.
  expect([await manager.decryptAISource(folder), contents()]).toEqual(['failed', expected]);
  const missing = inRoom('missing');
  expect([await manager.decryptAISource(missing), await manager.handleAISource(missing)]).toEqual(['failed', false]);
});
