import { mkdir, mkdtemp, readdir, readFile, rm, truncate, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, onTestFinished } from 'vitest';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import {
  announcement,
  archivePath,
  modulePackage,
  type ModulePackage,
  packageArchive,
} from '@school/services/modulePackages';
import { enrol } from '@test/support/units';
import { PackageDownload } from './packageDownload';
import { PreloadHelper } from './PreloadHelper';

const school = await enrol(await startSchool());
const root = await mkdtemp(join(tmpdir(), 'modules-'));
afterAll(() => rm(root, { recursive: true }));

const version = (name: string, text: string): ModulePackage =>
  modulePackage(name, { 'index.html': text, 'js/main.js': text });

/** Keeps modules in a new folder, and does the work of the download process in the test itself. */
function modules(folder: string) {
  const dest = join(root, folder);
  const download = new PackageDownload({}, 100_000);
  const asked: string[] = [];
  let work: Promise<unknown> = Promise.resolve();
  const helper = new PreloadHelper(
    {},
    (message) => {
      asked.push(message.params.hash);
      work = Promise.all([work, download.run(message).catch(() => {})]);
    },
    dest,
  );
  return {
    helper,
    dest,
    asked,
    /** Lets the school announce these modules, and waits until the client has acted on it. */
    announce: async (packages: ModulePackage[], archive?: Answer): Promise<void> => {
      const undo = packages.map((one) => school.answer(archivePath(one), archive ?? { body: packageArchive(one) }));
      undo.push(school.answer('/talvik', announcement(packages)));
      await helper._request();
      await work;
      for (const one of undo) one();
    },
    onDisk: async (name: string) => (await readdir(join(dest, name)).catch(() => [])).sort(),
  };
}

it('fetches each version once and keeps two, the announced one among them', async () => {
  const { helper, announce, onDisk, asked, dest } = modules('versions');
  // Sorted by name, the last version would come first.
  const [one, two, three] = ['a', 'b', 'c']
    .map((text) => version('room', text))
    .sort((a, b) => (a.hash < b.hash ? 1 : -1));
  await announce([one]);
  await announce([one]);
  expect(asked).toEqual([one.hash]);
  const page = `${dest}/room/${one.hash}/index.html`;
  expect(await helper.query('room')).toEqual({ root: `${dest}/room/${one.hash}`, cacheList: [page] });

  await announce([two]);
  await announce([three]);
  expect(await helper.query('room')).toMatchObject({
    root: `${dest}/room/${three.hash}`,
    cacheList: [expect.anything()],
  });
  await expect.poll(() => onDisk('room')).toEqual([two.hash, three.hash].sort());
  // The school goes back to a version that has been removed.
  await announce([one]);
  expect(asked).toEqual([one, two, three, one].map(({ hash }) => hash));
  expect(await helper.query('other')).toEqual({ root: `${dest}/other/`, cacheList: [] });
});

it('follows a package to other hosts, but not over plain http', async () => {
  const { announce, onDisk } = modules('moved');
  const [one, two] = ['one', 'two'].map((text) => version('moved', text));
  const place = school.url('elsewhere', '/packages');
  for (const [module, location] of [
    [one, `${place}/one`],
    [two, `${place.replace('https:', 'http:')}/two`],
  ] as const) {
    onTestFinished(school.answer(new URL(location).pathname, { body: packageArchive(module) }));
    await announce([module], { status: 302, headers: { location } });
  }
  expect(await onDisk('moved')).toEqual([one.hash]);
});

it.each<[what: string, archive: (module: ModulePackage) => Answer]>([
  ['that is cut off', (module) => ({ body: packageArchive(module).subarray(0, 700) })],
  ['whose connection breaks', (module) => ({ body: packageArchive(module), cut: true })],
  ['that is missing', (module) => ({ status: 404, body: packageArchive(module) })],
  ['that is too large', ({ name }) => ({ body: packageArchive(version(name, 'x'.repeat(100_000))) })],
  ['that is none', () => ({ body: 'x'.repeat(2000) })],
  ['of another module', () => ({ body: packageArchive(version('elsewhere', 'x')) })],
  ['that writes elsewhere', ({ name }) => ({ body: packageArchive({ name: `${name}/../../out`, files: { a: 'x' } }) })],
])('a package %s leaves everything as it was', async (what, archive) => {
  const { helper, announce, onDisk, dest } = modules(what);
  const [good, bad] = ['good', 'bad'].map((text) => version(`module-${what.replaceAll(' ', '-')}`, text));
  await announce([good]);
  await announce([bad], archive(bad));
  expect(await helper.query(bad.name)).toEqual({ root: `${dest}/${bad.name}/${bad.hash}`, cacheList: [] });
  expect(await onDisk(good.name)).toEqual([good.hash]);
  expect(await onDisk('.')).toEqual([good.name, `${good.name}.tar`, 'prefix.json'].sort());
});

