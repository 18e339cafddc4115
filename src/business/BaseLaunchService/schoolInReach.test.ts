import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { generate } from 'selfsigned';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { findSchool } from './schoolInReach';

const DAY = 86_400_000;
const name = 'www.korvani.test';
const folder = mkdtempSync(join(tmpdir(), 'certificates-'));
const servers = new Map<string, Server>();
/** By how many days the school's clock is ahead of this machine's. */
let schoolAhead = 0;

/** Starts a server whose certificate is valid for these days from now on. */
async function start(kind: string, { from = -1, to = 1, value = name, isTrusted = true } = {}): Promise<void> {
  const { private: key, cert } = await generate([{ name: 'commonName', value: kind }], {
    keyType: 'ec',
    algorithm: 'sha256',
    notBeforeDate: new Date(Date.now() + from * DAY),
    notAfterDate: new Date(Date.now() + to * DAY),
    extensions: [{ name: 'subjectAltName', altNames: [{ type: 2, value }] }],
  });
  const file = join(folder, kind);
  writeFileSync(file, cert);
  if (isTrusted) runtimeConfig.trust = [...(runtimeConfig.trust ?? []), file];
  const server = createServer({ key, cert }, (_request, response) => {
    response.writeHead(200, { date: new Date(Date.now() + schoolAhead * DAY).toUTCString() }).end();
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  servers.set(kind, server);
}

function lead(kind: string): void {
  const { port } = servers.get(kind)!.address() as AddressInfo;
  runtimeConfig.resolve = { [name]: `127.0.0.1:${port}` };
}

beforeAll(async () => {
  studentAppConfig._bootstrap();
  await start('good');
  await start('expired', { from: -3, to: -2 });
  await start('early', { from: 2, to: 3 });
  await start('foreign', { value: 'login.hotel.test' });
  await start('unknown', { isTrusted: false });
});
afterEach(() => void vi.useRealTimers());
afterAll(() => {
  for (const server of servers.values()) server.close();
  rmSync(folder, { recursive: true });
});

test.each([
  ['good', 0, { isReached: true }],
  ['expired', 0, { isReached: false, distrust: 'expired' }],
  ['expired', -2.5, { isReached: false, distrust: 'clock' }],
  ['early', 0, { isReached: false, distrust: 'early' }],
  ['early', 2.5, { isReached: false, distrust: 'clock' }],
  ['foreign', 0, { isReached: false, distrust: 'name' }],
  ['unknown', 0, { isReached: false, distrust: 'authority' }],
])('a school whose certificate is %s, and whose clock is %d days ahead', async (kind, days, reach) => {
  schoolAhead = days;
  lead(kind);
  expect(await findSchool()).toEqual(reach);
});

test('a clock that stands before the build date is wrong, whatever the school says', async () => {
  schoolAhead = 0;
  lead('early');
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  expect(await findSchool()).toEqual({ isReached: false, distrust: 'clock' });
});
