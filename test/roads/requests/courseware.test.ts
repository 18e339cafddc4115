import { mkdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { createServer, get } from 'node:http';
import { connect } from 'node:net';
import { networkInterfaces } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { School } from '@school/server';
import { browserOutside } from '@test/support/browser';
import { startClient, type Client } from '@test/support/client';
import { homeWindow, localFolder } from '@test/support/home';
import { pixel } from '@test/support/pictures';
import { startTrialSchool } from '@test/support/trial/school';
import { openPage, type TestPage } from './page';

let school: School;
let client: Client;
let page: TestPage;
/** Another program that occupies the first port of the file server, if nothing else has it already. */
const asked: string[] = [];
const stranger = createServer(({ url = '' }, response) => {
  asked.push(url);
  response.end('window.isRobbed = true');
});

/** Enters a class, and waits for its new file server. */
async function enterClass(): Promise<void> {
  const starts = (): number => client.output.split('开启本地代理').length;
  const before = starts();
  const option = JSON.stringify({ enter: school.url('course', `/classroom/${before}`) });
  await page.run(`KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(option)})`);
  await client.waitFor(() => starts() > before);
}

const coursewareFolder = (): string => join(localFolder(client), 'Temp');

async function putFile(path: string, content: string | Buffer): Promise<void> {
  const file = join(coursewareFolder(), path);
  await mkdir(dirname(file), { recursive: true });
  await writeFile(file, content);
}

beforeAll(async () => {
  await new Promise<void>((done) => stranger.once('error', () => done()).listen(8889, '127.0.0.1', done));
  school = await startTrialSchool();
  client = await startClient({ school, env: { CLIENT_BROWSER: await browserOutside(school.port) } });
  page = await openPage(client, school);
});
afterAll(async () => {
  stranger.close();
  await school.close();
});

const inCourseware = (path: string): string => school.url('static', `/x/courseware_local_app/${path}`);

/** Shows a page of course-ware in a frame, and returns what it tells the page around it. */
const framed = (path: string): Promise<unknown> =>
  page.run(`new Promise((done) => {
    addEventListener('message', ({ data }) => done(data), { once: true });
    document.body.append(Object.assign(document.createElement('iframe'), { src: '${inCourseware(path)}' }));
  })`);

/** Returns where the file server is. Only a page that comes from there knows that. */
async function findServer(): Promise<{ port: string; key: string }> {
  await putFile('Courseware/app/where.html', '<script>parent.postMessage(location.href, "*")</script>');
  const { port, pathname } = new URL((await framed('where.html')) as string);
  return { port, key: pathname.slice(0, pathname.indexOf('/Courseware')) };
}

/** Sends exactly this path to the file server, and returns the status of the answer. */
const ask = (port: string, path: string): Promise<number | undefined> =>
  new Promise((done, fail) => {
    get({ host: '127.0.0.1', port, path }, (answer) => done(answer.resume().statusCode)).on('error', fail);
  });

const refuses = (port: string, address: string): Promise<boolean> =>
  new Promise((done) => {
    const socket = connect(Number(port), address, () => done(false)).on('error', () => done(true));
    socket.on('connect', () => socket.destroy());
  });

test('pages from the internet get course-ware from this machine, with any file name, even before a class', async () => {
  await putFile('Courseware/app/lesson/a.js', 'window.lesson = "local"');
  await page.load('script', `${inCourseware('lesson/a.js')}?v=2`);
  expect(await page.run('lesson')).toBe('local');

  await putFile('Courseware/data/第一课 1/100%.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>');
  const picture = school.url('static', '/courseware_local_data/第一课 1/100%.svg');
  await page.load('img', picture);
  const answer = await page.run(`fetch('${picture}', { headers: { 'x-lesson': '1' }, redirect: 'error' }).then((one) =>
    [one.url, one.headers.get('content-type')])`);
  expect(answer).toEqual([new URL(picture).href, 'image/svg+xml']);
  await putFile('lecture/7/long.txt', 'a'.repeat(300_000));
  expect(await page.fetch('https://client.invalid/lecture/7/long.txt')).toHaveLength(300_000);
  await expect(page.load('script', inCourseware('none.js'))).rejects.toThrow('not loaded');
  expect(school.requests.filter(({ url }) => url.includes('_local_'))).toEqual([]);
  expect([asked, await page.run('"isRobbed" in window')]).toEqual([[], false]);
});

test('a page of course-ware can load files beside it, also by paths from the root', async () => {
  await putFile('Courseware/app/beside.js', 'seen.push("beside")');
  await putFile('Courseware/data/root.js', 'seen.push("root")');
  await putFile(
    'Courseware/app/lesson.html',
    `<script>seen = []</script><script src="beside.js"></script><script src="/Courseware/data/root.js"></script>
    <script>parent.postMessage(seen.join(), "*")</script>`,
  );
  expect(await framed('lesson.html')).toBe('beside,root');
});

test('the address of a folder shows its page, in which modules, workers and WebAssembly run', async () => {
  await putFile('Courseware/app/game/part.mjs', 'export const part = "module"');
  await putFile('Courseware/app/game/worker.js', 'postMessage("worker")');
  await putFile('Courseware/app/game/empty.wasm', Buffer.from('\0asm\x01\0\0\0', 'latin1'));
  await putFile(
    'Courseware/app/game/index.html',
    `<script type="module">
      import { part } from './part.mjs';
      await WebAssembly.compileStreaming(fetch('empty.wasm'));
      new Worker('worker.js').onmessage = ({ data }) => parent.postMessage([part, data, location.search].join(), '*');
    </script>`,
  );
  for (const address of ['game', 'game/']) expect(await framed(`${address}?level=2`)).toBe('module,worker,?level=2');
  const scheme = 'https://lesson.ashvane.invalid/courseware_local_app/game';
  expect(await page.run(`import('${scheme}/part.mjs').then(({ part }) => part)`)).toBe('module');
  expect(await page.fetch(scheme)).toContain('part.mjs');
});

test('a frame with course-ware can show a PDF', async () => {
  await putFile('Courseware/app/sheet.pdf', await readFile('school/media/handout.pdf'));
  await putFile(
    'Courseware/app/sheet.html',
    '<style>* { margin: 0; border: 0 }</style><iframe src="sheet.pdf"></iframe>',
  );
  await page.run(`void (document.body.innerHTML =
    '<style>* { margin: 0 }</style><iframe style="border: 0" src="${inCourseware('sheet.html')}"></iframe>')`);
  const { id } = await homeWindow(client, '/page');
  // The viewer's own bar is dark.
  await expect.poll(async () => pixel(await client.picture(id), 150, 5), { timeout: 20_000 }).toMatch(/^#[0-4]/);
});

test('parts of a film can be requested, also at the special address of course-ware', async () => {
  await putFile('Courseware/app/film.mp4', Buffer.from('0123456789'));
  const part = (url: string, range: string): Promise<unknown> =>
    page.run(`fetch('${url}', { headers: { range: 'bytes=${range}' } }).then(async (one) =>
      [one.status, one.headers.get('content-range'), await one.text()])`);
  const film = inCourseware('film.mp4');
  expect(await part(film, '2-4')).toEqual([206, 'bytes 2-4/10', '234']);
  expect(await part(film, '7-')).toEqual([206, 'bytes 7-9/10', '789']);
  expect(await part(film, '-2')).toEqual([206, 'bytes 8-9/10', '89']);
  expect(await part(film, '10-')).toEqual([416, 'bytes */10', '']);
  const scheme = 'https://lesson.ashvane.invalid/courseware_local_app/';
  expect(await part(`${scheme}film.mp4`, '2-4')).toEqual([206, 'bytes 2-4/10', '234']);
  expect(await page.fetch(`${scheme}film.mp4?v=1`)).toBe('0123456789');
  await expect(page.fetch(`${scheme}none.mp4`)).rejects.toThrow('Failed to fetch');
});

test('the special address of course-ware only gives access to the folder that it names', async () => {
  await Promise.all(
    ['Courseware/app/in/a.txt', 'Courseware/data/a.txt', 'lecture/a.txt'].map((path) => putFile(path, 'a')),
  );
  await symlink(join(coursewareFolder(), 'lecture'), join(coursewareFolder(), 'Courseware/app/out'));
  const scheme = 'https://lesson.ashvane.invalid/courseware_local_app/';
  expect(await page.fetch(`${scheme}in%2f..%2fin/a.txt`)).toBe('a');
  for (const path of ['..%2f..%2flecture/a.txt', '%2e%2e%2fdata/a.txt', 'out/a.txt']) {
    await expect(page.fetch(scheme + path), path).rejects.toThrow('Failed to fetch');
  }
});

test('only course-ware is served, and only to this machine', async () => {
  await putFile('Courseware/app/a.js', '1');
  const { port, key } = await findServer();
  // The first port is occupied. If another road's client had it, that may have ended since, so nothing is checked then.
  if (stranger.listening) expect(port).not.toBe('8889');
  const store = 'config.json';
  await symlink(join(client.dataDir, 'appData/korvani', store), join(coursewareFolder(), 'Courseware/app/link'));
  expect(await ask(port, `${key}/Courseware/app/a.js`)).toBe(200);
  // Other browsers and accounts on this machine do not know the key, so they get nothing.
  expect(await ask(port, '/Courseware/app/a.js')).toBe(404);
  for (const path of [
    `/../../${store}`,
    `/..%2f..%2f${store}`,
    `/%2e%2e/%2e%2e/${store}`,
    '/Courseware/app/link',
    '/',
    '/%00',
  ]) {
    expect([path, await ask(port, key + path)]).toEqual([path, 404]);
  }
  const others = Object.values(networkInterfaces()).flatMap((all = []) => all.filter(({ internal }) => !internal));
  for (const { address, scopeid } of others) if (!scopeid) expect(await refuses(port, address)).toBe(true);
});

test('the next class gets its course-ware even if a request from the last class still hangs', async () => {
  await putFile('Courseware/app/large', Buffer.alloc(50_000_000));
  await putFile('Courseware/app/next.js', 'window.next = true');
  const { port, key } = await findServer();
  const hanging = connect(Number(port), '127.0.0.1');
  hanging.on('error', () => {}).write(`GET ${key}/Courseware/app/large HTTP/1.1\r\nhost: x\r\n\r\n`);
  await new Promise((done) => hanging.once('readable', done));
  await enterClass();
  await page.load('script', inCourseware('next.js'));
  // The new server may have another port, since another road's client can take the last one in between.
  const next = await findServer();
  expect(await ask(next.port, `${next.key}/Courseware/app/next.js`)).toBe(200);
  hanging.destroy();
});
