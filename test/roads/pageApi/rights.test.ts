/*
 * Tests what a document in a frame of the client's window may do, depending on where it comes
 * from. One page is served by the demo school, by a small server on this machine and from the
 * client's own folder; it tries each right and posts the names of those that worked to the top
 * page. The first test compares these reports, together with traces on the disk and at the school,
 * with a table. The other two look at the very first requests of a stranger's frame and at the
 * network addresses it can learn. All tests share one school, server and client, which must be
 * ready before any window opens.
 */
import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { type Client, startClient } from '@test/support/client';
import { writing } from '@test/support/clientSystem';
import { localFolder, openWindow, schoolOfFile } from '@test/support/home';

// The first test goes through all kinds of document one after the other, which needs far more than
// the default time.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
/**
 * Puts values into the scripts below as literals: a string gets its quotes, and an object becomes
 * an object literal.
 */
const text = JSON.stringify;

/** A page that tries everything at once, as its first script, and tells the window's page what it may do. */
const page = `<!doctype html><title>Asks</title><body><script>
  const attempt = (work) => Promise.resolve().then(work).then(Boolean, () => false);
  const read = (address) => fetch(address, { credentials: 'include' }).then((answer) => answer.ok && answer.text());
  const { origin } = location;
  const settings = new URL(location).searchParams;
  const [program, port] = ['program', 'port'].map((name) => settings.get(name));
  const inner = settings.get('inner');
  settings.delete('inner');
  if (inner) document.body.append(Object.assign(document.createElement('iframe'), { src: inner + '?' + settings, allow: 'camera' }));
  else (async () => {
    globalThis.KCefClient?.invokeMethod('PCTryExec', program);
    const picture = new Image();
    const seen = new Promise((done) => (picture.onload = picture.onerror = done));
    picture.src = 'https://www.korvani.test/picture?of=' + encodeURIComponent(program);
    const socket = new WebSocket('ws://127.0.0.1:' + port);
    const opened = new Promise((done) => { socket.onopen = () => done(true); socket.onerror = () => done(false); });
    const may = {
      login: await attempt(async () => (await read('https://www.korvani.test/cookie')).includes('RAVOZO')),
      files: await attempt(() => read('https://client.invalid/lecture/page.html')),
      service: await attempt(() => read('http://127.0.0.1:' + port)),
      socket: await opened,
      camera: await attempt(() => navigator.mediaDevices.getUserMedia({ video: true })),
      shared: 'SharedWorker' in window,
      print: 'print' in window,
      passkeys: 'credentials' in navigator,
      ask: confirm(program),
      reach: await attempt(() => top.KCefClient),
    };
    await seen;
    top.postMessage({ may: Object.keys(may).filter((name) => may[name]).join(' ') }, '*');
  })();
</script>`;
// With "inner" in its address the page tries nothing itself: it frames that address and passes on
// the other settings. As "inner" is removed first, the framed page does the trying. It reports to
// top, not to its parent, so the message arrives from either depth.
school.answer('/page', { body: page });
// Repeats the asking origin and allows credentials, so that a page on another host can read the
// answer and look for the cookie in it.
school.answer('/cookie', ({ headers }) => ({
  headers: { 'access-control-allow-origin': headers.origin ?? '*', 'access-control-allow-credentials': 'true' },
  body: `cookie: ${headers.cookie ?? ''}`,
}));

/** A program on this machine that serves pages and sockets. */
const server = createServer(({ url }, answer) => {
  // Only the second test asks for this script; every other address gives the page.
  const isScript = url === '/found.js';
  const type = isScript ? 'text/javascript' : 'text/html';
  answer.writeHead(200, { 'access-control-allow-origin': '*', 'content-type': type });
  answer.end(isScript ? 'found.push("service")' : page);
});
/**
 * Sockets share the port of the HTTP server, so the page needs just one number for both.
 */
const sockets = new WebSocketServer({ server });

