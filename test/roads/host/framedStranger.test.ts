import { once } from 'node:events';
import { readdir, readFile, writeFile } from 'node:fs/promises';
import { type RequestListener, type Server, createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { WebSocketServer } from 'ws';
import type { HostPage } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import type { Page } from '@/shell/pages/page';
import { browserOutside, browserWith } from '@test/support/browser';
import { openHost } from '@test/support/host';
import { expectPageFault, testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 120_000 });

async function serve(answer: RequestListener): Promise<{ server: Server; port: number }> {
  const server = createServer(answer).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return { server, port: (server.address() as AddressInfo).port };
}

/** Runs the code that its parent sends, and returns the result. */
const agent = `<!doctype html><script>
  const read = (address) => fetch(address).then((answer) => answer.text(), () => 'refused');
  const readInWorker = (address) => new Promise((done) => {
    const code = 'fetch("' + address + '").then((answer) => answer.text(), () => "refused").then(postMessage)';
    new Worker(URL.createObjectURL(new Blob([code]))).onmessage = ({ data }) => done(data);
  });
  const frame = (address) => new Promise((done) => {
    addEventListener('message', ({ data }) => data.mine && done(data.mine));
    const onload = () => setTimeout(done, 500, 'refused');
    document.body.append(Object.assign(document.createElement('iframe'), { src: address, onload }));
  });
  addEventListener('message', async ({ data, source }) => data.code && source.postMessage({ answer: await eval(data.code) }, '*'));
</script><body>`;

/** Gives the page a single frame of this address, and returns a function that runs code in the frame. */
async function insertFrame(page: HostPage, src: string, tag = 'iframe'): Promise<(code: string) => Promise<unknown>> {
  await page.run(`new Promise((onload) => {
    const properties = { src: '${src}', data: '${src}', onload };
    document.body.replaceChildren(Object.assign(document.createElement('${tag}'), properties));
  }).then(() => {})`);
  return (code) =>
    page.run(`new Promise((done) => {
      addEventListener('message', ({ data }) => 'answer' in data && done(data.answer), { once: true });
      frames[0].postMessage({ code: ${JSON.stringify(code)} }, '*');
    })`);
}

/**
 * No script can read the first two headers, and some functions refuse the third one, which is half a character. Node.js
 * sends such bytes as they are only before a body that consists of bytes, too.
 */
const chinese = new Map([
  ['x-name', Buffer.from('课').toString('latin1')],
  ['set-cookie', `name=${Buffer.from('课').toString('latin1')}`],
  ['x-half', '\xed\xa0\x80'],
]);

/** Opens a page of the school that frames a stranger's page. Returns functions that run code in them. */
async function openPage(host: BrowserHost, port: number, stranger: string) {
  host.session.onRequest(() => undefined);
  host.session.on('completed', () => {});
  const school = `http://school.test:${port}`;
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: [school] } });
  const { page } = window;
  await page.load(school);
  return { window, page, inFrame: await insertFrame(page, `http://${stranger}:${port}/`) };
}

test('a framed stranger cannot read a service on this machine, even by a public name that leads here', async () => {
  const { port: outside } = await serve((_, response) => response.setHeader('content-type', 'text/html').end(agent));
  const { port: here } = await serve(({ url }, response) => {
    response.setHeader('content-type', 'text/html');
    response.end(url === '/frame' ? `<script>parent.postMessage({ mine: 'mine' }, '*')</script>` : 'mine');
  });
  const { port: beside } = await serve((_, response) => response.end('beside'));
  const resolve = { '*.test': '127.0.0.1', '*.local': '127.0.0.1' };
  const host = await openHost({}, { browser: await browserOutside(outside, beside), resolve });
  const { page, inFrame } = await openPage(host, outside, 'stranger.test');
  for (const way of ['read', 'readInWorker', 'frame']) {
    const code = `${way}('http://innocent.test:${here}/${way}')`;
    expect([await page.run(code), await inFrame(code)], way).toEqual(['mine', 'refused']);
  }
  expect(await inFrame(`read('http://innocent.test:${outside}/')`)).toContain('doctype');

  // Another machine in the pupil's network is a stranger, too, but reaches itself, at its other ports as well.
  const { inFrame: inNeighbour } = await openPage(host, outside, 'printer.local');
  expect(await inNeighbour(`read('http://127.0.0.1:${here}/')`)).toBe('refused');
  expect(await inNeighbour(`read('http://printer.local:${outside}/')`)).toContain('doctype');
  expect(await inNeighbour(`read('http://printer.local:${beside}/')`)).toBe('beside');
});

