/*
 * Drives a real client whose pages come from the school, from a neighbour in the same domain and
 * from the client's own folders, and checks what a stranger's frame can reach. A test hands a
 * string of code to the top page, which passes it on by postMessage to a frame; the frame
 * evaluates it and sends back the result or the error's name. The tests share one school and, but
 * for the one on long cookies, one client, so cookies, cached answers and logs outlive a test. For
 * this reason the tests use file names, paths and log texts of their own.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import { type Client, startClient } from '@test/support/client';
import { writing } from '@test/support/clientSystem';
import { homeWindow, localFolder, logsOf, openWindow, schoolOfFile } from '@test/support/home';
import { expectPageFault, testFolder } from '@test/support/tracks';

// Two minutes for a test and the same for a hook, since beforeAll has to wait for a whole client
// to start.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/**
 * The school is awaited at the top level because the answers below are registered while the module
 * loads, before beforeAll starts the client with it.
 */
const school = await schoolOfFile();

/** The neighbour is a host in the school's domain that does not belong to the school. */
const runtime = { schoolHosts: ['www.korvani.test', 'course.korvani.test', 'static.korvani.test'] };
/**
 * It shares the domain korvani.test with the school's hosts, so domain cookies and
 * `document.domain` could connect them. Only its absence from schoolHosts makes it a stranger.
 */
const neighbour = 'https://neighbour.korvani.test';

/** Runs code for the frame around it, and returns the result or the name of the error. */
const agent = `<body><script>
  addEventListener('message', async ({ data, source }) => {
    if (!data.code) return;
    const answer = await (async () => eval(data.code))().catch((error) => error.name);
    source.postMessage({ id: data.id, answer }, '*');
  });
  window.ask = (frame, code) => new Promise((done) => {
    const id = Math.random();
    addEventListener('message', ({ data }) => data.id === id && 'answer' in data && done(data.answer));
    frame.postMessage({ id, code }, '*');
  });
  window.insert = (properties) => document.body.appendChild(Object.assign(document.createElement('iframe'), properties));
  window.load = (properties) => new Promise((done) => {
    insert({ ...properties, onload: ({ target }) => done(target.contentWindow) });
  });
</script>`;
// With this header, `document.domain` still gives access to other hosts of the domain.
school.answer('/agent', { body: agent, headers: { 'origin-agent-cluster': '?0' } });
/**
 * A browser rejects a service worker whose script does not come with a JavaScript type.
 */
const script = { 'content-type': 'text/javascript' };
// A service worker can serve several pages, so it answers the source of the message. One test also
// fetches this script as plain text and looks for "running" in it.
school.answer('/service.js', { headers: script, body: 'onmessage = ({ source }) => source.postMessage("running")' });
// Reports which of these names exist inside a worker. An empty array means that none of them was
// found.
school.answer('/worker.js', {
  headers: script,
  body: `const found = ['clientToHost', 'KCefClient'].filter((name) => name in self);
    if ('serviceWorker' in navigator) found.push('serviceWorker');
    self.postMessage(found);`,
});

/**
 * Set in beforeAll, so only code that runs within a test may read it. The default argument of
 * openPage is evaluated at the call and therefore finds it.
 */
let client: Client;
beforeAll(async () => {
  client = await startClient({ school, runtime });
});

/**
 * Makes a quoted and escaped JavaScript literal of a string, so that code can be put inside other
 * code several levels deep without its quotes ending the outer string.
 */
const text = JSON.stringify;
/**
 * The frame is an expression that gives a window or a promise of one, and Promise.resolve accepts
 * both. Calls can be nested: within a frame, the code may again use `ask` and `load`, because the
 * agent page there defines them too.
 */
const within = (frame: string, code: string): string =>
  `Promise.resolve(${frame}).then((frame) => ask(frame, ${text(code)}))`;

