// A virus scanner or a school's filter: it opens every secure connection, and shows certificates of its own authority.
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { pipeline } from 'node:stream';
import { connect, createServer } from 'node:tls';
import { generate } from 'selfsigned';
import { afterAll } from 'vitest';
import { namePatterns } from '@school/names';
import type { School } from '@school/server';
import type { ClientOptions } from './client';
import { testFolder } from './tracks';

const named = (value: string) => [{ name: 'commonName', value }];
const settings = { keyType: 'ec', algorithm: 'sha256' } as const;

/** Returns what a client needs that reaches the school through the inspector, on a machine that trusts its authority. */
export async function inspect(school: School): Promise<Pick<ClientOptions, 'runtime' | 'env'>> {
  const authority = await generate(named('Filter'), {
    ...settings,
    extensions: [
      { name: 'basicConstraints', cA: true, critical: true },
      { name: 'keyUsage', keyCertSign: true, critical: true },
    ],
  });
  const shown = await generate(named('Shown by the filter'), {
    ...settings,
    ca: { key: authority.private, cert: authority.cert },
    extensions: [{ name: 'subjectAltName', altNames: namePatterns.map((value) => ({ type: 2, value })) }],
  });
  // The browser does not read the authorities that this test gives to the system. It accepts the server for its key, and
  // gets that from another certificate, which is no help to the client's own connections.
  const keyPair = { privateKey: shown.private, publicKey: shown.public };
  const sameKey = await generate(named('For the browser'), { ...settings, keyPair });

  const server = createServer({ key: shown.private, cert: shown.cert }, (inside) => {
    const outside = connect({ port: school.port, host: '127.0.0.1', rejectUnauthorized: false });
    pipeline(inside, outside, inside, () => undefined);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  afterAll(() => void server.close());
  const { port } = server.address() as AddressInfo;

  const folder = await testFolder();
  const [system, browser] = ['system.pem', 'browser.pem'].map((name) => join(folder, name));
  await Promise.all([writeFile(system, authority.cert), writeFile(browser, sameKey.cert)]);
  return {
    runtime: {
      resolve: Object.fromEntries(namePatterns.map((name) => [name, `127.0.0.1:${port}`])),
      trust: [browser],
    },
    env: { SSL_CERT_FILE: system },
  };
}