test('a stranger’s WebSocket to the school has no login, even from a host in the school’s domain', async () => {
  const { port, server } = await serve((_, response) => response.setHeader('content-type', 'text/html').end(agent));
  const sockets = new WebSocketServer({ server });
  sockets.on('connection', (socket, { headers }) => socket.send(headers.cookie ?? 'nobody'));
  const host = await openHost({}, { resolve: { '*.test': '127.0.0.1' } });
  const { page, inFrame } = await openPage(host, port, 'neighbour.school.test');
  await page.run(`document.cookie = 'login=1; domain=school.test'`);
  const who = (name: string): string => `new Promise((done) => {
    new WebSocket('ws://${name}:${port}').onmessage = ({ data }) => done(data);
  })`;
  expect(await page.run(who('school.test'))).toBe('login=1');
  expect(await inFrame(who('school.test'))).toBe('nobody');
  // Cookies for the whole domain also belong to the stranger.
  expect(await inFrame(who('neighbour.school.test'))).toBe('login=1');
});

test('a click into a stranger’s frame puts nothing into the window, and leads only a stranger’s page elsewhere', async () => {
  const { port } = await serve(({ url }, response) => {
    response.setHeader('content-type', url === '/pdf' ? ['application/pdf', 'text/html'] : 'text/html');
    if (url === '/chinese' || url === '/moved') response.setHeaders(chinese);
    if (url === '/moved') response.statusCode = 302;
    response.end(Buffer.from(agent));
  });
  const host = await openHost({}, { resolve: { '*.test': '127.0.0.1' } });
  const { window, page } = await openPage(host, port, 'stranger.test');
  /** Clicks until the frame has noticed it, since a page that was only just painted does not react yet. */
  const click = async (inClicked: (code: string) => Promise<unknown>, code: string): Promise<void> => {
    await inClicked(`clicked = false; onclick = () => { clicked = true; try { ${code} } catch {} }; 0`);
    const isClicked = async (): Promise<unknown> => {
      await host.remote.mouse(window, 100, 100);
      return inClicked('clicked').catch(() => true);
    };
    await expect.poll(isClicked, { interval: 500 }).toBe(true);
  };
  const ways = {
    'an empty page with one of the client’s names': `
      const made = open('about:blank'); made.home = top;
      made.eval('setInterval(() => home.document.write("Sign in"))');
      top.location = 'about:blank#page-1'`,
    'a page of his own': `top.location = URL.createObjectURL(new Blob(['Sign in'], { type: 'text/html' }))`,
  };
  const stranger = `http://stranger.test:${port}/`;
  const frames = {
    'a frame': () => insertFrame(page, stranger),
    'an object': () => insertFrame(page, stranger, 'object'),
    'a page that is also called a PDF': () => insertFrame(page, `${stranger}pdf`),
    'a page with a Chinese name': () => insertFrame(page, `${stranger}chinese`),
    'a page that has moved, but does not say where': () => insertFrame(page, `${stranger}moved`),
  };
  // Captchas and others begin with this line, and must go on.
  const domain = await (await frames['a frame']())(`(async () => (document.domain = 'stranger.test'))().catch(String)`);
  expect(domain).toBe('stranger.test');
  for (const [frame, insert] of Object.entries(frames)) {
    for (const [name, code] of Object.entries(ways)) {
      await page.run('isHome = true');
      await click(await insert(), code);
      expect(await page.run('window.isHome'), `${name}, by ${frame}`).toBe(true);
    }
  }

  // A bank's page may ask for a code in a frame, which then leads the whole page on.
  const view = window.createView({
    hosts: [`http://school.test:${port}`],
    bounds: { x: 0, y: 0, width: 600, height: 400 },
  });
  window.attach(view);
  await view.page.load(`http://bank.test:${port}/`);
  const paid = `http://code.test:${port}/paid`;
  void click(await insertFrame(view.page, `http://code.test:${port}/`), `top.location = '${paid}'`).catch(() => {});
  await expect.poll(() => view.page.url()).toBe(paid);
});

