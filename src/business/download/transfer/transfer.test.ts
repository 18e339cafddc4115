import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { link, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { Answer, Answerer } from '@school/answers';
import { startSchool } from '@school/server';
import { notOnWindows } from '@test/support/systems';
import { enrol } from '@test/support/units';
import { transfer, type TransferFault, type TransferProgress } from './index';

const school = await enrol(await startSchool());
const url = school.url('www', '/a.bin');
const body = randomBytes(300_000);
let folder: string;

/** Servers write headers in bytes, and Node.js takes one letter for each. */
const inBytes = (text: string): string => Buffer.from(text).toString('latin1');

const answer = (path: string, given: Answer | Answerer) => onTestFinished(school.answer(path, given));

beforeEach(async () => {
  school.requests.length = 0;
  folder = await mkdtemp(join(tmpdir(), 'transfer-'));
  return () => rm(folder, { recursive: true });
});

it('downloads the whole file, even twice at the same time and over the leftovers of a killed client', async () => {
  answer('/a.bin', { body });
  await writeFile(join(folder, 'a.bin.partial'), randomBytes(400_000));
  const told: TransferProgress[] = [];
  const [done] = await Promise.all([
    transfer(url, folder, { onProgress: (progress) => told.push(progress), progressThrottle: 60_000 }),
    transfer(url, folder),
  ]);
  expect(done).toMatchObject({ fileName: 'a.bin', totalSize: body.length, downloadedSize: body.length });
  expect((await readFile(done.filePath)).equals(body)).toBe(true);
  expect(await readdir(folder)).toEqual(['a.bin']);
  expect(told).toMatchObject([{ total: body.length }, { progress: 100, downloaded: body.length }]);
  expect((await transfer(url, folder, { override: false })).fileName).toBe('a (1).bin');
});

it('never asks the school over plain http, where anybody on the way could answer', async () => {
  const [plain, old] = [url.replace('https:', 'http:'), url.replace('a.bin', 'old')];
  answer('/a.bin', { body });
  answer('/old', { status: 302, headers: { location: plain } });
  for (const address of [plain, old]) await transfer(address, folder);
  expect(school.requests.map((request) => request.url)).toEqual([url, old, url]);
});

it('takes over plain http only what is neither a page nor a program, unless it comes from this machine', async () => {
  const [stranger, plain] = [school.url('elsewhere', '/a.bin'), `http://127.0.0.1:${school.port}/a.bin`];
  const onWay = stranger.replace('https:', 'http:');
  answer('/a.bin', { body });
  answer('/old', { status: 302, headers: { location: onWay } });
  for (const address of [onWay, school.url('elsewhere', '/old')]) {
    await expect(transfer(address, folder)).rejects.toThrow('Not over https');
  }
  expect([await readdir(folder), school.requests.map(({ path }) => path)]).toEqual([[], ['/old']]);
  await transfer(onWay, folder, { isHarmless: true });
  await transfer(plain, folder);
  expect(school.requests.slice(1).map((request) => request.url)).toEqual([onWay, plain.replace(/:\d+/, '')]);
});

it.each<[string, Answer, TransferFault]>([
  ['a cut body', { body, cut: true }, 'network'],
  [
    'half an encoded body',
    { body: gzipSync(body).subarray(0, 999), headers: { 'content-encoding': 'gzip' } },
    'network',
  ],
  ['a refusal', { status: 404, body }, 'network'],
  ['a circle of redirects', { status: 302, headers: { location: '/a.bin' } }, 'network'],
  ['no answer', { delayMs: 60_000 }, 'timeout'],
  ['a body that stalls', { body, endless: true }, 'timeout'],
])('leaves the older file and nothing else after %s', async (_, given, fault) => {
  answer('/a.bin', given);
  await writeFile(join(folder, 'a.bin'), 'older');
  await expect(transfer(url, folder, { timeout: fault === 'timeout' ? 300 : 0 })).rejects.toMatchObject({ fault });
  expect(await readdir(folder)).toEqual(['a.bin']);
  expect(await readFile(join(folder, 'a.bin'), 'utf8')).toBe('older');
});

it.each<[string, Answer, requests: number]>([
  ['is whole if the server confirms it', { headers: { 'content-range': `bytes */${body.length}` } }, 2],
  ['begins anew if the file is shorter now', { headers: { 'content-range': 'bytes */7' } }, 3],
  ['begins anew if the server does not tell', {}, 3],
])('a transfer that breaks after its last byte %s', async (_, refusal, requests) => {
  answer('/a.bin', ({ headers }) => {
    if (headers.range === `bytes=${body.length}-`) return { ...refusal, status: 416, body: 'no such part' };
    return { body, endless: school.requests.length === 1, headers: { etag: '"1"' } };
  });
  const { filePath, totalSize } = await transfer(url, folder, { timeout: 1000, mayResume: () => true });
  expect([totalSize, (await readFile(filePath)).equals(body), school.requests.length]).toEqual([
    body.length,
    true,
    requests,
  ]);
});

it('has only a partial name while it runs, and none after a stop', async () => {
  answer('/a.bin', { body, endless: true });
  const stop = new AbortController();
  const running = transfer(url, folder, { signal: stop.signal });
  await vi.waitFor(async () => expect(await readdir(folder)).toEqual(['a.bin.partial']), 10_000);
  stop.abort();
  await expect(running).rejects.toMatchObject({ fault: 'stopped' });
  await expect(transfer(url, folder, { signal: stop.signal })).rejects.toMatchObject({ fault: 'stopped' });
  expect(await readdir(folder)).toEqual([]);
  expect(school.requests).toHaveLength(1);
});

notOnWindows('a link in the place of the partial file does not lead to another file of the pupil', async () => {
  answer('/a.bin', { body });
  const diary = join(folder, 'diary');
  await writeFile(diary, 'mine');
  for (const prepare of [symlink, link]) {
    await prepare(diary, join(folder, 'a.bin.partial'));
    await transfer(url, folder);
    expect([await readFile(diary, 'utf8'), (await readFile(join(folder, 'a.bin'))).equals(body)]).toEqual([
      'mine',
      true,
    ]);
  }
});

it.runIf(existsSync('/dev/full'))('tells a full disk apart', async () => {
  answer('/a.bin', { body });
  await symlink('/dev/full', join(folder, 'a.bin.partial'));
  await expect(transfer(url, folder)).rejects.toMatchObject({ fault: 'diskFull' });
  expect(await readdir(folder)).toEqual([]);
});

it.each([
  ['UTF-8', inBytes('/课件/a.bin'), encodeURI('/课件/a.bin')],
  ['GBK', '/\xbf\xce\xbc\xfe/a.bin', '/%BF%CE%BC%FE/a.bin'],
])('follows a redirect to an address in %s', async (_, location, path) => {
  answer('/a.bin', { status: 302, headers: { location } });
  answer(path, { body });
  expect(await transfer(url, folder)).toMatchObject({ fileName: 'a.bin', totalSize: body.length });
});

it('sends the login only to the school, and only if the caller wants it', async () => {
  memoryData.set(MemoryKey.cookie, 'RAVOZO=login');
  answer('/a.bin', { status: 302, headers: { location: school.url('elsewhere', '/b.bin') } });
  answer('/b.bin', { body });
  await transfer(url, folder, { withLogin: true });
  await transfer(url, folder);
  expect(school.requests.map(({ headers }) => headers.cookie)).toEqual(['RAVOZO=login', ...Array<undefined>(3)]);
});

it.each([
  ['/..%2F..%2Fup.exe', undefined, 'up.exe'],
  ['/a.bin', 'attachment; filename="../../up.exe"', 'up.exe'],
  ['/a.bin', "attachment; filename=x; filename*=UTF-8''..%5C%E8%AE%B2%E4%B9%89.pdf", '讲义.pdf'],
  ['/a.bin', 'attachment; filename=..', 'a.bin'],
  ['/a.bin', `attachment; filename="${inBytes('讲义.pdf')}"`, '讲义.pdf'],
  // The same in GBK.
  ['/a.bin', 'attachment; filename="\xbd\xb2\xd2\xe5.pdf"', '讲义.pdf'],
  ['/a.bin', "attachment; filename*=GBK''%BD%B2%D2%E5.pdf", '讲义.pdf'],
  ['/%BD%B2%D2%E5.pdf', undefined, '讲义.pdf'],
])('takes only a base name from %s and %s', async (path, disposition, name) => {
  // Before Node.js sends this header, it decodes it once.
  answer(path, { body, headers: disposition ? { 'content-disposition': inBytes(disposition) } : {} });
  await transfer(school.url('www', path), folder);
  expect(await readdir(folder)).toEqual([name]);
});

it('refuses a file name that leads to another folder', async () => {
  await expect(transfer(url, join(folder, 'in'), { fileName: '../out' })).rejects.toMatchObject({ fault: 'file' });
  expect(school.requests).toEqual([]);
});
