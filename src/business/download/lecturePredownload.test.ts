import { existsSync } from 'node:fs';
import { expect, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { packagePath } from '@school/services/packages';
import { askedFor, holdBack, newPackage } from '@test/support/courseware';
import { enrol } from '@test/support/units';
import { PreDownload } from './lecturePredownload';
import { sourceManager } from './source-manager';

vi.setConfig({ testTimeout: 30_000 });
const school = await enrol(await startSchool());
const patience = { timeout: 20_000 };

const isCached = (record: object): boolean => existsSync(sourceManager.layOut([record], 1)[0].fullPath);

function start(engine: PreDownload, lessons: unknown): string[] {
  const replies: string[] = [];
  engine.startPreDownload(lessons, ({ id, status }) => replies.push(`${id}: ${status}`));
  return replies;
}

test('each lesson is answered once, in turn, and nothing is unpacked', async () => {
  const [old, code, resource, broken] = await Promise.all([81, 110, 130, 9].map((type) => newPackage(type, {}, 1)));
  school.answer(packagePath(broken), { body: 'other' });
  const replies = start(new PreDownload(), [
    { id: '1', resourceSplitConfig: 1, lecture: [old, old] },
    { id: 2, lecture: [broken] },
    { id: 3, lecture: [{ ...old, sourceType: 80 }] },
    { id: 4, lecture: [{ ...old, resourceSize: 1024 ** 4 }] },
    { id: 5, lecture: [{ ...old, digest: '../x' }] },
    { id: 6, resourceSplitConfig: 1, softwarePackageList: [code], resourcePackageList: [resource], lecture: [broken] },
  ]);
  await expect.poll(() => replies, patience).toEqual(['1: 0', '2: 1', '3: 1', '4: 1', '5: 1', '6: 0']);
  expect([old, code, resource].map(isCached)).toEqual([true, true, true]);
  expect([askedFor(school, old), existsSync(sourceManager.lecturePath)]).toEqual([['static'], false]);
});

test('a new request replaces the old one without a report; a stop is reported, and the lesson goes on', async () => {
  const [dropped, stopped, never] = await Promise.all([81, 81, 81].map((type) => newPackage(type)));
  const releases = [dropped, stopped].map((record) => holdBack(school, record));
  const engine = new PreDownload();
  const first = start(engine, [{ id: 1, lecture: [dropped] }]);
  await school.waitFor(packagePath(dropped));
  const second = start(engine, [
    { id: 2, lecture: [stopped] },
    { id: 3, lecture: [never] },
  ]);
  expect(() => start(engine, 'no list')).toThrow();
  engine.stop();
  for (const release of releases) release();
  await expect.poll(() => isCached(stopped), patience).toBe(true);
  engine.stop();
  expect([first, second]).toEqual([[], ['2: 2', '0: 2']]);
  expect([isCached(dropped), askedFor(school, never)]).toEqual([false, []]);
});