it('tries a package again with growing pauses, until it comes', async () => {
  const { announce, asked, onDisk } = modules('repeated');
  const one = version('late', 'text');
  const tries = [];
  for (let requests = 0; requests < 8; requests++) {
    await announce([one], { status: 503 });
    tries.push(asked.length);
  }
  expect(tries).toEqual([1, 2, 2, 3, 3, 3, 3, 4]);
  for (let requests = 0; requests < 8; requests++) await announce([one]);
  expect([await onDisk('late'), asked.length]).toEqual([[one.hash], 5]);
});

it('does not begin a package again that is still on its way', async () => {
  const one = version('slow', 'text');
  let requests = 0;
  onTestFinished(
    school.answer(archivePath(one), async () => {
      requests++;
      await new Promise((done) => setTimeout(done, 50));
      return { body: packageArchive(one) };
    }),
  );
  const tarURL = `https://static.korvani.test${archivePath(one)}`;
  const message = {
    type: 'all',
    params: { tarURL, dest: join(root, 'slow'), filename: one.name, hash: one.hash },
  } as const;
  const download = new PackageDownload();
  await Promise.all([download.run(message), download.run(message)]);
  expect([requests, await readdir(join(root, 'slow'))]).toEqual([1, ['slow', 'slow.tar']]);
});

it.each<[what: string, damage: (version: string) => Promise<unknown>]>([
  ['whose files are empty', (folder) => truncate(join(folder, 'js/main.js'))],
  ['whose files hold only zeros', (folder) => writeFile(join(folder, 'js/main.js'), Buffer.alloc(4))],
  ['whose folder is empty', (folder) => rm(folder, { recursive: true }).then(() => mkdir(folder))],
  ['that an older client has unpacked', (folder) => rm(join(folder, '.files.json'))],
])('a version %s is fetched anew, once', async (what, damage) => {
  const { helper, announce, asked, dest } = modules(what);
  const one = version(`module-${what.replaceAll(' ', '-')}`, 'text');
  const { name, hash } = one;
  const params = { tarURL: `https://static.korvani.test${archivePath(one)}`, dest, filename: name, hash };
  const undo = school.answer(archivePath(one), { body: packageArchive(one) });
  await new PackageDownload().run({ type: 'all', params });
  undo();
  await damage(join(dest, name, hash));
  await announce([one]);
  await announce([one]);
  const { root: folder, cacheList } = await helper.query(name);
  expect([asked, cacheList]).toEqual([[hash], [`${folder}/index.html`]]);
  expect(await readFile(join(folder, 'js/main.js'), 'utf8')).toBe('text');
});

it('writes where modules lie, the most important first, and refuses a path as a name', async () => {
  const { announce, dest, asked } = modules('prefix');
  const [first, second] = ['first', 'second'].map((name) => version(name, 'x'));
  const climbing = { ...version('../../out', 'x'), hash: 'x' };
  await announce([first, second, climbing, { ...version('third', 'x'), hash: '../..' }]);
  const prefix = JSON.parse(await readFile(join(dest, 'prefix.json'), 'utf8')) as object;
  expect(Object.keys(prefix)).toEqual(['host', 'prefix_path', 'third', 'second', 'first']);
  expect(prefix).toMatchObject({ prefix_path: '/static/hy', first: { routes: ['/first/index.html'] } });
  expect(asked).toEqual([second.hash, first.hash]);
});

it('passes over what makes no sense in an answer', async () => {
  const { helper, dest } = modules('senseless');
  const entries = [
    null,
    5,
    { name: 'bare', resources: null, routes: null },
    { name: 'good', routes: ['/good/a.html'] },
  ];
  const undo = school.answer('/talvik', { body: { data: { prefix_path: '/fe', modules: entries } } });
  await helper._request();
  undo();
  const prefix = JSON.parse(await readFile(join(dest, 'prefix.json'), 'utf8')) as object;
  expect(prefix).toMatchObject({ bare: { routes: [] }, good: { routes: ['/good/a.html'] } });
});

it('removes what has not changed for long, once all modules together have grown large', async () => {
  const { helper, dest, onDisk } = modules('old');
  const day = 86_400_000;
  const put = async (name: string, days: number, size: number): Promise<void> => {
    await mkdir(join(dest, name), { recursive: true });
    await writeFile(join(dest, name, 'file'), '');
    await truncate(join(dest, name, 'file'), size);
    const time = new Date(Date.now() - days * day);
    await utimes(join(dest, name), time, time);
  };
  await put('old', 15.1, 1);
  await put('recent', 14.9, 200 * 1024 * 1024 - 1);
  await helper._clear();
  expect(await onDisk('.')).toEqual(['old', 'recent']);
  await put('new', 0, 1);
  await helper._clear();
  expect(await onDisk('.')).toEqual(['new', 'recent']);
});