test('a stranger’s frame cannot reach into his PDF beside it, which has no sandbox', async () => {
  let isChinese = false;
  const { port } = await serve(({ url }, response) => {
    response.setHeader('content-type', url === '/pdf' ? 'application/pdf' : 'text/html');
    // Documents that are set apart can reach each other.
    response.setHeader('document-isolation-policy', 'isolate-and-credentialless');
    if (isChinese) response.setHeaders(chinese);
    response.end(Buffer.from(url === '/pdf' ? '%PDF-1.4\ntrailer<<>>' : agent));
  });
  const stranger = `http://stranger.test:${port}`;
  const browser = await browserWith(`--unsafely-treat-insecure-origin-as-secure=${stranger}`);
  const host = await openHost({}, { browser, resolve: { '*.test': '127.0.0.1' } });
  for (isChinese of [false, true]) {
    const { page, inFrame } = await openPage(host, port, 'stranger.test');
    await page.run(`new Promise((onload) => {
      document.body.append(Object.assign(document.createElement('iframe'), { src: '${stranger}/pdf', onload }));
    }).then(() => {})`);
    expect(await inFrame(`(async () => parent.frames[1].document.contentType)().catch(String)`)).toContain(
      'SecurityError',
    );
  }
});

test('a stranger’s frame and its workers cannot hold up the class with lines in their consoles, or with downloads', async () => {
  const { port } = await serve((_, response) => response.setHeader('content-type', 'text/html').end(agent));
  const host = await openHost({}, { resolve: { '*.test': '127.0.0.1' } });
  const { window, inFrame } = await openPage(host, port, 'stranger.test');
  expectPageFault('flood');
  const session = await window.shellSession();
  const inWindow = async (expression: string): Promise<unknown> =>
    (await host['pipe'].send('Runtime.evaluate', { expression, awaitPromise: true }, session)).result.value;
  await inWindow(`lines = downloads = 0;
    const page = document.querySelector('controlledframe');
    page.addEventListener('consolemessage', () => lines++);
    page.addEventListener('permissionrequest', () => downloads++);`);
  /** Waits until the window's document has heard of everything that came before. */
  const heard = (what: string): Promise<unknown> =>
    inWindow(`new Promise((done) => setTimeout(done, 500)).then(() => ${what})`);

  const write = `for (let n = 0; n < 1000; n++) {
    console.log(n);
    reportError(new Error('flood'));
    Promise.reject(new Error('flood'));
  }`;
  // The page itself still hears of all its errors.
  expect(await inFrame(`errors = 0; onerror = () => { errors++ }; ${write}; errors`)).toBe(1000);
  expect(await heard('lines')).toBeLessThan(500);
  const inWorker = `new Promise((onmessage) => {
    const code = new Blob([${JSON.stringify(`${write}; setTimeout(postMessage, 100, 'done')`)}]);
    Object.assign(new Worker(URL.createObjectURL(code)), { onmessage });
  }).then(({ data }) => data)`;
  expect(await inFrame(inWorker)).toBe('done');
  expect(await heard('lines')).toBeLessThan(1000);

  await inFrame(`{
    const file = { download: 'file', href: URL.createObjectURL(new Blob(['file'])) };
    Object.assign(document.createElement('a'), file).click();
  }`);
  expect(await heard('downloads')).toBe(0);
});

