/*
 * Runs theme downloads against a test school and compares the skin folders recorded under
 * `PC_THEME_CONFIG`. The school serves all tests here, while the record is reset before each one.
 * Requests are counted per package, which shows whether a skin was fetched once or not at all.
 */
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { localData } from '@/data/localData';
import { startSchool } from '@school/server';
import { packagePath, type PackageRecord } from '@school/services/packages';
import { askedFor, holdBack, newPackage } from '@test/support/courseware';
import { enrol } from '@test/support/units';
import { sourceManager } from './source-manager';
import { downloadTheme, downloadThemeV2 } from './theme';

vi.setConfig({ testTimeout: 30_000 });
const school = await enrol(await startSchool());

/**
 * Lesson 1 has an old entry that a successful run must replace, and lesson 9 one that must
 * survive.
 */
const before = { 1: { 12: 'earlier' }, 9: { 11: 'its own' } };
beforeEach(() => void localData.set('PC_THEME_CONFIG', before));
afterEach(() => void vi.useRealTimers());

const recorded = (): unknown => localData.get('PC_THEME_CONFIG');
const folderOf = (id: number, { sourceType, digest }: PackageRecord): string =>
  join(sourceManager.lecturePath, `${id}/${sourceType}_${digest}`);

test("a lesson's record is replaced, and a missing skin is an empty text", async () => {
  const skin = await newPackage(11);
  await downloadTheme([skin, skin], 1);
  expect(recorded()).toEqual({ ...before, 1: { 11: folderOf(1, skin), 12: '' } });
});

test('rooms that share a skin each get it, from one request', async () => {
  const [shared, own] = await Promise.all([newPackage(11), newPackage(12)]);
  await downloadThemeV2([
    { sourceList: [shared], liveRoomIdList: [1, 3] },
    { sourceList: [shared, own], liveRoomIdList: [2] },
  ]);
  const skins = { 1: { 11: folderOf(1, shared) }, 2: { 11: folderOf(2, shared), 12: folderOf(2, own) } };
  expect([recorded(), askedFor(school, shared)]).toEqual([{ ...before, ...skins }, ['static']]);
});

test('a run with a bad id, a skin that fails, or one that takes a minute records nothing', async () => {
  const [fine, broken, slow] = await Promise.all([11, 12, 12].map((type) => newPackage(type)));
  await Promise.all([downloadTheme([fine], '../..'), downloadTheme([fine])]);
  expect(askedFor(school, fine)).toEqual([]);
  school.answer(packagePath(broken), { body: 'other' });
  // `fine` can be fetched, but the failure of `broken` must keep it out of the record as well.
  await downloadTheme([fine, broken], 1);

  const release = holdBack(school, slow);
  // The clock is replaced before the download starts, so that its time limit runs on the fake one.
  // Only these two functions are faked.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const over = downloadThemeV2([{ sourceList: [slow], liveRoomIdList: [1] }]);
  await school.waitFor(packagePath(slow));
  // The minute passes while the answer is still held back. Releasing it afterwards shows that a
  // late skin changes nothing.
  vi.advanceTimersByTime(60_000).useRealTimers();
  release();
  await over;
  expect([recorded(), askedFor(school, slow)]).toEqual([before, ['static']]);
});