/** Opens a page of the school that frames the neighbour and a second host of the school. */
async function openPage(
  inClient = client,
): Promise<Record<'inTop' | 'inNeighbour', (code: string) => Promise<unknown>>> {
  // The page on top is on the school's host "course", and the code of inTop runs there directly.
  const { pageId } = await openWindow(inClient, school.url('course', '/agent'));
  const inTop = (code: string): Promise<unknown> => inClient.run(pageId, code);
  // The frames are loaded one after the other because later code finds them by number: frames[0]
  // is the neighbour and frames[1] is the school's host "www". The empty `then` drops the window,
  // so that the run has no result to hand back.
  for (const src of [`${neighbour}/agent`, school.url('www', '/agent')]) {
    await inTop(`load({ src: ${text(src)} }).then(() => {})`);
  }
  return { inTop, inNeighbour: (code) => inTop(within('frames[0]', code)) };
}

test('a neighbour cannot access the school’s frames, which can still use the client and each other', async () => {
  const { inTop, inNeighbour } = await openPage();
  const reach = 'typeof top.KCefClient';
  // Different ways to a window or worker of the school. A way that worked would give a type such
  // as "object", or "made", and only a thrown SecurityError gives the expected name. The roads
  // srcdoc, blob and data first make a new page inside the neighbour and try from there.
  const roads = {
    top: reach,
    parent: 'typeof parent.KCefClient',
    sibling: 'typeof parent.frames[1].KCefClient',
    child: `load({ src: ${text(school.url('www', '/agent'))} }).then((frame) => typeof frame.KCefClient)`,
    opener: `open('').eval('typeof opener.top.KCefClient')`,
    address: `top.location = 'javascript:void 0'`,
    blank: `insert().contentWindow.eval(${text(reach)})`,
    srcdoc: within(`load({ srcdoc: ${text(agent)} })`, reach),
    blob: within(`load({ src: URL.createObjectURL(new Blob([${text(agent)}], { type: 'text/html' })) })`, reach),
    data: within(`load({ src: ${text(`data:text/html,${encodeURIComponent(agent)}`)} })`, reach),
    'worker of the school': `new Worker(${text(school.url('www', '/worker.js'))}), 'made'`,
  };
  // The soft expectation lets the loop go on, so one run reports the name of each road that is
  // open.
  for (const [name, code] of Object.entries(roads)) expect.soft(await inNeighbour(code), name).toBe('SecurityError');
  // The neighbour may start a worker from its own host, but the empty array shows that it finds
  // neither the client's names nor service workers in it.
  expect(
    await inNeighbour(`new Promise((done) => (new Worker('/worker.js').onmessage = ({ data }) => done(data)))`),
  ).toEqual([]);

  // Setting `document.domain` has an effect only if both pages set the same value, so the top page
  // does it first. The neighbour's answer is the same whichever of its two statements throws.
  const relax = `document.domain = 'korvani.test'`;
  await inTop(relax);
  expect(await inNeighbour(`${relax}; ${reach}`)).toBe('SecurityError');

  // The listener is added before the method is called, so that a quick answer is not missed.
  const answered = `new Promise((done) => {
    KCefClient.addEventListener('ReisPC', () => done(true));
    KCefClient.invokeMethod('isPC');
  })`;
  expect(await inTop(within('frames[1]', answered))).toBe(true);
  // The frame on "www" reads from "static", which is another origin. Without permission to read
  // across origins, the fetch would be rejected.
  const read = `fetch(${text(school.url('static', '/service.js'))}).then((answer) => answer.text())`;
  expect(await inTop(within('frames[1]', read))).toContain('running');
});

test('a neighbour writes nothing into the logs that the school gets', async () => {
  const { inTop, inNeighbour } = await openPage();
  const write = `console.log('written by the neighbour'), console.error('written by the neighbour')`;
  await inNeighbour(write);
  // A page of the school counts as a stranger here too, because the neighbour has framed it.
  await inNeighbour(within(`load({ src: ${text(school.url('www', '/agent'))} })`, write));
  // The error is thrown from a timer, after the code has returned. So it reaches the page as an
  // uncaught error and does not reject this run.
  await inTop(
    `console.log('written by the school'), setTimeout(() => { throw new Error('thrown by the school'); }), 0`,
  );
  expectPageFault('thrown by the school');
  // The school's two lines were written after the neighbour's. Once they have arrived in this
  // order, the absence of the earlier ones means something. `[^]*` also matches line breaks.
  await client.waitFor(() => /written by the school[^]*thrown by the school/.test(logsOf(client)));
  expect(logsOf(client)).not.toContain('written by the neighbour');
});

