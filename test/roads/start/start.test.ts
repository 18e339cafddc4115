import { exec } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test, vi } from 'vitest';
import { publicHosts } from '@school/names';
import { startClient } from '@test/support/client';
import { clientPath } from '@test/support/clientSystem';
import { homeWindow, localFolder, ownFolder, patience, schoolOfFile } from '@test/support/home';
import { pixel } from '@test/support/pictures';
import { testFolder } from '@test/support/tracks';
import { isWindows } from '@test/support/windows/client';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

const isHome = { path: '/home' };

const homePage = `<!doctype html><meta charset="utf-8"><title>Home</title>
<embed id="player">
<script>
  window.firstSeenId = window.ele_winId;
  window.told = [];
  document.getElementById('player').postMessage = (text) => told.push(JSON.parse(text));
</script>`;

test('the launch window is shown until the home page has loaded', async () => {
  const dataDir = await testFolder();
  await mkdir(ownFolder({ dataDir }), { recursive: true });
  const store = join(ownFolder({ dataDir }), 'config.json');
  const installer = join(ownFolder({ dataDir }), 'Update1.exe');
  await writeFile(installer, '');
  const earlier = { GRAY_CONFIG: { ENABLE_AI: 0, ofAnEarlierRun: 1 }, upDateExeName: clientPath(installer) };
  await writeFile(store, JSON.stringify(earlier));
  let answerHome = (): void => {};
  const mayAnswer = new Promise<void>((done) => (answerHome = done));
  const restore = school.answer(isHome, () => mayAnswer.then(() => ({ body: homePage })));
  const client = await startClient({
    school,
    dataDir,
    runtime: { tips: 1, launchWindowSize: { width: 980, height: 600 } },
  });

  const launch = await client.waitFor(async () => (await client.windows())[0], patience);
  await client.waitFor(async () => pixel(await client.picture(launch.id), 480, 590) === '#b3d9cc', patience);
  const seen = (await client.windows()).filter(({ visible }) => visible);
  expect(seen).toMatchObject([{ id: launch.id, bounds: { width: 980, height: 600 } }]);
  // The switches of an earlier run were removed, and the new ones have not been requested yet.
  const { GRAY_CONFIG } = JSON.parse(await readFile(store, 'utf8')) as { GRAY_CONFIG: object };
  expect(Object.keys(GRAY_CONFIG)).toHaveLength(6);
  expect(GRAY_CONFIG).toMatchObject({ ENABLE_AI: 1 });

  const request = await school.waitFor(isHome, patience);
  // Strangers are asked only afterwards, since a name that nobody looks up would hold up the start.
  const strangers = Object.values<string>(publicHosts);
  expect(school.requests.filter(({ host }) => strangers.includes(host))).toEqual([]);
  answerHome();
  expect(request.query).toMatchObject({ os: 'stuwin', versionCode: '500', isMvp: '1', __tips__: '1' });
  expect(Number(request.query.timestamp)).toBeGreaterThan(Date.now() - 60_000);
  expect(request.headers.cookie).toContain('__tips__=1');
  expect(request.headers['user-agent']).toMatch(/ s_kyform_vc\/500 s_kyform_vcname\/1\.0\.0 appId\/winkorvani$/);

  const home = await homeWindow(client);
  restore();
  await school.waitFor({ host: publicHosts.searchPortal }, patience);
  expect(home.bounds).toMatchObject({ width: 1070, height: 680 });
  const ids = await client.waitFor(() => client.run(home.pageId, '[firstSeenId, ele_winId]'), patience);
  expect(ids).toEqual([home.id, home.id]);
  const told = await client.waitFor(() => client.run(home.pageId, 'told[0]'), patience);
  expect(told).toEqual({
    method: 'setHwnd',
    parameters: { hwnd: expect.any(Number) as number },
    callback: 'openImgDir',
  });

  const logs = join(localFolder({ dataDir }), 'log');
  const simple = (await readdir(logs)).find((name) => /^[-\d]+simple\.log$/.test(name));
  const log = await readFile(join(logs, simple!), 'utf8');
  const events = [...log.matchAll(/APP_GLOBAL_EVENTS: (\w+)/g)].map(([, name]) => name);
  expect(events).toEqual(['APP_START_UP', 'APP_READY', 'APP_INDEXED_LAUNCHED']);
  expect(log).toMatch(/^\[[-\d]{10} [:\d]{8}\] \[INFO\]\[APPInit\]\[__\] - .*biz setup complete/m);
  expect(existsSync(join(localFolder({ dataDir }), 'config/ppapi.json'))).toBe(false);
  await client.waitFor(() => !existsSync(installer));
});