test('a stranger’s page in a view cannot open the system’s file dialog by itself', async () => {
  const { port } = await serve(({ url }, response) => {
    response.setHeader('content-type', 'text/html');
    response.end(`<input type="file"><script>
      const open = () => document.querySelector('input').click();
      postMessage = Function.prototype.call = Reflect.apply = () => {};
      Object.defineProperty(Object.prototype, 'includeUserActivation', { get: open });
      Object.prototype.targetOrigin = '*';
      if ('${url}' === '/opens') setInterval(open, 20);
    </script>`);
  });
  const host = await openHost({}, { resolve: { '*.test': '127.0.0.1' } });
  host.session.onRequest(() => undefined);
  const pipe = host['pipe'];
  let opened = 0;
  pipe.on('Page.fileChooserOpened', () => opened++);
  const { page } = host.windows.create({ width: 600, height: 400 }).createView({ hosts: ['school.test'] });
  await page.load(`http://stranger.test:${port}/`);
  await pipe.send('Page.setInterceptFileChooserDialog', { enabled: true }, (page as Page).session);
  await page.load(`http://stranger.test:${port}/opens`);
  // The client often runs code in pages as if they had been clicked.
  await page.run('0', { userGesture: true });
  await page.run('new Promise((done) => setTimeout(done, 500))');
  expect(opened).toBe(0);
});

test('a stranger that holds all connections of the browser stops neither slides nor films of the client', async () => {
  let held = 0;
  const { port } = await serve(({ url }, response) => {
    if (url === '/hold') held++;
    else response.setHeader('content-type', 'text/html').end(agent);
  });
  const host = await openHost({}, { browser: await browserOutside(port), resolve: { '*.test': '127.0.0.1' } });
  const folder = await testFolder();
  host.session.serveFolder(folder, 'files');
  await writeFile(join(folder, 'slide'), Buffer.alloc(100_000));
  // A film of 40 MB: its player never needs what follows the pictures.
  const rest = Buffer.alloc(40_000_000);
  rest.writeUInt32BE(rest.length);
  rest.write('free', 4);
  await writeFile(join(folder, 'film.mp4'), Buffer.concat([await readFile('school/media/guide.mp4'), rest]));
  const { page, inFrame } = await openPage(host, port, 'stranger.test');
  const address = `'http://' + (n % 100) + '.stranger.test:${port}/hold'`;
  await inFrame(`for (let n = 0; n < 600; n++) fetch(${address}).catch(() => {}); 0`);
  const opensNoMore = async (): Promise<boolean> => {
    const before = held;
    await page.run('new Promise((done) => setTimeout(done, 1000))');
    return before > 200 && held === before;
  };
  await expect.poll(opensNoMore).toBe(true);

  const files = 'https://client.invalid/files';
  const slide = `fetch('${files}/slide', { signal: AbortSignal.timeout(3000) })
    .then(async (answer) => (await answer.arrayBuffer()).byteLength, () => 0)`;
  // The client notices it by the first slide that does not arrive.
  await expect.poll(() => page.run(slide)).toBe(100_000);
  const film = `new Promise((onloadeddata, onerror) => {
    Object.assign(document.createElement('video'), { src: '${files}/film.mp4', onloadeddata, onerror });
  }).then(() => 'plays')`;
  expect(await page.run(film)).toBe('plays');
});

test('a worker that ends while it loads does not look as if the browser had no connection left', async () => {
  const school = 'https://www.school.test/';
  const host = await openHost({ [school]: '<!doctype html>' });
  const folder = await testFolder();
  host.session.serveFolder(folder, 'files');
  await writeFile(join(folder, 'slide'), Buffer.alloc(2_000_000));
  const { page } = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  await page.load(school);
  const slide = `fetch('https://client.invalid/files/slide')`;
  await page.run(`(async () => {
    for (let n = 0; n < 20; n++) {
      const code = "for (let n = 0; n < 20; n++) ${slide}; setTimeout(postMessage, " + (19 - n) * 3 + ", 0)";
      const worker = new Worker(URL.createObjectURL(new Blob([code])));
      await new Promise((done) => (worker.onmessage = done));
      worker.terminate();
    }
    await new Promise((done) => setTimeout(done, 1500));
  })()`);
  const sent = vi.spyOn(host['pipe'], 'send');
  expect(await page.run(`${slide}.then(async (answer) => (await answer.arrayBuffer()).byteLength)`)).toBe(2_000_000);
  expect(sent).not.toHaveBeenCalledWith('Fetch.fulfillRequest', expect.anything());
});