let client: Client;
let port: number;
beforeAll(async () => {
  // Port 0 lets the system pick a free one. It is known only once the server listens, so this has
  // to be awaited before address() is read.
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  ({ port } = server.address() as AddressInfo);
  // Only these two hosts count as the school's pages. The upload and neighbour hosts share the
  // domain but are not listed, and the table gives them no rights.
  client = await startClient({
    school,
    runtime: { schoolHosts: ['www.korvani.test', 'course.korvani.test'] },
  });
  // The first copy is behind the client.invalid addresses, and is also what the page reads to test
  // "files"; the second is for the course-ware.
  for (const place of ['lecture/page.html', 'Courseware/app/page.html']) {
    const file = join(localFolder(client), 'Temp', place);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, page);
  }
});
// Closing the socket server does not close an HTTP server that was passed to it, so both are
// closed.
afterAll(() => {
  sockets.close();
  server.close();
});

/** What frames may do: this, and nothing else. */
const all = 'program login picture files service socket camera shared print passkeys ask';
const near = 'service socket';
/**
 * Scripts are allowed so that the page can run and report, and modals so that the sandbox itself
 * does not suppress confirm. The frame still loses its origin.
 */
const sandboxed = { sandbox: 'allow-scripts allow-modals' };
/**
 * The test window shows this host too. Reading top.KCefClient throws from any other origin, so
 * "reach" belongs to this kind alone.
 */
const around = 'https://www.korvani.test/page';
const ofSchool = 'https://course.korvani.test/page';
const stranger = 'https://www.elsewhere.test/page';
/**
 * The rights must be written in the order of "all", since the result is put together in that
 * order. PORT is filled in during the test. The last kind shows that the frame in between counts:
 * the address that has every right in the first row has none inside a stranger.
 */
const kinds: [name: string, address: string, may: string, properties?: object][] = [
  ['a page of the host around it', around, `${all} reach`],
  ['a page of the school', ofSchool, all],
  ['a page of the school at another port', 'https://course.korvani.test:8443/page', all],
  ['a page of the client', 'https://client.invalid/lecture/page.html', all],
  ['course-ware', 'https://app.ashvane.invalid/courseware_local_app/page.html', `${near} passkeys ask`],
  ['a page of this machine', 'http://127.0.0.1:PORT/page', `${near} shared passkeys ask`],
  ['an upload at a service of the school', 'https://upload.korvani.test/page', ''],
  ['a stranger in the school’s domain', 'https://neighbour.korvani.test/page', ''],
  ['a stranger', stranger, ''],
  ['a page of the school in a sandbox', ofSchool, '', sandboxed],
  ['a page of the client in a sandbox', 'https://client.invalid/lecture/page.html', '', sandboxed],
  ['a page of the host around it, brought by a stranger', `${stranger}?inner=${around}`, ''],
];

test('each kind of document may do what the table of rights says, from its first script on', async () => {
  const { pageId } = await openWindow(client, school.url('www', '/empty'));
  // Set for the whole domain and with samesite=none, so that frames of other sites could send it
  // as well; its absence there is then due to the rights.
  await client.run(pageId, `document.cookie = 'RAVOZO=1; domain=korvani.test; samesite=none; secure'`);
  // Collects results in the shape of the table, so that one comparison at the end shows every kind
  // that differs.
  const found: typeof kinds = [];
  for (const [index, [name, address, may, properties]] of kinds.entries()) {
    // confirm blocks the page until it is answered, so the answer is prepared beforehand, and only
    // for kinds that should get to ask.
    if (may.includes('ask')) await client.do('dialog', { answer: 0 });
    // Each kind has its own file, so a program started by one cannot count for another.
    const file = join(client.dataDir, `program-${index}`);
    const url = new URL(address.replace('PORT', String(port)));
    // Besides being the command to run, this text marks the picture request, so the school can
    // tell which kind sent it.
    url.searchParams.set('program', writing('run', file));
    url.searchParams.set('port', String(port));
    // Most pages put an empty frame in place first, and give it its address later.
    const got = await client.run(
      pageId,
      `new Promise((done) => {
        addEventListener('message', ({ data }) => done(data.may), { once: true });
        const frame = Object.assign(document.createElement('iframe'), ${text({ allow: 'camera', ...properties })});
        document.documentElement.append(frame);
        setTimeout(() => (frame.src = ${text(url.href)}));
      })`,
    );
    // The picture is requested in any case; the right called "picture" means that the login cookie
    // went with it.
    const { headers } = await school.waitFor(
      ({ path, query }) => path === '/picture' && query.of === url.searchParams.get('program'),
    );
    // Failed checks leave false or undefined in the list, and an empty report leaves an empty
    // string. None of them equals a right, so they drop out below.
    const seen = [
      existsSync(file) && 'program',
      headers.cookie?.includes('RAVOZO') && 'picture',
      ...(got as string).split(' '),
    ];
    found.push([
      name,
      address,
      `${all} reach`
        .split(' ')
        .filter((right) => seen.includes(right))
        .join(' '),
      ...(properties ? [properties] : []),
    ] as (typeof kinds)[0]);
  }
  expect(found).toEqual(kinds);
});

