import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { schoolHosts } from '@/config/schoolHosts';
import { studentAppConfig } from '@/config/studentAppConfig';
import { appState } from '@/data/appState';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { type Cookie, type CookieToSet, host } from '@/shell';
import { KeptLogin } from './keptLogin';
import { SessionHandle } from './sessionHandle';

// Only this host is in the list, not the domain around it.
(schoolHosts as string[]).push('www.around.test');

const folder = mkdtempSync(join(tmpdir(), 'login-'));
afterAll(() => rmSync(folder, { recursive: true }));
const file = join(folder, 'login.json');

let browser: Cookie[];
let given: CookieToSet[];
let store: string;
beforeEach(() => {
  vi.useFakeTimers();
  studentAppConfig._bootstrap();
  browser = [];
  given = [];
  store = 'one';
  const cookies = {
    store: () => store,
    get: async () => browser,
    set: async (one: CookieToSet) => void (one.name === 'RAVOZO' && given.push(one)),
  };
  Object.assign(host, { session: { cookies } });
  rmSync(file, { force: true });
});
afterEach(() => void vi.useRealTimers());

const hostname = 'www.korvani.test';
const cookie = { name: 'RAVOZO', value: 'v', path: '/', secure: true, httpOnly: true };
const lasting: Cookie = { ...cookie, domain: '.korvani.test', expires: 9e9 };
const fleeting: Cookie = { ...cookie, domain: hostname };
const kept = (): unknown => JSON.parse(readFileSync(file, 'utf8'));

test.each<[string, Cookie[], givenAfterAMinute: number]>([
  ['a lasting one until the browser has written it', [lasting], 0],
  ['one that the browser never writes for good', [fleeting], 1],
  ['one of the domain around a listed host', [{ ...lasting, domain: '.around.test' }], 0],
  ['not that of a stranger', [lasting, { ...lasting, domain: 'www.elsewhere.test' }], 0],
])('cookies of a login are kept and given back: %s', async (_, cookies, givenAfterAMinute) => {
  browser = cookies;
  const login = new KeptLogin(file);
  await login.keep('v', () => true);
  expect(kept()).toEqual(cookies.slice(0, 1));

  // If the client is killed now, the next one gives the cookie back to the browser.
  expect(new KeptLogin(file).restore()).toBe('v');
  const url = `https://${cookies[0].domain.replace(/^\./, '')}/`;
  expect(given).toMatchObject([{ name: 'RAVOZO', value: 'v', url }]);

  await vi.advanceTimersByTimeAsync(60_000);
  given = [];
  expect(new KeptLogin(file).restore()).toBe('v');
  expect(given).toHaveLength(givenAfterAMinute);

  // Another browser knows none of them.
  for (const other of ['two', '']) {
    [store, given] = [other, []];
    new KeptLogin(file).restore();
    expect(given).toHaveLength(1);
  }

  // The school has ended the login meanwhile.
  browser = [];
  await vi.advanceTimersByTimeAsync(60_000);
  expect(existsSync(file)).toBe(false);
});

test.each([
  ['is right', '2026-02-01', true],
  // The browser would end the cookie after 400 days, and thus as soon as the clock is right.
  ['is years behind', '2001-01-01', false],
])('if the clock %s, the cookie that the browser gets back has an end or not', (_, today, hasEnd) => {
  const expires = Date.parse('2026-03-01') / 1000;
  writeFileSync(file, JSON.stringify([{ ...lasting, expires }]));
  vi.setSystemTime(today);
  expect(new KeptLogin(file).restore()).toBe('v');
  expect(given.map((one) => one.expires)).toEqual([hasEnd ? expires : undefined]);
});

test('the browser gets a login that it does not know, and a login that has ended meanwhile is not kept', async () => {
  const login = new KeptLogin(file);
  await login.keep('late', () => false);
  expect([existsSync(file), given]).toEqual([false, []]);
  await login.keep('v', () => true);
  expect(given).toMatchObject([{ name: 'RAVOZO', value: 'v' }]);
  login.forget();
  expect(login.restore()).toBe('');
  writeFileSync(file, '{"damaged');
  expect(login.restore()).toBe('');
});

test.each<[string, Cookie[], afterwards: string]>([
  ['has changed it', [{ ...lasting, value: 'new' }], 'RAVOZO=new'],
  ['has ended it', [], ''],
])('at a start the login is known at once, until it turns out that the school %s', async (_, cookies, afterwards) => {
  const login = new KeptLogin(file);
  browser = [lasting];
  await login.keep('v', () => true);
  browser = cookies;
  memoryData.set(MemoryKey.cookie, '');
  appState._bootstrap();
  const known = new SessionHandle(login).restoreLogin();
  expect(memoryData.get(MemoryKey.cookie)).toBe('RAVOZO=v');
  await known;
  expect([memoryData.get(MemoryKey.cookie), appState._getUserState().cookie]).toEqual([afterwards, afterwards]);
});

test.each<[string, act: (handle: SessionHandle) => Promise<unknown>, afterwards: string]>([
  ['signs out', (handle) => handle.logOut(), ''],
  ['makes room for the next one', (handle) => handle.handleLogined('next'), 'RAVOZO=next'],
])('a renewed login is dropped if its pupil %s while the browser takes it', async (_, act, afterwards) => {
  let acted: Promise<unknown> | undefined;
  const set = async ({ value }: CookieToSet) => {
    if (value === 'renewed') await (acted ??= act(handle));
  };
  const cookies = { get: async () => browser, clear: async () => void (browser = []), set };
  const on = vi.fn<typeof host.session.on>();
  Object.assign(host, { session: { cookies, on } });
  memoryData.set(MemoryKey.cookie, '');
  appState._bootstrap();
  const handle = new SessionHandle(new KeptLogin(file));
  await handle.handleLogined('v');
  handle._bootstrap();

  browser = [{ ...lasting, value: 'renewed' }, fleeting];
  on.mock.calls[0][1](`https://${hostname}/`, ['RAVOZO=renewed; domain=korvani.test'], 'RAVOZO=v');
  await vi.advanceTimersByTimeAsync(10);
  expect(acted).toBeDefined();
  expect(memoryData.get(MemoryKey.cookie)).toBe(afterwards);
});

test.each([
  ['', hostname, '.korvani.test'],
  ['', 'korvani.test', '.korvani.test'],
  ['v', 'korvani.test', hostname],
])('the login is "%s" after %s has ended it for %s', async (left, from, domain) => {
  browser = [lasting];
  const login = new KeptLogin(file);
  await login.keep('v', () => true);
  const ended = { name: 'RAVOZO', value: '', url: `https://${from}/`, domain, path: '/', expires: 1 };
  expect(await login.follow('v', ended, () => true)).toBe(left);
  expect(login.restore()).toBe(left);
});
