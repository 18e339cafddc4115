/*
 * Tests the whole school over real HTTPS on a loopback port. Each test gets a newly started
 * school, so changed answers and recorded requests do not carry over, while the folder for key and
 * certificate serves the whole file. Requests go through `get`, which also resolves for a body
 * that was broken off, so that a test can compare the part that arrived.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { request as ask } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { notes } from './recordings';
import { type School, startSchool } from './server';

let folder: string;
let school: School;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'school-'));
});
afterAll(() => rm(folder, { recursive: true }));
beforeEach(async () => {
  school = await startSchool({ identityFolder: folder });
});
// The test of endless answers has already closed its school by then, so `close` must bear a second
// call.
afterEach(() => school.close());

interface Reply {
  status?: number;
  text: string;
  /** Whether the body was complete. */
  whole: boolean;
}

/** Sends a request like a client, which finds the school's names at its port and trusts its certificate. */
function get(url: string, options: { method?: string; body?: string; onData?: () => void } = {}): Promise<Reply> {
  const { hostname, pathname, search } = new URL(url);
  return new Promise((done, fail) => {
    // The connection goes to the loopback port, whatever the address says. The certificate is
    // checked against `servername`, and the school matches its routes by the host header. Without
    // a shared agent each request has a connection of its own, so none is left over for the next
    // one.
    const asking = ask({
      host: '127.0.0.1',
      port: school.port,
      path: pathname + search,
      method: options.method,
      servername: hostname,
      headers: { host: hostname },
      ca: school.certificate,
      agent: false,
    });
    asking.on('error', fail).on('response', (response) => {
      let text = '';
      response.on('data', (chunk: Buffer) => {
        text += chunk.toString();
        options.onData?.();
      });
      // A body that breaks off raises an error here, which would be thrown if nobody listened. It
      // can be ignored, because `close` follows and `complete` is then false.
      response.on('error', () => undefined);
      response.on('close', () => done({ status: response.statusCode, text, whole: response.complete }));
    });
    asking.end(options.body);
  });
}

describe('the demo school', () => {
  it('answers under its own names only', async () => {
    expect(await get(`${notes.url}?v=1`)).toMatchObject({
      status: 200,
      text: expect.stringContaining('分数') as string,
    });
    expect(await get(school.url('elsewhere', '/recordings/notes.txt'))).toMatchObject({ status: 404 });
    // This fails in the TLS handshake, as the certificate does not cover the name, so no request
    // reaches the school. The name above is covered, but has no such page.
    await expect(get('https://www.other.test/')).rejects.toThrow(/altnames/);
  });

  it('records requests and hands them to those who wait', async () => {
    // Waiting starts before the request is sent. The second `waitFor` below finds the same request
    // among those already recorded.
    const coming = school.waitFor({ method: 'POST', path: '/log' });
    await get(school.url('api', '/log?a=1&b=%E8%AF%BE'), { method: 'POST', body: 'hello' });
    expect(await coming).toMatchObject({ host: 'api.korvani.test', path: '/log', query: { a: '1', b: '课' } });
    expect((await school.waitFor(/api\.korvani\.test\/log\?a=1/)).body.toString()).toBe('hello');
    // The error of a wait that times out lists the latest requests, which is where this address
    // comes from.
    await expect(school.waitFor('/never', 20)).rejects.toThrow('POST https://api.korvani.test/log');
  });

  it('gives changed answers, the latest first, until they are taken back', async () => {
    const undoAll = school.answer({ host: 'static.korvani.test' }, { status: 503, body: { busy: true } });
    let tries = 0;
    school.answer('/recordings/notes.txt', () =>
      ++tries === 1 ? { status: 302, headers: { location: '/' } } : undefined,
    );
    // The later change is asked first and redirects the first try. On the second it returns
    // undefined, so the earlier change answers with 503.
    expect(await get(notes.url)).toMatchObject({ status: 302 });
    expect(await get(notes.url)).toEqual({ status: 503, text: '{"busy":true}', whole: true });
    // This takes back only the 503. The other change stays, but has no answer for a third try, so
    // the school's own route replies.
    undoAll();
    expect(await get(notes.url)).toMatchObject({ status: 200 });
  });

  it('delays, cuts, holds and drops answers', async () => {
    const url = school.url('static', '/file');
    // Each later change for this path comes before the earlier ones, so they need not be undone.
    school.answer('/file', { body: 'abcdefgh', delayMs: 50 });
    const started = performance.now();
    expect(await get(url)).toMatchObject({ text: 'abcdefgh', whole: true });
    // A timer may fire slightly early by this clock, hence 45 and not 50.
    expect(performance.now() - started).toBeGreaterThan(45);

    school.answer('/file', { body: 'abcdefgh', cut: true });
    // Half of the eight characters arrive before the connection ends.
    expect(await get(url)).toEqual({ status: 200, text: 'abcd', whole: false });

    school.answer('/file', { drop: true });
    await expect(get(url)).rejects.toThrow(/hang up|ECONNRESET/);

    school.answer('/file', { body: 'abcdefgh', endless: true });
    // This answer only ends when the school is closed.
    expect(await get(url, { onData: () => void school.close() })).toMatchObject({ text: 'abcdefgh', whole: false });
  });

  it('tells a client its port and its certificate', async () => {
    const file = await school.runtimeFile(join(folder, 'client'), { tips: 1 });
    const record = JSON.parse(await readFile(file, 'utf8')) as {
      resolve: Record<string, string>;
      trust: string[];
    };
    expect(record).toMatchObject({ appHost: 'https://www.korvani.test', appMainHome: 'home', tips: 1 });
    expect(record.resolve['*.korvani.test']).toBe(`127.0.0.1:${school.port}`);
    const trusted = await readFile(record.trust[0], 'utf8');
    expect(trusted).toBe(school.certificate);
    // The server uses one PEM text as both key and certificate. The client's file must hold the
    // certificate alone.
    expect(trusted).not.toContain('PRIVATE KEY');
  });
});