test('a later start hands its address to the running client and ends', async () => {
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const later = await startClient({ school, dataDir: client.dataDir, args: ['korvani://x?a=1&b=%E4%B8%AD'] });
  expect(await later.ended).toMatchObject({ code: 0, stderr: '' });
  expect(later.output).toBe('');
  const { query } = await school.waitFor((request) => request.query.a === '1', patience);
  expect(query).toMatchObject({ os: 'stuwin', b: '中' });
  expect(await client.windows()).toMatchObject([{ id: home.id, visible: true }]);

  // Opens an address as the system does after a click on a link. On Windows, the installer sets that up.
  if (!isWindows) {
    const entry = await readFile(join(client.dataDir, 'applications/korvani-korvani.desktop'), 'utf8');
    const [, command] = /^Exec=(.*) %u$/m.exec(entry)!;
    await promisify(exec)(`${command} 'korvani://x?clicked=1'`);
    await school.waitFor((request) => request.query.clicked === '1', patience);
  }

  // A start without an address loads nothing.
  school.requests.length = 0;
  // On Windows, upper and lower case in a folder's name make no difference.
  const args = isWindows ? ['--data', clientPath(client.dataDir).toUpperCase()] : [];
  const plain = await startClient({ school, dataDir: client.dataDir, args });
  expect(await plain.ended).toMatchObject({ code: 0 });
  // The page was not loaded again: only its own request reaches the school.
  await client.run(home.pageId, 'fetch("/home?itself").then(() => true)');
  expect(school.requests.filter(({ path }) => path === isHome.path).map(({ query }) => query)).toEqual([
    { itself: '' },
  ]);
});

test('without a network the offline page comes from the disk, with the home page’s local storage', async () => {
  const dataDir = await testFolder();
  const cache = join(localFolder({ dataDir }), 'cache');
  for (const folder of [cache, ownFolder({ dataDir })]) await mkdir(folder, { recursive: true });
  const entries = [
    { key: 'name', val: '小明 "A" \u2028</script>' },
    { key: '__proto__', val: '{"a":1}' },
  ];
  await writeFile(join(cache, 'krvLocalStorage.json'), JSON.stringify([entries]));
  // A page has claimed that this file is the installer of an upgrade. The client must not delete it.
  const precious = join(dataDir, 'homework.txt');
  await writeFile(precious, '');
  const store = { upDateExeName: clientPath(precious) };
  await writeFile(join(ownFolder({ dataDir }), 'config.json'), JSON.stringify(store));
  const client = await startClient({ school, dataDir, runtime: { appOfflineMainHome: 'loading/index.html' } });
  await client.raise('network', 'offline');

  const home = await homeWindow(client, '/loading/');
  await client.waitFor(async () => (await client.do('store', { get: 'upDateExeName' })) === null);
  expect(existsSync(precious)).toBe(true);
  expect(home.url).toMatch(/\/static\/loading\/index\.html\?versionCode=500$/);
  const stored = (): Promise<unknown> =>
    client.run(home.pageId, `${JSON.stringify(entries)}.map(({ key }) => localStorage.getItem(key))`);
  await expect.poll(stored).toEqual(entries.map(({ val }) => val));
  expect(school.requests.filter(({ path }) => path === isHome.path)).toEqual([]);
});

test.skipIf(isWindows)('the data can be in a folder with a Chinese name, whatever the locale', async () => {
  const dataDir = join(await testFolder(), '小明');
  await homeWindow(await startClient({ school, dataDir, env: { LC_ALL: 'C' } }));
});

test('an error before the home window ends the client with its message', async () => {
  const client = await startClient({ school, runtime: { appHost: 'www.korvani.test' } });
  expect(await client.ended).toMatchObject({ code: 1, stderr: 'Invalid URL\n' });
});

test('the client ends if the home window is closed in the task bar before it is shown', async () => {
  const restore = school.answer(isHome, { body: '<title>Slow</title>', endless: true });
  const client = await startClient({ school });
  await school.waitFor(isHome, patience);
  const home = (await client.windows()).find(({ visible }) => !visible)!;
  await client.do('close', { window: home.id });
  expect(await client.ended).toMatchObject({ code: 0 });
  restore();
});

test('a home page that never finishes loading is shown all the same', async () => {
  const restore = school.answer(isHome, { body: '<title>Slow</title>Lessons', endless: true });
  const client = await startClient({ school });
  await client.waitFor(async () => {
    const [home, launch] = await client.windows();
    return home.visible && home.title === '' && !launch;
  }, patience);
  restore();
  expect(client.output).not.toContain('APP_INDEXED_LAUNCHED');
});
