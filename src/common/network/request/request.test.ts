import { createHash } from 'node:crypto';
import { createWriteStream, existsSync } from 'node:fs';
import { mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises';
import { type AddressInfo, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { brotliCompressSync, deflateRawSync, deflateSync, gzipSync } from 'node:zlib';
import FormData from 'form-data';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { enrol } from '@test/support/units';
import { writeRules } from '../cloudRules/ruleList';
import { request } from './request';

const school = await enrol(await startSchool());
const url = school.url('www', '/thing');
const foreign = school.url('elsewhere', '/thing');
const undo: (() => void)[] = [];

const answer = (path: string, given: Answer) => undo.push(school.answer(path, given));

beforeEach(() => {
  writeRules([]);
  memoryData.set(MemoryKey.cookie, 'RAVOZO=login');
  school.requests.length = 0;
});
afterEach(() => {
  for (const one of undo.splice(0)) one();
});

/** A server that answers each connection with these bytes and leaves it open; tells when the client has closed it. */
async function rawServer(...bytes: (string | Buffer)[]): Promise<{ url: string; closed: Promise<void> }> {
  let server!: Server;
  const closed = new Promise<void>((done) => {
    server = createServer((socket: Socket) => {
      socket.on('error', () => {}).once('close', done);
      socket.once('data', () => bytes.forEach((part) => socket.write(part)));
    });
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  onTestFinished(() => void server.close());
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/raw`, closed };
}

it('resolves every status, and its body once', async () => {
  answer('/thing', { status: 503, headers: { 'x-a': ['1', '2'] }, body: 'oops' });
  const response = await request(url);
  expect(response).toMatchObject({ ok: false, statusCode: 503, disturbed: false });
  await expect(response.json()).rejects.toThrow(/^oops$/);
  await expect(response.text()).rejects.toThrow(`Response used already for: ${url}`);
  expect(() => response.stream).toThrow(`Response used already for: ${url}`);
});

it('sends text, bytes, streams and forms', async () => {
  answer('/thing', { body: {} });
  const form = new FormData();
  form.append('a', '课');
  const bodies = ['文字', Buffer.from('bytes'), Readable.from(['a ', 'stream']), form];
  for (const body of bodies) await request(url, { method: 'POST', body });
  expect(school.requests.map(({ body }) => body.toString())).toEqual([
    '文字',
    'bytes',
    'a stream',
    expect.stringContaining('课'),
  ]);
});

it('goes where the cloud rules lead, with one slash and the source key', async () => {
  writeRules([{ cfg: [{ domain: 'api.korvani.test', patterns: ['/thing'] }] }]);
  await request('https://www.korvani.test//thing?a=1');
  await request('https://www.korvani.test//other?u=http://x');
  expect(school.requests.map((one) => one.url)).toEqual([
    'https://api.korvani.test/thing?a=1',
    'https://www.korvani.test/other?u=http://x',
  ]);
  expect(school.requests[0].headers).toMatchObject({ na__krv_source__: 'pcstudent', cookie: 'RAVOZO=login' });
});

it.each([
  ['gzip', gzipSync('课程')],
  ['x-gzip', gzipSync('课程')],
  ['br', brotliCompressSync('课程')],
  ['deflate', deflateSync('课程')],
  ['deflate', deflateRawSync('课程')],
  ['other', Buffer.from('课程')],
])('decodes %s', async (encoding, body) => {
  answer('/thing', { headers: { 'content-encoding': encoding }, body });
  expect(await (await request(url)).text()).toBe('课程');
  await expect((await request(url, { method: 'HEAD' })).text()).resolves.toBe('');
});

it('follows redirects by the rules of their status', async () => {
  const send = async (status: number, method: string) => {
    school.requests.length = 0;
    answer('/thing', { status, headers: { location: '../next?b=2' }, body: 'moved' });
    const response = await request(url, { method, body: 'text' });
    expect(await response.text()).toContain('Not here');
    const [, next] = school.requests;
    expect(next.url).toBe('https://www.korvani.test/next?b=2');
    return `${next.method} ${next.body.toString()} ${next.headers['content-length'] ?? ''}`;
  };
  expect(await send(302, 'POST')).toBe('GET  ');
  expect(await send(303, 'PUT')).toBe('GET  ');
  expect(await send(302, 'PUT')).toBe('PUT text 4');
  expect(await send(307, 'POST')).toBe('POST text 4');
  await expect(request(url, { method: 'POST', body: Readable.from(['once']) })).rejects.toThrow('streamed body');
  expect(await request(url, { followRedirect: false })).toMatchObject({ statusCode: 307 });
});

it('follows a redirect to an address with Chinese letters', async () => {
  answer('/thing', { status: 302, headers: { location: Buffer.from('/课程').toString('latin1') } });
  await request(url);
  expect(school.requests[1].path).toBe(encodeURI('/课程'));
});

it('gives up redirects without an end or without a target', async () => {
  answer('/thing', { status: 302, headers: { location: '/thing' } });
  await expect(request(url)).rejects.toThrow(`Maximum redirect reached at: ${url}`);
  expect(school.requests).toHaveLength(21);
  answer('/thing', { status: 301 });
  await expect(request(url)).rejects.toThrow(`Redirect location header missing at: ${url}`);
});

it('asks the school over https, also where it leads to http', async () => {
  answer('/thing', { status: 307, headers: { location: 'http://www.korvani.test/plain' } });
  await request('http://www.korvani.test/thing', { headers: { authorization: 'mine' } });
  const seen = school.requests.map(({ url: asked, headers }) => [asked, headers.cookie, headers.authorization]);
  expect(seen).toEqual([
    ['https://www.korvani.test/thing', 'RAVOZO=login', 'mine'],
    ['https://www.korvani.test/plain', 'RAVOZO=login', 'mine'],
  ]);
});

it('gives the login and other secrets to the school alone', async () => {
  const headers = { Authorization: 'mine', 'x-token': 'mine', accept: 'text/plain', cookie: 'caller=1' };
  answer('/thing', { status: 307, headers: { location: `${foreign}/2` } });
  answer('/thing/2', { status: 307, headers: { location: school.url('api', '/back') } });
  await request(url, { headers });
  const [home, away, back] = school.requests;
  expect(home.headers).toMatchObject({ authorization: 'mine', 'x-token': 'mine', cookie: 'RAVOZO=login' });
  for (const request of [away, back]) {
    expect(request.headers).toMatchObject({ accept: 'text/plain' });
    expect(request.headers).not.toHaveProperty('cookie');
    expect(request.headers).not.toHaveProperty('authorization');
    expect(request.headers).not.toHaveProperty('x-token');
  }
  school.requests.length = 0;
  await request(`${foreign}/3`, { headers });
  expect(school.requests[0].headers).not.toHaveProperty('cookie');
});

it('refuses servers that nobody vouches for, and other schemes', async () => {
  const port = school.port;
  await expect(request(`https://127.0.0.1:${port}/`)).rejects.toThrow(/IP: 127\.0\.0\.1 is not in the cert/);
  await expect(request('ftp://www.korvani.test/')).rejects.toThrow('Neither http nor https');
  await expect(request('no address')).rejects.toThrow('Invalid URL');
});

it.each<[string, Answer, RegExp]>([
  ['cut', { body: 'half of it', cut: true }, /Invalid response body while trying to fetch .*: aborted/],
  ['no gzip', { body: 'text', headers: { 'content-encoding': 'gzip' } }, /Invalid response body .*: incorrect header/],
  [
    'half a gzip',
    { body: gzipSync('a longer text').subarray(0, 15), headers: { 'content-encoding': 'gzip' } },
    /Invalid response body .*: unexpected end/,
  ],
  ['silent', { body: 'begins', endless: true }, /Invalid response body .*: No data for 150 ms/],
  ['too large', { body: 'x'.repeat(20) }, /Content size at .* over limit: 12$/],
  [
    'too large once decoded',
    { body: gzipSync('x'.repeat(1e6)), headers: { 'content-encoding': 'gzip' } },
    /over limit/,
  ],
])('rejects the reader of a body that is %s', async (_kind, given, message) => {
  answer('/thing', given);
  const response = await request(url, { timeout: 150, size: 12 });
  await expect(response.text()).rejects.toThrow(message);
});

it('tells the reader who comes late, too', async () => {
  answer('/thing', { body: gzipSync('text').subarray(0, 15), headers: { 'content-encoding': 'gzip' } });
  const response = await request(url);
  await new Promise((done) => setTimeout(done, 50));
  await expect(response.text()).rejects.toThrow('unexpected end of file');
});

it.each<[string, Answer, string]>([
  ['is empty', { body: '', headers: { 'content-encoding': 'deflate' } }, 'Error occurred while pipe to response'],
  ['is dropped', { drop: true }, 'The server aborted the request'],
  ['does not come', { delayMs: 5000 }, 'No data for 150 ms'],
])('rejects when the answer %s', async (_kind, given, message) => {
  answer('/thing', given);
  await expect(request(url, { method: 'POST', timeout: 150 })).rejects.toThrow(message);
});

it('closes the connection of a body without an end', async () => {
  const head = 'HTTP/1.1 200 OK\r\n\r\n';
  const server = await rawServer(head, Buffer.alloc(1_000_000));
  await expect((await request(server.url, { size: 1000 })).buffer()).rejects.toThrow('over limit: 1000');
  await server.closed;
  const redirect = await rawServer('HTTP/1.1 302 Found\r\nlocation: data:,x\r\n\r\n', Buffer.alloc(1_000_000));
  await expect(request(redirect.url)).rejects.toThrow('Neither http nor https');
  await redirect.closed;
});

it('asks again when the server has closed a kept connection meanwhile', async () => {
  let connections = 0;
  const server = createServer((socket) => {
    const isFirst = ++connections === 1;
    let asked = 0;
    socket
      .on('error', () => {})
      .on('data', () => {
        if (isFirst && ++asked === 2) socket.destroy();
        else socket.write('HTTP/1.1 200 OK\r\ncontent-length: 2\r\n\r\nok');
      });
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  onTestFinished(() => void server.close());
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const ask = async () => (await request(address)).text();
  expect([await ask(), await ask(), await ask()]).toEqual(['ok', 'ok', 'ok']);
  expect(connections).toBe(2);
});

it('closes a kept connection before the time that the server names is over', async () => {
  const server = await rawServer('HTTP/1.1 200 OK\r\nkeep-alive: timeout=2\r\ncontent-length: 2\r\n\r\nok');
  expect(await (await request(server.url)).text()).toBe('ok');
  await server.closed;
});

it('downloads into a file, with progress and digest', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'download-'));
  const file = join(folder, 'file');
  const body = Buffer.alloc(300_000, 'x');
  const expected = createHash('md5').update(body).digest('base64');
  answer('/thing', { body });
  const onProgress = vi.fn();
  await (await request(url)).download(createWriteStream(file), onProgress, { expected });
  expect((await readFile(file)).equals(body)).toBe(true);
  expect(onProgress).toHaveBeenLastCalledWith(expect.objectContaining({ total: 300_000, percent: 100 }));

  const wrong = (await request(url)).download(createWriteStream(file), null, { expected: 'x' });
  await expect(wrong).rejects.toMatchObject({ code: 'ERR_CHECKSUM_MISMATCH' });
  expect(existsSync(file)).toBe(false);

  answer('/thing', { body, cut: true });
  await expect((await request(url)).download(createWriteStream(file))).rejects.toThrow('aborted');
  answer('/thing', { body: 'begins', endless: true });
  await expect((await request(url, { timeout: 150 })).download(createWriteStream(file))).rejects.toThrow('150 ms');
  expect(await readdir(folder)).toEqual([]);

  await writeFile(file, 'mine');
  const taken = (await request(url)).download(createWriteStream(file, { flags: 'wx' }));
  await expect(taken).rejects.toThrow('EEXIST');
  expect(await readFile(file, 'utf8')).toBe('mine');
});
