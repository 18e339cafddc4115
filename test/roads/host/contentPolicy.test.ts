import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { openHost } from '@test/support/host';
import { testFolder } from '@test/support/tracks';

/** Finds out what a page can do, and which loads from the client its policy refuses. */
const probe = `<script nonce="own">
  const refused = [];
  addEventListener('securitypolicyviolation', ({ blockedURI, effectiveDirective }) => {
    if (blockedURI.includes('client.invalid')) refused.push(effectiveDirective);
  });
  const picture = new Image();
  const shown = new Promise((done) => Object.assign(picture, { onload: () => done(true), onerror: () => done(false) }));
  picture.src = 'https://client.invalid/kept/picture.svg';
  const look = async () =>
    ({ calls: [client.callSync('double', 2), client.callSync('double', 'a'.repeat(1e5)).length], picture: await shown });
</script>`;
/** The client sends long files from another host, which pages must not notice. */
const longPicture = `<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>${' '.repeat(100_000)}`;
/** A class-mate's name that is a program. */
const name = `<img src="x" onerror="document.title = 'robbed'"><script src="/leads-away"></script>`;
const drawing = `<svg xmlns="http://www.w3.org/2000/svg"><script>document.title = 'robbed'</script></svg>`;

const strict = `default-src 'none'; img-src 'self'; script-src 'nonce-own' 'self'`;
const answers: Record<string, { body: string; type?: string; policy?: string }> = {
  '/open': { body: probe + name },
  '/strict': { body: probe + name, policy: strict },
  '/chinese': { body: probe + name, policy: strict },
  '/meta': { body: `<meta http-equiv="Content-Security-Policy" content="${strict}">${probe}${name}` },
  '/drawing': { body: drawing, type: 'image/svg+xml', policy: 'sandbox' },
};

async function openSchool() {
  const server = createServer(({ url = '' }, response) => {
    if (url === '/leads-away')
      return void response.writeHead(302, { location: 'https://client.invalid/kept/program.js' }).end();
    const { body, type = 'text/html', policy } = answers[url] ?? { body: '' };
    if (policy) response.setHeader('content-security-policy', policy);
    if (url === '/chinese') response.setHeader('x-name', Buffer.from('课').toString('latin1'));
    response.setHeader('content-type', type).end(Buffer.from(body));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const host = await openHost({}, { resolve: { '*.test': '127.0.0.1' } });
  host.session.onRequest(() => undefined);
  const folder = await testFolder();
  await writeFile(join(folder, 'picture.svg'), longPicture);
  await writeFile(join(folder, 'program.js'), `document.title = 'robbed'`);
  host.session.serveFolder(folder, 'kept');
  host.messages.handleSync('double', (_, value) => (typeof value === 'string' ? value + value : (value as number) * 2));
  const school = `http://school.test:${(server.address() as AddressInfo).port}`;
  const scripts = [{ name: 'api', source: 'globalThis.client = client', subFrames: true }];
  const { page } = host.windows.create({ page: { hosts: [school], scripts } });
  return { page, school };
}

test('what the school forbids its pages stays forbidden, and the client works there all the same', async () => {
  const { page, school } = await openSchool();
  const seen: Record<string, unknown> = {};
  for (const path of ['/open', '/strict', '/chinese', '/meta']) {
    await page.load(school + path);
    const looked = (await page.run('look()')) as object;
    seen[path] = { ...looked, ...((await page.run('({ refused, title: document.title })')) as object) };
  }
  await page.load(`${school}/drawing`);
  seen['/drawing'] = await page.run('[origin, typeof client, document.title]');
  expect(seen).toEqual({
    '/open': { calls: [4, 2e5], picture: true, refused: [], title: 'robbed' },
    '/strict': { calls: [4, 2e5], picture: true, refused: [], title: '' },
    '/chinese': { calls: [4, 2e5], picture: true, refused: [], title: '' },
    // The client cannot change a policy within a page. It then answers in another way.
    '/meta': { calls: [4, 2e5], picture: false, refused: ['img-src', 'connect-src'], title: '' },
    '/drawing': ['null', 'undefined', ''],
  });
});

test('a page that takes files only from hosts that agree gets those of the client, long ones as well', async () => {
  const host = await openHost();
  const headers = {
    'content-type': 'text/html',
    'cross-origin-opener-policy': 'same-origin',
    'cross-origin-embedder-policy': 'require-corp',
  };
  host.session.onRequest(() => ({ respond: { status: 200, headers, body: probe } }));
  const folder = await testFolder();
  await writeFile(join(folder, 'picture.svg'), longPicture);
  host.session.serveFolder(folder, 'kept');
  const { page } = host.windows.create({ page: { hosts: ['school.test'] } });
  await page.load('https://school.test/');
  expect(await page.run('shown.then((isShown) => [crossOriginIsolated, isShown])')).toEqual([true, true]);
});
