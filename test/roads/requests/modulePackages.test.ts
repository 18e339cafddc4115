import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { matches } from '@school/answers';
import type { School } from '@school/server';
import {
  announcement,
  archivePath,
  MODULE_PREFIX,
  modulePackage,
  packageArchive,
  packageRoutes,
  type ModulePackage,
} from '@school/services/modulePackages';
import { startClient, type Client } from '@test/support/client';
import { testFolder } from '@test/support/tracks';
import { startTrialSchool } from '@test/support/trial/school';
import { openPage, type TestPage } from './page';

// Both tests start a client, and wait for what it does after the home page was loaded.
vi.setConfig({ testTimeout: 120_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
  const talvik = { open: true, modules: [], uid: [] };
  const val = JSON.stringify({ pcvelkinora: { talvik } });
  school.answer('/sarrow/object/get', { body: { errNo: 0, data: { val } } });
});
afterAll(() => school.close());

const square = '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>';

const room = (version: string): ModulePackage =>
  modulePackage('room', {
    'index.html': `<!doctype html><link rel="stylesheet" href="css/main.css"><img src="img/page.svg?v=1">
      <script type="module" src="js/main.js"></script><p>text</p>`,
    'js/main.js': `import { version } from './parts/version.js'; window.version = version;`,
    'js/parts/version.js': `export const version = '${version}';`,
    'css/main.css': `@import './more.css'; @font-face { font-family: room; src: url(../fonts/room.woff2) }
      p { font-family: room; background: url(../img/ground.svg) }`,
    'css/more.css': 'p { color: rgb(1, 2, 3) }',
    'fonts/room.woff2': 'a font',
    'img/page.svg': square,
    'img/ground.svg': square,
  });

/** Makes the school offer this version of the module, as a package and online. */
function publish(module: ModulePackage): void {
  for (const route of packageRoutes(module)) {
    school.answer(
      (request) => matches(route, request),
      (request) => route.answer(request),
    );
  }
  school.answer('/talvik/modules', announcement([module]));
}

const [good, damaged] = ['one', 'two'].map(room);
const dataDir = await testFolder();

const onDisk = async (folder: string): Promise<string[]> =>
  (await readdir(join(dataDir, 'appData/korvani/preload', folder)).catch(() => [])).sort();

/** The names of all files that the page has loaded. */
const loaded = `performance.getEntriesByType('resource')
  .filter(({ responseStatus }) => responseStatus === 200).map(({ name }) => name.split('/').at(-1)).sort()`;

const start = (): Promise<Client> => startClient({ school, dataDir, runtime: { talvikAppId: 'pcvelkinora' } });

/** Reloads the page, and returns which files of the module it has requested from the school. */
async function askedByReload(page: TestPage): Promise<string[]> {
  school.requests.length = 0;
  await page.reload();
  const paths = school.requests.map(({ path }) => path).filter((path) => path.startsWith(MODULE_PREFIX));
  return paths.map((path) => path.slice(MODULE_PREFIX.length));
}

const openRoom = (client: Client): Promise<TestPage> =>
  openPage(client, school, school.url('static', `${MODULE_PREFIX}/room/index.html`));

test('a page gets its module from the disk', async () => {
  publish(good);
  const client = await start();
  expect((await school.waitFor('/talvik/modules', 60_000)).url).toMatch(/\?appId=pcvelkinora&osType=android$/);
  await client.waitFor(async () => (await onDisk('room')).includes(good.hash));
  const page = await openRoom(client);
  await client.waitFor(async () => (await askedByReload(page)).join() === '/room/index.html', 30_000);
  const files = ['ground.svg', 'main.css', 'main.js', 'more.css', 'page.svg?v=1', 'room.woff2', 'version.js'];
  expect(await page.run(loaded)).toEqual(files);
  const seen = await page.run('[version, getComputedStyle(document.querySelector("p")).color]');
  expect(seen).toEqual(['one', 'rgb(1, 2, 3)']);
});

test('a damaged version does not replace a good one, and the page works', async () => {
  publish(damaged);
  school.answer(archivePath(damaged), { body: packageArchive(damaged).subarray(0, 5000) });
  const client = await start();
  await client.waitFor(() => client.output.split('文件解压失败').length > 4, 60_000);
  const page = await openRoom(client);
  expect(await page.run('version')).toBe('two');
  await expect.poll(() => onDisk('')).toEqual(['prefix.json', 'room', 'room.tar']);
  expect(await onDisk('room')).toEqual([good.hash]);
});