test('a page of the school that a neighbour has brought is refused at once, and so is a drawing that a pupil has uploaded', async () => {
  const { inTop } = await openPage();
  // The started program writes this file, so the file's existence shows whether it has run.
  const program = (name: string): string => join(client.dataDir, name);
  // Resolves with what the client reports: true for a started program, or an object with an error
  // number and a message for a refusal.
  const run = (name: string): string => `new Promise((done) => {
    KCefClient.addEventListener('RePCTryExec', done);
    KCefClient.invokeMethod('PCTryExec', ${text(writing('run', program(name)))});
  })`;
  // Goes down two levels: the top page asks the neighbour, which loads a page from "www" and asks
  // that one. The innermost page has a host of the school but a stranger around it.
  const inBrought = (code: string): Promise<unknown> =>
    inTop(within('frames[0]', within(`load({ src: ${text(school.url('www', '/agent'))} })`, code)));
  const refusal = { errNo: 1, errMsg: 'refused' };
  // Storage is read synchronously in the next check, so a refusal is thrown inside the promise's
  // function, which turns it into a rejection that `catch` can read.
  expect(await inBrought(run('brought'))).toMatchObject(refusal);
  // The page stands still until the store answers.
  expect(await inBrought(`new Promise(() => KCefClient.localData.get('a')).catch(({ message }) => message)`)).toBe(
    'localData/read: refused',
  );
  expect(await inBrought(`navigator.serviceWorker.register('/service.js').catch(() => 'refused')`)).toBe('refused');
  // The plugin takes and gives JSON text. The request names a callback, "told", and the answer
  // repeats it, so a refusal must come in this form for the page to notice it.
  const plugin = `new Promise((done) => {
    const embed = Object.assign(document.createElement('embed'), { type: 'application/x-ppapi-kppfilemanager' });
    embed.addEventListener('message', ({ data }) => done(data));
    embed.postMessage('{ "method": "getImgDir", "callback": "told" }');
  })`;
  expect(await inBrought(plugin)).toBe(JSON.stringify({ callback: 'told', parameters: refusal }));
  // A host outside schoolHosts gets no client object at all, even when the school's own page
  // frames it. `typeof` gives "undefined" for a missing name and does not throw.
  expect(await inTop(within(`load({ src: 'https://upload.korvani.test/agent' })`, 'typeof KCefClient'))).toBe(
    'undefined',
  );

  // The same call works from the top page. "brought" was asked for earlier than "called", so once
  // the second file exists, the first has had its time to appear.
  expect(await inTop(run('called'))).toBe(true);
  await client.waitFor(() => existsSync(program('called')));
  expect(existsSync(program('brought'))).toBe(false);
  // The log must name the page that started the program, not only the program.
  await client.waitFor(() => /a page starts a program.*course\.korvani\.test\/agent/.test(logsOf(client)));
});