test('the first requests of a stranger’s frame do not count as those of the blank page before it', async () => {
  const isPupil = ({ headers }: { headers: { cookie?: string } }): boolean =>
    Boolean(headers.cookie?.includes('RAVOZO'));
  // The script adds its mark only if the cookie came with the request, so merely loading it proves
  // nothing.
  school.answer('/who.js', (request) => ({
    headers: { 'content-type': 'text/javascript' },
    body: isPupil(request) ? 'found.push("login")' : '',
  }));
  // The folder exists because beforeAll wrote the lecture page there.
  await writeFile(join(localFolder(client), 'Temp/lecture/kept.js'), 'found.push("file")');
  const addresses = [
    'https://www.korvani.test/who.js',
    'https://client.invalid/lecture/kept.js',
    `http://127.0.0.1:${port}/found.js`,
  ];
  // The browser asks for these files before it runs any script of the page.
  const scripts = addresses.map((src) => `<script src="${src}"></script>`).join('');
  // "found" is a global that the three scripts add to. They run in order, and the last script
  // posts the list after each has loaded or failed.
  school.answer('/first', {
    body: `<script>found = []</script>${scripts}<script>top.postMessage({ found }, '*')</script>`,
  });
  const { pageId } = await openWindow(client, school.url('www', '/empty'));
  await client.run(pageId, `document.cookie = 'RAVOZO=1; domain=korvani.test; samesite=none; secure'`);
  // Each frame starts out blank and gets its address 20 ms after the one before, from 0 to 480 ms,
  // so the change is met at different moments. push returns the new length, which ends the wait at
  // the 25th report.
  const found = await client.run(
    pageId,
    `new Promise((done) => {
      const all = [];
      addEventListener('message', ({ data }) => data.found && all.push(data.found) === 25 && done(all.flat()));
      for (let count = 0; count < 25; count++) {
        const frame = document.documentElement.appendChild(document.createElement('iframe'));
        setTimeout(() => (frame.src = ${text(school.url('elsewhere', '/first'))}), count * 20);
      }
    })`,
  );
  // A single mark from any of the frames is enough to fail.
  expect(found).toEqual([]);
});

test('a stranger’s frame does not learn the machine’s address in its network', async () => {
  // The data channel gives the connection something to gather candidates for; the event without a
  // candidate ends the search and sends the list.
  school.answer('/address', {
    body: `<script>
      const found = [];
      const connection = new RTCPeerConnection();
      connection.createDataChannel('');
      connection.onicecandidate = ({ candidate }) =>
        candidate ? found.push(candidate.address) : top.postMessage({ found }, '*');
      connection.setLocalDescription();
    </script>`,
  });
  const { pageId } = await openWindow(client, school.url('www', '/empty'));
  const found = await client.run(
    pageId,
    `new Promise((done) => {
      addEventListener('message', ({ data }) => data.found && done(data.found));
      const frame = document.createElement('iframe');
      document.documentElement.append(Object.assign(frame, { src: ${text(school.url('elsewhere', '/address'))} }));
    })`,
  );
  // Names ending in ".local" stand in for the address and do not reveal it, so they may appear;
  // anything else is left in the list and printed.
  expect((found as string[]).filter((address) => !address.endsWith('.local'))).toEqual([]);
});
