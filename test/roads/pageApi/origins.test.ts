import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer as createPlainServer } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { generate } from 'selfsigned';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { domains } from '@school/names';
import { type Client, startClient } from '@test/support/client';
import { logsOf, openWindow, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
const text = JSON.stringify;

/** Two servers of an attacker in the pupil's network, one for http requests to the main site, one for https. */
const heard: string[] = [];
const betweenPlain = createPlainServer(({ url }, answer) => void answer.end(void heard.push(url ?? '')));
const identity = await generate([{ name: 'commonName', value: 'gate.korvani.test' }]);
const betweenSecure = createServer({ key: identity.private, cert: identity.cert }, ({ url }, answer) => {
  answer.end(void heard.push(url ?? ''));
});
const portOf = (server: typeof betweenPlain | typeof betweenSecure): Promise<number> =>
  new Promise((done) => server.listen(0, '127.0.0.1', () => done((server.address() as AddressInfo).port)));

let client: Client;
/** The pupil's home folder, where the browser saves downloads. */
let home: string;
beforeAll(async () => {
  home = await testFolder();
  const [plain, secure] = await Promise.all([portOf(betweenPlain), portOf(betweenSecure)]);
  const ofSchool = domains
    .flatMap((name) => [name, `*.${name}`])
    .map((name) => [name, `127.0.0.1:${school.port}`] as const);
  const runtime = {
    schoolHosts: ['www.korvani.test', 'course.korvani.test', 'gate.korvani.test', 'http://dev.elsewhere.test:3000'],
    resolve: {
      'www.korvani.test:80': `127.0.0.1:${plain}`,
      'gate.korvani.test': `127.0.0.1:${secure}`,
      ...Object.fromEntries(ofSchool),
    },
  };
  client = await startClient({ school, runtime, env: { HOME: home } });
});
afterAll(() => {
  for (const server of [betweenPlain, betweenSecure]) server.close();
});

school.answer('/page', { body: '<!doctype html><title>Page</title>' });

test('old http links lead to the school over https, and an attacker in the network gets no request', async () => {
  const { pageId } = await openWindow(client, 'http://www.korvani.test/page');
  expect(await client.run(pageId, `location.href + ' ' + ('KCefClient' in window)`)).toBe(
    'https://www.korvani.test/page true',
  );
  await client.run(pageId, `fetch('http://www.korvani.test/cookie').then(() => {}, () => {})`);
  await client.run(
    pageId,
    `KCefClient.invokeMethod('HttpRequest', ${text(text({ url: 'http://www.korvani.test/asked' }))})`,
  );
  await school.waitFor({ path: '/asked' });
  // The client only asks the root page for the time, without sending anything.
  expect(heard.filter((path) => path !== '/')).toEqual([]);

  const listed = await openWindow(client, 'http://dev.elsewhere.test:3000/page');
  expect(await client.run(listed.pageId, `location.href + ' ' + ('KCefClient' in window)`)).toBe(
    'http://dev.elsewhere.test:3000/page true',
  );
});

test('old http forms and downloads use https, and a page can save files that it has made', async () => {
  const cover = 'style="position:fixed;inset:0;width:100vw;height:100vh"';
  const made = `window.URL.createObjectURL(new Blob(['drawn']))`;
  const isSaved = async (name: string, content: string): Promise<boolean> =>
    (await readFile(join(home, 'Downloads', name), 'utf8').catch(() => '')) === content;
  const file = { 'content-disposition': 'attachment' };
  school.answer('/handout.zip', { body: Buffer.from('zip'), headers: file });
  school.answer('/sent', ({ body }) => ({ body: `<title>${body.toString()}</title>` }));
  const pages: [body: string, isDone: (page: number) => unknown][] = [
    [
      `<a ${cover} download="drawing.txt" onmousedown="this.href = ${made}">Save</a>`,
      () => existsSync(join(home, 'Downloads/drawing.txt')),
    ],
    [
      `<a ${cover} download="table.csv" onclick="this.href = 'data:text/csv;charset=utf-8,Ä,100%'">Save</a>`,
      () => isSaved('table.csv', 'Ä,100%'),
    ],
    [
      `<button ${cover} onclick="Object.assign(document.createElement('a'), { download: 'picture.txt', href: 'data:;base64,ZHJhd24=' }).click()">Save</button>`,
      () => isSaved('picture.txt', 'drawn'),
    ],
    [
      `<a ${cover} href="http://www.korvani.test/handout.zip">Load</a>`,
      () => existsSync(join(home, 'Downloads/handout.zip')),
    ],
    [
      `<form action="http://www.korvani.test/sent" method="post"><button ${cover} name="a" value="1">Send</button></form>`,
      async (page) => (await client.run(page, 'document.title')) === 'a=1',
    ],
  ];
  for (const [body, isDone] of pages) {
    school.answer('/form', { body: `<!doctype html>${body}` });
    const { id, pageId } = await openWindow(client, school.url('www', '/form'));
    // A page that was only just painted does not react to clicks yet.
    await client.waitFor(async () => {
      await client.click(id, 200, 200);
      return client.waitFor(() => isDone(pageId), 2000);
    });
  }
});

test('a server with an untrusted certificate gets no request, and the school is told', async () => {
  const { pageId } = await openWindow(client, school.url('www', '/page'));
  const address = 'https://gate.korvani.test/lesson';
  expect(await client.run(pageId, `fetch('${address}').then(() => 'answered', () => 'refused')`)).toBe('refused');
  await school.waitFor(({ body }) => body.includes('certificate_error') && body.includes('gate.korvani.test'), 90_000);
  await client.waitFor(() => /证书错误.*gate\.korvani\.test.*ERR_CERT_/.test(logsOf(client)));
  expect(heard).not.toContain('/lesson');
});