test('a neighbour gets answers without the pupil’s login, even if the browser has cached the pupil’s', async () => {
  const isPupil = ({ headers }: { headers: { cookie?: string } }): boolean =>
    Boolean(headers.cookie?.includes('RAVOZO'));
  // Answers stay fresh for ten minutes, so a second look within the test may be served from the
  // cache.
  const kept = { 'cache-control': 'max-age=600' };
  // Like other servers, it sends a part only if the file is still the one that "If-Range" names.
  school.answer('/who.js', (request) => {
    // The body tells whether the request carried the login. "who = true" has 10 characters and
    // "who = false" has 11, so the length is enough to tell the two versions apart in the etag.
    const whole = `who = ${isPupil(request)}`;
    // Only a range with an open end is understood. Without one, the match is null and the empty
    // array leaves `first` undefined, which leads to the whole file.
    const [, first] = /^bytes=(\d+)-$/.exec(request.headers.range ?? '') ?? [];
    const headers = { ...script, ...kept, etag: `"${whole.length}"` };
    // A request without "If-Range" is compared with the current etag itself and so passes. One
    // that names the other version gets the whole file with status 200 instead of a part that
    // would not fit.
    if (!first || (request.headers['if-range'] ?? headers.etag) !== headers.etag) return { headers, body: whole };
    // For "bytes=6-" and the pupil's version, this is "bytes 6-9/10" and the body is "true".
    const part = `bytes ${first}-${whole.length - 1}/${whole.length}`;
    return { status: 206, headers: { ...headers, 'content-range': part }, body: whole.slice(Number(first)) };
  });
  // A page can read the width of a picture from another origin without permission, so the width
  // carries the answer.
  school.answer('/who.svg', (request) => ({
    headers: { 'content-type': 'image/svg+xml', ...kept },
    body: `<svg xmlns="http://www.w3.org/2000/svg" width="${isPupil(request) ? 2 : 1}" height="1"/>`,
  }));
  const { inTop, inNeighbour } = await openPage();
  // The domain makes the browser send the cookie to each host below korvani.test, including the
  // neighbour and "www".
  await inTop(`document.cookie = 'RAVOZO=1; domain=korvani.test; samesite=none; secure'`);
  // Asks for the same two addresses as a picture, as a script element and by three fetches. The
  // script is awaited first, so it has set `who` and may have filled the cache. The fetch with
  // "omit" sends no cookie but accepts a cached copy of any age, so it shows whose copy the page
  // is given.
  const look = `(async () => {
    const picture = Object.assign(new Image(), { src: 'https://www.korvani.test/who.svg' });
    await picture.decode();
    const address = 'https://www.korvani.test/who.js';
    const text = async (options) => (await fetch(address, options)).text();
    const loaded = new Promise((onload) => document.body.append(Object.assign(document.createElement('script'), { src: address, onload })));
    await loaded;
    const options = [
      { credentials: 'include' },
      { credentials: 'omit', cache: 'force-cache' },
      // A film is played in parts.
      { credentials: 'include', headers: { range: 'bytes=6-' } },
    ];
    return [picture.width, who, ...(await Promise.all(options.map(text)))];
  })()`;
  // For the pupil this is [2, true, "who = true", "who = true", "true"]. The last item is the part
  // from the sixth byte on.
  const [ofPupil, ofAnybody] = [true, false].map((is) => [is ? 2 : 1, is, `who = ${is}`, `who = ${is}`, `${is}`]);
  // The order matters: the pupil's answers are cached before the neighbour looks, and the
  // neighbour's before the school's page looks again.
  expect(await inTop(look)).toEqual(ofPupil);
  expect(await inNeighbour(look)).toEqual(ofAnybody);
  // The school's page does not get the neighbour's answer from the cache either.
  expect(await inTop(look)).toEqual(ofPupil);
});

test('what a neighbour sends with the pupil’s login says who has sent it', async () => {
  const { inTop, inNeighbour } = await openPage();
  await inTop(`document.cookie = 'RAVOZO=1; domain=korvani.test; samesite=none; secure'`);
  // These requests can be sent without reading an answer. Here the login does travel along, and
  // the Origin header must name the neighbour so that the school can tell.
  const ways = {
    beacon: (url: string) => `navigator.sendBeacon('${url}', 'x')`,
    // Following "#" keeps the page where it is, while the click also posts to the address in
    // `ping`.
    link: (url: string) => `Object.assign(document.createElement('a'), { href: '#', ping: '${url}' }).click()`,
    // The frame called "target" is made first, so that the answer loads there and not in a new
    // window. The id makes the form available as the global `form`.
    form: (url: string) => `insert({ name: 'target' }), document.body.append(Object.assign(
      document.createElement('form'), { method: 'post', action: '${url}', target: 'target', id: 'form' })), form.submit()`,
  };
  for (const [name, send] of Object.entries(ways)) {
    await inNeighbour(send(school.url('www', `/changed-by-${name}`)));
    const { headers } = await school.waitFor(`/changed-by-${name}`);
    // The name stands on both sides so that a failure shows which way it was.
    expect([name, headers.cookie, headers.origin]).toEqual([name, expect.stringContaining('RAVOZO'), neighbour]);
  }
});

