import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';
import { chmod, copyFile, mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { findBrowser } from '@/shell/browser/find';
import { startClient, type Client } from '@test/support/client';
import { hasDisplay, openDisplay } from '@test/support/display';
import { localFolder, logsOf, ownFolder, patience, written } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { startTrialSchool } from '@test/support/trial/school';

// Some tests start two clients, one after the other.
vi.setConfig({ testTimeout: 120_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

const isHelper = (line: string): boolean => line.includes(' --type=');

/** The processes of the client's browser. The main one comes first. */
function browserProcesses(client: Client): number[] {
  const lines = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' }).split('\n');
  return lines
    .filter((line) => line.includes(`--user-data-dir=${client.dataDir}`))
    .sort((a, b) => Number(isHelper(a)) - Number(isHelper(b)))
    .map((line) => Number.parseInt(line));
}

/** Dumps of the memory of crashed processes, in which a login can be read. */
const dumpsOf = async (client: Client): Promise<string[]> =>
  (await readdir(client.dataDir, { recursive: true })).filter((file) => file.endsWith('.dmp'));

const isHomeShown = async (client: Client): Promise<boolean> =>
  (await client.windows()).some(({ url, visible }) => visible && url.includes('/home'));

const homeOf = async (client: Client): Promise<number> =>
  (await client.windows()).find(({ url }) => url.includes('/home'))!.pageId;

test('a killed client leaves no browser behind, and starts again at once', async () => {
  const client = await startClient({ school });
  await client.waitFor(() => isHomeShown(client), patience);
  expect(browserProcesses(client).length).toBeGreaterThan(1);
  await client.kill();
  const dumps = join(ownFolder(client), 'browser/Crash Reports/pending');
  await mkdir(dumps, { recursive: true });
  await writeFile(join(dumps, 'of-the-killed.dmp'), '');
  const next = await startClient({ school, dataDir: client.dataDir });
  await next.waitFor(() => isHomeShown(next), patience);
  expect(await dumpsOf(next)).toEqual([]);
  await next.kill();
  await expect.poll(() => browserProcesses(client)).toEqual([]);
});

test('a client whose browser crashes ends with one line and a code of its own, and leaves no dump of the memory', async () => {
  const client = await startClient({ school });
  await client.waitFor(() => isHomeShown(client), patience);
  process.kill(browserProcesses(client)[0], 'SIGSEGV');
  const { code, stderr } = await client.ended;
  expect(code).toBe(3);
  const reason = 'The browser that shows the client has ended unexpectedly.';
  expect(stderr).toBe(`${reason}\n`);
  expect(await dumpsOf(client)).toEqual([]);
  // The school's support only has this record to find the cause.
  const [ofCrash] = await readdir(join(localFolder(client), 'log/crashlog'));
  const record = await readFile(join(localFolder(client), 'log/crashlog', ofCrash), 'utf8');
  expect(JSON.parse(record)).toMatchObject({
    error: { exitCode: 3, message: expect.stringContaining(reason) as string },
  });
  expect(logsOf(client)).toMatch(new RegExp(`\\[ERROR\\]\\[BW\\].*${reason}`));
});

test('a client whose memory is full leaves a record at its next start, and its environment nowhere', async () => {
  const secret = 'of-another-program';
  const env = { PASSWORD: secret, NODE_OPTIONS: '--max-old-space-size=150 --report-exclude-env' };
  const client = await startClient({ school, env });
  await client.waitFor(() => isHomeShown(client), patience);
  for (let key = 0; key < 100; key++) {
    const set = { [key]: `${key}`.repeat(25_000_000) };
    const isFull = await client.do('store', { set }, patience).catch(() => true);
    if (isFull === true) break;
  }
  expect((await client.ended).stderr).toContain('JavaScript heap out of memory');
  const isTold = async (): Promise<boolean> => (await written(client, /./)).includes(secret);
  expect(await isTold()).toBe(false);

  const next = await startClient({ school, dataDir: client.dataDir });
  await next.waitFor(() => isHomeShown(next), patience);
  const folder = join(localFolder(client), 'log/crashlog');
  const records = readdirSync(folder).map((name) => JSON.parse(readFileSync(join(folder, name), 'utf8')) as unknown);
  const message = expect.stringContaining('heap out of memory') as string;
  expect(records).toMatchObject([{ error: { message, heapLimit: expect.any(Number) as number }, origin: 'memory' }]);
  expect(await isTold()).toBe(false);
}, 300_000);

test('if its app has been removed from the browser, the client installs it again, and pages keep their data', async () => {
  const client = await startClient({ school });
  await client.waitFor(() => isHomeShown(client), patience);
  const keepsData = 'document.cookie = "kept=1; max-age=9999"; localStorage.setItem("kept", 1)';
  await client.run(await homeOf(client), keepsData);
  await client.kill('SIGTERM');
  const profile = join(ownFolder(client), 'browser/Default');
  await rm(join(profile, 'Sync Data'), { recursive: true });
  for (const app of await readdir(join(profile, 'Web Applications/Manifest Resources')))
    await rm(join(profile, 'Web Applications/Manifest Resources', app), { recursive: true });
  const next = await startClient({ school, dataDir: client.dataDir });
  await next.waitFor(() => isHomeShown(next), patience);
  const data = await next.run(await homeOf(next), '[document.cookie.includes("kept=1"), localStorage.getItem("kept")]');
  expect(data).toEqual([true, '1']);
});

test('a client whose browser has once opened no window keeps what its pages have stored, unless that happens again', async () => {
  let client = await startClient({ school });
  const note = join(ownFolder(client), 'browser/identity.json');
  const kept = async (): Promise<unknown> => {
    await client.waitFor(() => isHomeShown(client), patience);
    return client.run(await homeOf(client), 'caches.keys()');
  };
  await kept();
  await client.run(await homeOf(client), `caches.open('game').then(() => {})`);
  const starts = [
    { before: 'a start without a window', noted: { isLost: true }, then: ['game'] },
    { before: 'another one, after a good start', noted: { isLost: true }, then: ['game'] },
    { before: 'two in a row', noted: { isLost: true, wasThere: true }, then: [] },
  ];
  for (const { before, noted, then } of starts) {
    await client.kill('SIGTERM');
    const known = JSON.parse(await readFile(note, 'utf8')) as object;
    await writeFile(note, JSON.stringify({ ...known, ...noted }));
    client = await startClient({ school, dataDir: client.dataDir });
    expect(await kept(), before).toEqual(then);
  }
});

test.skipIf(!hasDisplay)('a client that cannot start its browser shows a message on the screen, and ends', async () => {
  const display = await openDisplay();
  const client = await startClient({ school, display: display.name, env: { CLIENT_BROWSER: 'none' } });
  const { code, stderr } = await client.ended;
  expect([code, stderr]).toEqual([1, expect.stringMatching(/^No browser at "none"/)]);
  // Nothing else is on the screen, so this is the message.
  await expect.poll(() => display.activeWindow().width).toBeGreaterThan(200);
});

test('clients with different data folders run independently', async () => {
  const [one, two] = await Promise.all([startClient({ school }), startClient({ school })]);
  await Promise.all([one, two].map((client) => client.waitFor(() => isHomeShown(client), patience)));
  const pages = await Promise.all([one, two].map(homeOf));
  await one.run(pages[0], 'localStorage.setItem("who", "one"); document.cookie = "who=one"');
  expect(await two.run(pages[1], 'localStorage.getItem("who") + document.cookie')).not.toContain('one');
  await one.kill();
  expect(await two.run(pages[1], '1 + 1')).toBe(2);
});

test('other accounts cannot enter the folder with login and logs, even if an earlier version made it', async () => {
  const dataDir = await testFolder();
  await mkdir(ownFolder({ dataDir }), { recursive: true, mode: 0o755 });
  await (await startClient({ school, dataDir })).windows();
  expect((await stat(ownFolder({ dataDir }))).mode & 0o777).toBe(0o700);
});

test('without a suitable browser, the client says what to do', async () => {
  const folder = await testFolder();
  const other = join(folder, 'other');
  await writeFile(other, '#!/bin/sh\necho Some program 1.0\n');
  await chmod(other, 0o755);
  const old = join(folder, 'old');
  await writeFile(old, '#!/bin/sh\necho Chromium 98.0.4758.102\n');
  await chmod(old, 0o755);
  const blind = join(folder, 'blind');
  await writeFile(
    blind,
    `#!/bin/sh
    [ "$1" = --version ] && echo Chromium 156.0.7800.1 && exit
    echo '[7:7:0101/120000.1:ERROR:ui/platform.cc:257] Missing X server or $DISPLAY' >&2
    exit 1`,
  );
  await chmod(blind, 0o755);
  // A client that has run before would find its last browser again.
  const dataDir = await testFolder();
  await mkdir(join(ownFolder({ dataDir }), 'browser'), { recursive: true });
  // Whoever installs another browser must not get the one again that has failed twice.
  const two = { env: { PATH: join(folder, 'two'), CLIENT_BROWSER: undefined }, dataDir: await testFolder() };
  await mkdir(two.env.PATH);
  await mkdir(join(ownFolder(two), 'browser'), { recursive: true });
  await Promise.all(['chromium', 'google-chrome'].map((name) => copyFile(blind, join(two.env.PATH, name))));
  const cases = [
    { ...two, says: /^".*chromium" has ended as it started/ },
    { ...two, says: /^".*chromium" has ended as it started/ },
    { ...two, says: /^".*google-chrome" has ended as it started/ },
    { env: { PATH: folder, CLIENT_BROWSER: undefined }, dataDir, says: /^No Chromium found: install it/ },
    { env: { CLIENT_BROWSER: join(folder, 'none') }, says: /^No browser at ".*none": name an installed Chromium/ },
    { env: { CLIENT_BROWSER: other }, says: /^".*other" is no Chromium: name an installed one/ },
    { env: { CLIENT_BROWSER: old }, says: /^".*old" is too old to show the client: install Chromium 150 or newer/ },
    { env: { CLIENT_BROWSER: blind }, says: /^".*blind" has ended as it started: Missing X server or \$DISPLAY$/m },
  ];
  for (const { says, ...options } of cases) {
    const client = await startClient({ school, ...options });
    const { code, stderr } = await client.ended;
    expect(stderr).toMatch(says);
    expect(stderr.trim().split('\n')).toHaveLength(1);
    expect(code).toBe(1);
  }
});

test('Ubuntu’s Chromium, which may not write where the profile lies, also shows the client', async () => {
  const [HOME, folder] = [await testFolder(), await testFolder()];
  const CLIENT_BROWSER = join(folder, 'chromium');
  await writeFile(
    CLIENT_BROWSER,
    `#!/bin/sh
    [ "$1" = --version ] && exec echo Chromium 156.0.7800.1 snap
    case "$*" in *"--user-data-dir=$HOME/snap/"*) exec "${findBrowser(process.env.CLIENT_BROWSER).path}" "$@"; esac`,
    { mode: 0o755 },
  );
  const client = await startClient({ school, env: { HOME, CLIENT_BROWSER } });
  await client.waitFor(() => isHomeShown(client), patience);
});

test.skipIf(!hasDisplay)('the developer tools open for each window if the runtime file asks for them', async () => {
  const display = await openDisplay();
  const client = await startClient({ school, display: display.name, runtime: { opendev: '1' } });
  await client.waitFor(() => display.titles().some((title) => title.startsWith('DevTools')), patience);
});
