/*
 * Runs `findSchool` against real TLS servers on this machine, whose certificates are accepted or
 * refused for one particular reason. The servers start once and stay up for all tests. A test
 * picks one by pointing the school's host name at its port, and sets `schoolAhead`, which shifts
 * the date in the answers of servers made by `start`.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer as createPlainServer } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo, Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { generate } from 'selfsigned';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { issue } from '@test/support/authority';
import { findSchool } from './schoolInReach';

const DAY = 86_400_000;
const name = 'www.korvani.test';
const folder = mkdtempSync(join(tmpdir(), 'certificates-'));
const servers = new Map<string, Server>();
/** By how many days the school's clock is ahead of this machine's. */
let schoolAhead = 0;

function trust(kind: string, certificate: string): void {
  const file = join(folder, kind);
  writeFileSync(file, certificate);
  runtimeConfig.trust = [...(runtimeConfig.trust ?? []), file];
}

async function listen(kind: string, server: Server): Promise<void> {
  // Port 0 makes the system choose a free port, which `portOf` can read only once the server
  // listens.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  servers.set(kind, server);
}

const portOf = (kind: string): number => (servers.get(kind)!.address() as AddressInfo).port;

/** Starts a server whose certificate is valid for these days from now on. */
async function start(kind: string, { from = -1, to = 1, value = name, isTrusted = true } = {}): Promise<void> {
  const { private: key, cert } = await generate([{ name: 'commonName', value: kind }], {
    keyType: 'ec',
    algorithm: 'sha256',
    notBeforeDate: new Date(Date.now() + from * DAY),
    notAfterDate: new Date(Date.now() + to * DAY),
    extensions: [{ name: 'subjectAltName', altNames: [{ type: 2, value }] }],
  });
  // The certificate is self-signed, so it has to be trusted itself. Without this, 'foreign' would
  // be refused for its authority before its name counts.
  if (isTrusted) trust(kind, cert);
  const server = createServer({ key, cert }, (_request, response) => {
    response.writeHead(200, { date: new Date(Date.now() + schoolAhead * DAY).toUTCString() }).end();
  });
  await listen(kind, server);
}

/** Starts a server that leaves out the certificate between its own and the authority's. */
async function startIncomplete(): Promise<void> {
  const authority = await issue('Authority', { mayIssue: true });
  const between = await issue('Between', { by: authority, mayIssue: true });
  trust('authority', authority.certificate.toString('pem'));
  await listen(
    'issuer',
    createPlainServer((_, response) => response.end(between.certificate.toString('pem'))),
  );
  // The issuer must listen first, because its port goes into the school's certificate as the
  // address of the missing one.
  const issuerAt = `http://127.0.0.1:${portOf('issuer')}/`;
  const { certificate, key } = await issue(name, { by: between, issuerAt });
  // No handler is needed: once the connection is authorized, `findSchool` sends no request.
  await listen('incomplete', createServer({ key, cert: certificate.toString('pem') }));
}

function lead(kind: string): void {
  runtimeConfig.resolve = { [name]: `127.0.0.1:${portOf(kind)}` };
}

beforeAll(async () => {
  studentAppConfig._bootstrap();
  await start('good');
  await start('expired', { from: -3, to: -2 });
  await start('early', { from: 2, to: 3 });
  await start('foreign', { value: 'login.hotel.test' });
  await start('unknown', { isTrusted: false });
  await startIncomplete();
});
afterEach(() => void vi.useRealTimers());
afterAll(() => {
  for (const server of servers.values()) server.close();
  rmSync(folder, { recursive: true });
});

// The expired certificate ran from 3 to 2 days ago. With the school's clock 2.5 days behind, the
// two times differ by far more than an hour, so the clock is blamed. With 0 they agree, and the
// certificate keeps the blame.
test.each([
  ['good', 0, { isReached: true }],
  ['expired', 0, { isReached: false, distrust: 'expired' }],
  ['expired', -2.5, { isReached: false, distrust: 'clock' }],
  ['early', 0, { isReached: false, distrust: 'early' }],
  ['early', 2.5, { isReached: false, distrust: 'clock' }],
  ['foreign', 0, { isReached: false, distrust: 'name' }],
  ['unknown', 0, { isReached: false, distrust: 'authority' }],
  ['incomplete', 0, { isReached: true }],
])('a school whose certificate is %s, and whose clock is %d days ahead', async (kind, days, reach) => {
  schoolAhead = days;
  lead(kind);
  expect(await findSchool()).toEqual(reach);
});

test('a clock that stands before the build date is wrong, whatever the school says', async () => {
  schoolAhead = 0;
  lead('early');
  // Only `Date` is faked, so sockets and timers go on, and TLS still finds the certificate early
  // by the system's clock. The server shares the faked `Date`, so its answer would show no
  // difference. Only the comparison with `builtAt` can give 'clock'.
  vi.useFakeTimers({ toFake: ['Date'], now: 0 });
  expect(await findSchool()).toEqual({ isReached: false, distrust: 'clock' });
});