test('cookies that are too long for the school lock nobody out, whoever has set them', async () => {
  // Both clients use this folder, so the second one finds the cookies that the first has kept.
  const dataDir = await testFolder();
  const first = await startClient({ school, runtime, dataDir });
  const { inTop, inNeighbour } = await openPage(first);
  // With a maximum age the cookies are stored on the disk. Without it they would be session
  // cookies, which normally end with the browser.
  const wide = 'domain=korvani.test; samesite=none; secure; max-age=600';
  await inTop(`document.cookie = 'RAVOZO=1; ${wide}'`);
  // Twenty cookies of 4000 characters make about 80,000, far more than servers usually accept in a
  // header.
  await inNeighbour(`for (let count = 0; count < 20; count++)
    document.cookie = count + '=' + 'x'.repeat(4000) + '; ${wide}'`);
  // The client may end before it answers "quit", so that failure is ignored. What counts is
  // `ended`, because the second client must not open the folder while the first still uses it.
  void first.do('quit').catch(() => {});
  await first.ended;

  const second = await startClient({ school, runtime, dataDir });
  const { pageId } = await homeWindow(second);
  // The request is JSON text that becomes an argument inside code, so it is made into a string a
  // second time below.
  const request = JSON.stringify({ url: school.url('www', '/asked-by-client') });
  await second.run(pageId, `fetch('/asked-by-page'), KCefClient.invokeMethod('HttpRequest', ${text(request)})`);
  // The exact match means that none of the wide cookies is sent and that the login has survived,
  // both for the page and for the client's own request.
  for (const asker of ['page', 'client'])
    expect((await school.waitFor(`/asked-by-${asker}`)).headers.cookie).toBe('RAVOZO=1');
});

test('a neighbour cannot open a WebSocket to a service on this machine', async () => {
  // Port 0 lets the system choose a free port, which is known only after "listening".
  const service = new WebSocketServer({ host: '127.0.0.1', port: 0 });
  onTestFinished(() => service.close());
  await once(service, 'listening');
  const { port } = service.address() as AddressInfo;
  // Makes a block of code that reports through the named function. The block can serve as the body
  // of an arrow function, as in `(done) => {…}`, or as a whole worker script.
  const open = (tell: string): string => `{
    const socket = new WebSocket('ws://127.0.0.1:${port}');
    socket.onopen = () => ${tell}('open');
    socket.onerror = () => ${tell}('refused');
  }`;
  const roads = [
    `new Promise((done) => ${open('done')})`,
    `new Promise((done) => {
      new Worker(URL.createObjectURL(new Blob([${text(open('postMessage'))}]))).onmessage = ({ data }) => done(data);
    })`,
  ];
  const { inTop, inNeighbour } = await openPage();
  // The school's page reaches the service in both ways, so a refusal for the neighbour does not
  // come from a service that is down.
  for (const road of roads) expect([await inTop(road), await inNeighbour(road)]).toEqual(['open', 'refused']);

  // The client could not refuse the sockets of a shared worker, so strangers must not get such workers in any way.
  const code = `onconnect = ({ ports: [port] }) => ${open('port.postMessage')}`;
  // The parentheses around the constructor are needed: `new insert()…` would try to construct
  // `insert` itself. Setting `onmessage` also starts the port.
  const openShared = (scope: string): string => `new Promise((done) => {
    const worker = new (${scope}.SharedWorker)(URL.createObjectURL(new Blob([${text(code)}])));
    worker.port.onmessage = ({ data }) => done(data);
  })`;
  expect(await inTop(openShared('self'))).toBe('open');
  // Where the constructor is missing, `new` on undefined throws a TypeError. New frames are tried
  // as well, because they come with globals of their own.
  const places = {
    itself: openShared('self'),
    'new frame': openShared('insert().contentWindow'),
    'sandboxed frame': openShared(`insert({ sandbox: 'allow-same-origin' }).contentWindow`),
    srcdoc: within(`load({ srcdoc: ${text(agent)} })`, openShared('self')),
    'frame of the same host': within(`load({ src: '/agent' })`, openShared('self')),
  };
  for (const [name, road] of Object.entries(places)) expect.soft(await inNeighbour(road), name).toBe('TypeError');
});

