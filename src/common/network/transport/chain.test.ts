import { mkdtempSync, writeFileSync } from 'node:fs';
import { createServer as createPlainServer, type RequestListener } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo, Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { buffer, text } from 'node:stream/consumers';
import { X509Certificates } from '@peculiar/x509';
import { beforeAll, expect, onTestFinished, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { runtimeConfig } from '@/config/runtimeConfig';
import { isMac } from '@/utils/platform';
import { issue, type Issued } from '@test/support/authority';
import { exchange } from './exchange';
import { openWebSocket } from './webSocket';

const authority = await issue('Authority', { mayIssue: true });
const expired = await issue('Expired', { mayIssue: true, notAfter: new Date(1), keyId: '01' });

beforeAll(() => {
  const file = join(mkdtempSync(join(tmpdir(), 'authority-')), 'authorities.pem');
  writeFileSync(file, [authority, expired].map(({ certificate }) => certificate.toString('pem')).join('\n'));
  runtimeConfig.trust = [file];
});

async function listen(server: Server, name: string, host = '127.0.0.1'): Promise<void> {
  await new Promise<void>((done) => server.listen(0, host, done));
  onTestFinished(() => void server.close());
  runtimeConfig.resolve = { ...runtimeConfig.resolve, [name]: `${host}:${(server.address() as AddressInfo).port}` };
}

let count = 0;

/** Starts a server that shows only its own certificate, and returns its host. */
async function start(by: Issued, issuerAt = 'http://issuer.test/'): Promise<string> {
  const name = `school${++count}.test`;
  const { certificate, key } = await issue(name, { by, issuerAt });
  const server = createServer({ cert: certificate.toString('pem'), key }, (request, response) => {
    void buffer(request).then((body) => response.end(`got ${body.length}`));
  });
  new WebSocketServer({ server });
  await listen(server, name);
  return name;
}

/** Starts the server from which the issuers' certificates can be fetched, and returns the paths that are asked for. */
async function offer(answer: RequestListener, host?: string): Promise<string[]> {
  const asked: string[] = [];
  const server = createPlainServer((request, response) => {
    asked.push(request.url!);
    answer(request, response);
  });
  await listen(server, 'issuer.test', host);
  return asked;
}

const between = (by = authority, issuerAt?: string): Promise<Issued> =>
  issue(`Between ${++count}`, { by, issuerAt, mayIssue: true });

async function ask(name: string, body?: Readable): Promise<string> {
  const method = body ? 'POST' : 'GET';
  return text(await exchange({ url: new URL(`https://${name}/`), method, headers: {}, body }));
}

const open = (name: string): Promise<unknown> =>
  new Promise((done) => {
    const socket = openWebSocket(`wss://${name}`, 'push');
    socket.on('error', ({ message }) => done(message)).on('open', () => done('open'));
    onTestFinished(() => socket.terminate());
  });

test.each<[string, (issuer: Issued) => ArrayBuffer | string]>([
  ['DER', ({ certificate }) => certificate.rawData],
  ['PEM', ({ certificate }) => certificate.toString('pem')],
  ['PKCS#7', ({ certificate }) => new X509Certificates([authority.certificate, certificate]).export('raw')],
])('a certificate that servers leave out is fetched once, as %s', async (_, file) => {
  const issuer = await between();
  const asked = await offer(({ url }, response) => {
    if (url === '/') response.writeHead(302, { location: '/moved' }).end();
    else response.end(Buffer.from(file(issuer) as string));
  });
  const [one, other] = [await start(issuer), await start(issuer)];
  expect(await Promise.all([ask(one), ask(one), open(one)])).toEqual(['got 0', 'got 0', 'open']);
  expect(await ask(other)).toBe('got 0');
  expect(asked).toEqual(['/', '/moved']);
});

test('a chain may lack two certificates, and the first request may be an upload or a web socket', async () => {
  const upper = await between();
  const issuers = { '/upper': upper, '/lower': await between(upper, 'http://issuer.test/upper') };
  await offer(({ url }, response) => response.end(issuers[url as '/upper'].certificate.toString('pem')));
  const chunks = Array.from({ length: 30 }, () => Buffer.alloc(10_000));
  expect(await ask(await start(issuers['/lower'], 'http://issuer.test/lower'), Readable.from(chunks))).toBe(
    'got 300000',
  );
  const last = await between();
  issuers['/upper'] = last;
  expect(await open(await start(last, 'http://issuer.test/upper'))).toBe('open');
});

const stranger = await issue('Stranger', { mayIssue: true });
const host = await issue('host.test', { by: authority });
/** The authority that has expired has given itself a new certificate. Names are the same in small and capital letters. */
const renewed = await issue('EXPIRED', { mayIssue: true, keys: expired.keys, keyId: '02' });

type Refused = [string, Issued, asked: number, RequestListener?, string?];
const elsewhere: Refused = ['names an issuer elsewhere in the network', await between(), 0, undefined, '127.0.0.2'];

test.each<Refused>([
  ['comes from an unknown authority', stranger, 2],
  ['comes from somebody who may not issue any', host, 2],
  ['comes from an authority that has renewed itself', renewed, 2],
  // A Mac has no second address of its own.
  ...(isMac ? [] : [elsewhere]),
  [
    'names an issuer that leads in circles',
    await between(),
    10,
    (_, response) => response.writeHead(302, { location: '/' }).end(),
  ],
  ['names an issuer without an end', await between(), 2, (_, response) => response.write(Buffer.alloc(100_000))],
])('a server is refused whose certificate %s', async (_, issuer, times, answer, place) => {
  const asked = await offer(
    answer ?? ((_request, response) => response.end(issuer.certificate.toString('pem'))),
    place,
  );
  const name = await start(issuer);
  const body = Readable.from(['secret']);
  await expect(ask(name, body)).rejects.toThrow('unable to verify the first certificate');
  expect(await open(name)).toContain('unable to verify the first certificate');
  expect([asked.length, body.destroyed]).toEqual([times, true]);
});
