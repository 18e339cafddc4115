/*
 * Drives `removeUnused` against real folders on the disk. Four rooms are filled through
 * `BatchTaskRunner`, then time passes, either by setting file times back or by moving `Date.now`,
 * and the folders that are left are compared. The steps build on each other: each one starts from
 * the disk, the times and the theme record that the step before has left.
 */
import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { localData } from '@/data/localData';
import { startSchool } from '@school/server';
import { newPackage } from '@test/support/courseware';
import { enrol } from '@test/support/units';
import { BatchTaskRunner } from './batchTask';
import { type LayoutOptions, sourceManager } from './source-manager';
import { removeUnused } from './unused';

const school = await enrol(await startSchool());

const { cacheRootPath: root } = sourceManager;
const pathsIn = (folder: string): string[] => readdirSync(join(root, folder)).sort();

/** Makes all that is on the disk older. */
function age(days: number): void {
  const time = new Date(Date.now() - days * 86_400_000);
  for (const path of readdirSync(root, { recursive: true, encoding: 'utf8' })) utimesSync(join(root, path), time, time);
}

test('what no class has used for 60 days is removed, but not what belongs to kept lessons', async () => {
  const [shared, page, picture, other] = [
    await newPackage(81),
    await newPackage(2, {}, 5),
    await newPackage(25, { 'art/a.png': 'picture' }, 6),
    await newPackage(81),
  ];
  /** Each layout puts the packages into other folders of the room. */
  const rooms: [id: number, list: object[], layout: LayoutOptions][] = [
    [1, [shared], {}],
    [2, [page], { reSourceSplit: true }],
    [3, [picture], { hdSourceCopy: false }],
    [4, [other], {}],
  ];
  const takeClass = async ([id, list, layout]: (typeof rooms)[number]): Promise<void> => {
    const runner = new BatchTaskRunner({ list: sourceManager.layOut(list, id, layout) }, {});
    await runner.start();
  };
  for (const room of rooms) await takeClass(room);
  const skin = join(root, 'lecture/THEME_ROOM/11_d/config.json');
  mkdirSync(dirname(skin), { recursive: true });
  writeFileSync(skin, '{}');
  // Rooms 3 and 4 both have an entry for skin 11, so the test can tell whether only the entry of
  // the removed room goes.
  localData.set('PC_THEME_CONFIG', { 3: { 11: 'used' }, 4: { 11: 'old' } });

  age(59);
  await removeUnused();
  expect(pathsIn('lecture')).toEqual(['1', '2', '3', '4', 'THEME_ROOM']);

  const before = school.requests.length;
  // Taking the class again must renew the times of the rooms and their zips without a download.
  for (const room of rooms.slice(0, 3)) await takeClass(room);
  expect(school.requests).toHaveLength(before);
  // Two days later, only the last room has waited for too long.
  const { now } = Date;
  // Room 4 is now 59 + 2 = 61 days old, the other three 2 days.
  Date.now = () => now() + 2 * 86_400_000;
  await removeUnused().finally(() => (Date.now = now));
  expect(pathsIn('lecture')).toEqual(['1', '2', '3', 'THEME_ROOM']);
  // Both packages of type 81 lie in one folder, so zips are judged one by one.
  expect(pathsIn('download/81')).toEqual([`${shared.digest}.zip`]);
  expect([pathsIn('download/2'), pathsIn('download/25')]).toEqual([[`${page.digest}.zip`], [`${picture.digest}.zip`]]);
  expect(localData.get('PC_THEME_CONFIG')).toEqual({ 3: { 11: 'used' } });

  age(61);
  await removeUnused();
  expect([pathsIn('lecture'), pathsIn('download/81')]).toEqual([['THEME_ROOM'], []]);
});