test('only the school’s pages can have service workers, and no attempt to get one ends the client', async () => {
  const { inTop, inNeighbour } = await openPage();
  // A rejected registration gives "refused". If the call threw before it made a promise, the
  // answer would be the error's name and the test would fail.
  const attempt = (container: string, script: string, scope: string): string =>
    `${container}.register(${text(script)}, { scope: ${text(scope)} }).then(() => 'registered', () => 'refused')`;
  // The third entry borrows the method of a new frame and binds it to this page's container, which
  // passes by anything changed on the page's own object.
  const containers = [
    'navigator.serviceWorker',
    // This uses the new frame immediately, before the client can have changed it.
    'insert().contentWindow.navigator.serviceWorker',
    `({ register: insert().contentWindow.ServiceWorkerContainer.prototype.register.bind(navigator.serviceWorker) })`,
    `insert({ sandbox: 'allow-same-origin' }).contentWindow.navigator.serviceWorker`,
  ];
  const ofSchool = school.url('static', '/service.js');
  // Pairs of script and scope: two mix the hosts, one is wholly the school's and one wholly the
  // neighbour's. With four containers they make 16 attempts.
  const pairs = [
    [ofSchool, `${neighbour}/`],
    [`${neighbour}/service.js`, school.url('static')],
    [ofSchool, school.url('static')],
    [`${neighbour}/service.js`, `${neighbour}/`],
  ];
  const attempts = containers.flatMap((container) => pairs.map(([from, scope]) => attempt(container, from, scope)));
  for (const code of attempts) expect(await inNeighbour(code), code).toBe('refused');

  // The page is on "course" and the script on "static". Browsers refuse a service worker script
  // from another origin, even for the school.
  expect(await inTop(attempt('navigator.serviceWorker', ofSchool, '/'))).toBe('refused');
  // The listener comes first, and `ready` waits until the worker is active. A script at the root
  // has the scope "/", which includes this page.
  const running = `new Promise(async (done) => {
    const { serviceWorker } = navigator;
    serviceWorker.onmessage = ({ data }) => done(data);
    await serviceWorker.register('/service.js');
    (await serviceWorker.ready).active.postMessage('');
  })`;
  expect(await inTop(running)).toBe('running');
});

