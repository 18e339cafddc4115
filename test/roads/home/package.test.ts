// The home application as a module package. Its scripts and styles come from the disk as soon as the client has them.
import { readdir, truncate } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { matches } from '@school/answers';
import { startSchool } from '@school/server';
import { home } from '@school/services/home';
import { MODULE_PREFIX } from '@school/services/modulePackages';
import { install } from '@test/support/client';
import { patience, schoolOfFile } from '@test/support/home';
import { startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile(startSchool);

// With this id, pupils get packages from their first start on.
const runtime = { talvikAppId: 'pcvelkinora' };
const val = JSON.stringify({ pcvelkinora: { talvik: { open: true } } });
school.answer('/sarrow/object/get', { body: { errNo: 0, data: { val } } });

const filesAsked: string[] = [];

// The browser must not cache the files, or they would seem to come from the package.
school.answer(
  ({ path }) => path.startsWith(MODULE_PREFIX),
  async (request) => {
    filesAsked.push(request.path);
    const file = await home.find((route) => matches(route, request))!.answer(request);
    return { ...file, headers: { ...file.headers, 'cache-control': 'no-store' } };
  },
);

const loadStyleAgain = `new Promise((done) => {
  const link = document.querySelector('[rel=stylesheet]').cloneNode();
  link.href += '?' + Date.now();
  link.onload = () => done(link.remove());
  document.head.append(link);
})`;

test.for([
  { how: 'is shipped with the client', downloads: 0 },
  { how: 'replaces an emptied one', downloads: 1 },
])('a package that $how serves the pages that are opened afterwards', async ({ downloads }) => {
  const program = await install(school);
  const shipped = join(program.folder, 'resources/app/preload');
  for (const file of downloads ? await readdir(shipped, { recursive: true, withFileTypes: true }) : []) {
    if (/\.(js|css|html)$/.test(file.name)) await truncate(join(file.parentPath, file.name));
  }
  const app = await startHomeApp(school, { program, runtime });
  await app.client.waitFor(async () => {
    filesAsked.length = 0;
    await app.run(loadStyleAgain);
    return filesAsked.length === 0;
  }, patience);

  // A second copy of the application's modules would have its own store, in which nobody is signed in.
  await app.emptyJournal();
  await app.person.clicks({ role: 'tab', name: '学习' });
  await app.person.sees('去上课');
  expect(await app.journal('GetAppInfo')).toEqual([]);
  await app.reload('/study-center');
  await app.person.sees('去上课');
  expect(filesAsked).toEqual([]);
  expect(school.requests.filter(({ path }) => path.endsWith('.tar'))).toHaveLength(downloads);
});