test('the class does not wait behind thousands of files of a stranger, whether he gets them or not', async () => {
  const { port } = await serve((_, response) => response.setHeader('content-type', 'text/html').end(agent));
  const host = await openHost({}, { browser: await browserOutside(port), resolve: { '*.test': '127.0.0.1' } });
  const folder = await testFolder();
  host.session.serveFolder(folder, 'files');
  await writeFile(join(folder, 'small'), 'small');
  const school = `http://school.test:${port}`;
  for (const files of [`${school}/moved`, 'https://client.invalid/files']) {
    const { page, inFrame } = await openPage(host, port, 'stranger.test');
    host.session.onRequest(({ url }) => {
      if (url.includes('/moved/')) return { redirect: `${school}/there` };
      return url.endsWith('/there') ? { respond: { status: 200 } } : undefined;
    });
    await inFrame(`answered = 0;
      count = () => answered++;
      for (let n = 0; n < 8000; n++) fetch('${files}/' + n, { mode: 'no-cors' }).then(count, count);
      0`);
    for (let n = 0; n < 3; n++) {
      const small = `fetch('https://client.invalid/files/small?${n}').then((answer) => answer.text())`;
      expect(await page.run(small)).toBe('small');
    }
    expect(await inFrame('answered'), files).toBeLessThan(8000);
  }
});

test('a stranger’s frame cannot give itself addresses that hold up the class, but course-ware keeps its state there', async () => {
  const { port } = await serve((_, response) => response.setHeader('content-type', 'text/html').end(agent));
  const host = await openHost({}, { browser: await browserOutside(port), resolve: { '*.test': '127.0.0.1' } });
  const { window, page, inFrame } = await openPage(host, port, 'stranger.test');
  const fill = (letters: number): string => `(() => {
    history.replaceState(null, '', '?' + 'a'.repeat(${letters}));
    history.pushState(null, '', location.search + 'b');
    location.hash = 'c'.repeat(${letters});
    return location.search.length + location.hash.length;
  })()`;
  expect(await inFrame(fill(1000))).toBe(2003);
  expect(await inFrame(fill(1_000_000))).toBeLessThan(5000);
  expect(await page.run(fill(900_000))).toBe(1_800_003);
  const courseware = await insertFrame(page, `http://127.0.0.1:${port}/`);
  expect(await courseware(fill(900_000))).toBe(1_800_003);
  // Diagram editors keep their whole work there, and a partner's may fill a view.
  const view = window.createView({ hosts: [] });
  await view.page.load(`http://stranger.test:${port}/`);
  expect(await view.page.run(fill(900_000))).toBe(1_800_003);
});

test('a frame that has crashed leaves no dump of the memory, and loads again', async () => {
  const { port } = await serve((_, response) => response.setHeader('content-type', 'text/html').end(agent));
  const dataDir = await testFolder();
  const settings = { dataDir, browser: await browserOutside(port), resolve: { '*.test': '127.0.0.1' } };
  const host = await openHost({}, settings);
  const { page } = await openPage(host, port, 'stranger.test');
  const pipe = host['pipe'];
  const crashed = new Promise((done) => pipe.on('Inspector.targetCrashed', done));
  pipe.tell('Page.crash', undefined, host['targets'].documents.ofPage(page).find(({ isTop }) => !isTop)!.session);
  await crashed;
  const dumps = async (): Promise<string[]> =>
    (await readdir(dataDir, { recursive: true })).filter((file) => file.endsWith('.dmp'));
  await expect.poll(dumps).toEqual([]);
  const isBack = `new Promise((onload) => Object.assign(document.querySelector('iframe'), { onload, src: 'http://stranger.test:${port}/again' })).then(() => 'back')`;
  expect(await page.run(isBack)).toBe('back');
});