test('only the school’s and the client’s own pages and workers can read the client’s folders', async () => {
  // The client serves its folder Temp under client.invalid, so this folder and the address below
  // belong together.
  const folder = join(localFolder(client), 'Temp/lecture/slides');
  const base = 'https://client.invalid/lecture/slides/';
  const read = `fetch('${base}a.json').then((answer) => answer.json()).catch(() => 'nothing')`;
  // One script for three kinds of workers: a dedicated one can post at once, a shared one waits
  // for a connection, and a service worker answers the source of a message.
  const reader = `const told = (port) => ${read}.then((found) => port.postMessage(found));
    if (self.postMessage) told(self);
    self.onconnect = ({ ports }) => told(ports[0]);
    self.onmessage = ({ source }) => told(source);`;
  // This page makes its requests first of all, and hides its address.
  const first = `<meta name="referrer" content="no-referrer"><script src="${base}a.js"></script><script>
    const request = new XMLHttpRequest();
    request.open('GET', '${base}a.json', false);
    request.send();
    parent.postMessage({ first: [window.loaded ?? 'nothing', request.responseText || 'nothing'] }, '*');
  </script>`;
  // The quotes inside a.json belong to the content, since the file must be valid JSON. The script
  // a.js leaves its mark in a global variable.
  const files = {
    'a.json': '"mine"',
    'a.js': 'loaded = "mine"',
    'agent.html': agent,
    'reader.js': reader,
    'first.html': first,
  };
  await mkdir(folder, { recursive: true });
  for (const [name, content] of Object.entries(files)) await writeFile(join(folder, name), content);
  // The school answers with the same two files, so relative names like "reader.js" work in frames
  // on its hosts as well as in the client's folder.
  school.answer('/reader.js', { headers: script, body: reader });
  school.answer('/first.html', { body: first });

  const from = (port: string) => `new Promise((done) => (${port}.onmessage = ({ data }) => done(data)))`;
  // A stranger has no SharedWorker, which counts here as having read nothing instead of as an
  // error.
  const fromShared = (address: string) =>
    `self.SharedWorker ? ${from(`new SharedWorker(${address}).port`)} : 'nothing'`;
  const blob = `URL.createObjectURL(new Blob([${text(reader)}]))`;
  // Each road ends with "mine" if it could read the file and with "nothing" if not. "false
  // referrer" gives a page the folder as its base address, so "./a.json" leads there although the
  // page does not come from there.
  const roads = {
    fetch: read,
    worker: from(`new Worker('reader.js')`),
    'made worker': from(`new Worker(${blob})`),
    'shared worker': fromShared(`'reader.js'`),
    'made shared worker': fromShared(blob),
    blank: `insert().contentWindow.eval(${text(read)})`,
    srcdoc: within(`load({ srcdoc: ${text(agent)} })`, read),
    sandbox: within(`load({ src: location.href, sandbox: 'allow-scripts' })`, read),
    'false referrer': within(
      `load({ srcdoc: ${text(`<base href="${base}">${agent}`)} })`,
      `import('./a.json', { with: { type: 'json' } }).then((module) => module.default, () => 'nothing')`,
    ),
  };
  const { pageId } = await openWindow(client, school.url('course', '/agent'));
  const inTop = (code: string): Promise<unknown> => client.run(pageId, code);
  const frames = [
    [`${neighbour}/agent`, 'nothing'],
    [school.url('www', '/agent'), 'mine'],
    [`${base}agent.html`, 'mine'],
  ];
  // Each round adds one frame and waits for it, so the index in this list is also the frame's
  // number in the page.
  for (const [index, [src, found]] of frames.entries()) {
    await inTop(`load({ src: ${text(src)} }).then(() => {})`);
    for (const [name, code] of Object.entries(roads)) {
      // As in every browser, a page in a sandbox reads nothing.
      const expected = name === 'sandbox' ? 'nothing' : found;
      expect.soft(await inTop(within(`frames[${index}]`, code)), `${src}: ${name}`).toBe(expected);
    }
  }
  // The page lies outside "/reader/", so `ready` would not give this worker. The message therefore
  // goes to the one that is still being installed.
  const ofService = `new Promise(async (done) => {
    navigator.serviceWorker.onmessage = ({ data }) => done(data);
    (await navigator.serviceWorker.register('/reader.js', { scope: '/reader/' })).installing.postMessage('');
  })`;
  expect.soft(await inTop(ofService)).toBe('mine');

  // The same frame shows one page after the other.
  for (const [src, found] of [...frames, ...frames]) {
    // frames[0] shows the neighbour, the school and the client's page, and then the three again.
    // The right to read must follow the page that is shown now, not the frame or what it showed
    // before.
    const asked = `new Promise((done) => {
      onmessage = ({ data }) => data.first && done(data.first);
      frames[0].location = ${text(new URL('first.html', src))};
    })`;
    // The first value comes from the script element and the second from the synchronous request.
    // The latter is the raw text with its quotes, so it is only searched.
    expect.soft(await inTop(asked), src).toEqual([found, expect.stringContaining(found)]);
  }
});
