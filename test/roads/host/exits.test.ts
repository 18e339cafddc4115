import { readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { BrowserHost } from '@/shell/host';
import type { Window } from '@/shell/windows/window';
import { openHost } from '@test/support/host';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 120_000 });

const school = 'https://www.school.test';
const stranger = 'https://www.stranger.test';
const away = 'https://till.test/pay';

const cover = 'style="position:fixed;inset:0;width:100vw;height:100vh;border:0"';
const button = (code: string): string => `<button ${cover} onclick="${code}">Go</button>`;
const link = (address: string, target = '_top'): string => `<a ${cover} target="${target}" href="${address}">Go</a>`;
const blob = `window.URL.createObjectURL(new Blob(['<title>Mine</title>'], { type: 'text/html' }))`;

/** What is clicked, where it leads, and whether that opens in the person's own browser. */
const ofSchool: Record<string, [body: string, address: string, opens: boolean]> = {
  link: [link(away), away, true],
  'link for a new window': [link(away, '_blank'), away, true],
  'link to the school for a new window': [link(`${school}/terms`, '_blank'), `${school}/terms`, true],
  script: [button(`location = '${away}'`), away, true],
  'script that asks the school first': [button(`setTimeout(() => (location = '${away}'), 300)`), away, true],
  'link for a new tab': [link(away), away, true],
  'new window': [button(`window.open('${away}')`), away, true],
  'new window that gets its address later': [
    button(`const made = window.open(''); setTimeout(() => made.closed || (made.location.href = '${away}'), 300)`),
    away,
    true,
  ],
  'new window that is led to the school': [
    button(`const made = window.open('about:blank'); made.opener = null; made.focus(); made.location = '/terms'`),
    `${school}/terms`,
    true,
  ],
  form: [`<form action="${away}" method="post"><button ${cover}>Go</button></form>`, away, true],
  'redirect by the school': [link(`${school}/to-the-till`), away, true],
  'page of the school that leads on': [link(`${school}/leads-on`), away, true],
  'another program': [link('weixin://pay'), 'weixin://pay', false],
};
const ofStranger: typeof ofSchool = {
  link: [link(away), away, false],
  'link to the school': [link(`${school}/terms`), `${school}/terms`, false],
  'link to a page of the client': [link('https://client.invalid/a.html'), 'https://client.invalid/a.html', false],
  script: [button(`top.location = '${away}'`), away, false],
  form: [`<form target="_top" action="${away}"><button ${cover}>Go</button></form>`, `${away}?`, false],
  'empty page': [button(`top.location = 'about:blank'`), 'about:blank', false],
  'page without a server': [button(`top.location = ${blob}`), 'blob:', false],
  'link for a new window': [link(away, '_blank'), away, true],
};

/** The address "/slow" answers only after `slow`. */
async function openSchool(
  pages: Record<string, string>,
  slow?: Promise<void>,
): Promise<{ host: BrowserHost; told: [string, boolean][] }> {
  const host = await openHost(pages);
  const { hook } = host.session.requests as unknown as { hook: (request: { url: string }) => undefined };
  host.session.onRequest((request) => {
    if (request.url === `${school}/slow`) return slow?.then(() => hook(request));
    if (request.url !== `${school}/to-the-till`) return hook(request);
    return { respond: { status: 302, headers: { location: away } } };
  });
  const told: [string, boolean][] = [];
  host.app.on('turned-away', (_page, url, isClick) => told.push([url, isClick]));
  return { host, told };
}

/**
 * Some documents cannot be in a sandbox, such as PDFs, and the client must keep them in their frames, too. So these roads do
 * without the sandbox that a stranger's frame gets.
 */
async function removeSandboxes(host: BrowserHost, window: Window): Promise<void> {
  const expression = 'Headers.prototype.append = () => {}';
  await host['pipe'].send('Runtime.evaluate', { expression }, await window.shellSession());
}

test.each([
  ['its own page', ofSchool, (body: string) => body],
  ['a stranger’s frame', ofStranger, () => `<iframe ${cover} src="${stranger}/"></iframe>`],
])('a window never leaves the school, whatever is clicked in %s', async (_, cases, pageOf) => {
  const pages: Record<string, string> = {
    [`${school}/leads-on`]: `<meta http-equiv="refresh" content="0;url=${away}">`,
  };
  const { host, told } = await openSchool(pages);
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  await removeSandboxes(host, window);
  for (const [name, [body, address, opens]] of Object.entries(cases)) {
    told.length = 0;
    pages[`${school}/`] = `<!doctype html><title>Home</title>${pageOf(body)}`;
    pages[`${stranger}/`] = `<!doctype html>${body}`;
    await window.page.load(`${school}/`);
    const led = async (): Promise<unknown> => {
      // A page that was only just painted does not react to clicks yet.
      if (told.length === 0) await host.remote.mouse(window, 200, 200, name.endsWith('new tab') ? 'middle' : 'left');
      return told[0];
    };
    const message = name;
    await expect.poll(led, { message, interval: 500 }).toEqual([expect.stringContaining(address), opens]);
    const stays = name === 'page of the school that leads on' ? 'leads-on' : '';
    await expect.poll(() => window.page.run('location.href'), { message }).toBe(`${school}/${stays}`);
  }
});

test('a stranger’s frame cannot take the window’s page to another of its parts', async () => {
  const { host, told } = await openSchool({
    [`${school}/`]: `<!doctype html><iframe src="${stranger}/"></iframe>`,
    [`${stranger}/`]: `<script>count = 0; onmessage = () => (top.location = '${school}/#/pay' + (count++ || ''))</script>`,
  });
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  const { page } = window;
  await removeSandboxes(host, window);
  await page.load(`${school}/`);
  await page.run(`location.hash = '/home'`);
  const parts = page.run(`new Promise((done) => {
    const seen = [];
    onhashchange = ({ newURL }) => seen.push(new URL(newURL).hash) === 2 && done(seen);
    frames[0].postMessage('', '*');
  })`);
  expect(await parts).toEqual(['#/pay', '#/home']);
  expect(told).toEqual([[`${school}/#/pay`, false]]);
  await page.run(`location.hash = '/mine'`);
  expect(await page.run('location.hash')).toBe('#/mine');
  // The next address comes before the page is back.
  await page.run(`new Promise((done) => {
    let count = 0;
    const ask = () => (count++ < 20 ? (frames[0].postMessage('', '*'), setTimeout(ask, 10)) : setTimeout(done, 500));
    ask();
  })`);
  expect(await page.run('location.hash')).toBe('#/mine');
});

test('a stranger’s frame that asks for several addresses within one moment leads the window nowhere', async () => {
  const { host, told } = await openSchool({
    [`${school}/`]: `<!doctype html><iframe src="${stranger}/"></iframe>`,
    [`${stranger}/`]: `<script>
      onmessage = () => { for (const way of ['terms', 'help', 'terms']) top.location = '${school}/' + way; };
    </script>`,
  });
  host.messages.handle('mayCall', ({ mayCall }) => mayCall);
  const scripts = [{ name: 'api', source: 'window.ask = client.invoke;' }];
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'], scripts } });
  const { page } = window;
  await removeSandboxes(host, window);
  await page.load(`${school}/`);
  for (let time = 1; time <= 10; time++) {
    told.length = 0;
    await page.run(`frames[0].postMessage('', '*')`);
    await expect.poll(() => told.length).toBeGreaterThan(0);
    expect(await page.run(`(async () => [location.href, await ask('mayCall')])()`)).toEqual([`${school}/`, true]);
  }
});

test('course-ware can neither leave the class an empty page nor end its requests', async () => {
  const courseware = 'http://127.0.0.1:8080/';
  const pages = {
    [`${school}/`]: `<!doctype html><iframe src="${courseware}"></iframe>`,
    [courseware]: `<script>onmessage = ({ data }) => (top.location = data)</script>`,
  };
  let answer = (): void => {};
  const { host, told } = await openSchool(pages, new Promise((done) => (answer = done)));
  const { page } = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  await page.load(`${school}/`);
  await page.run(
    `slow = fetch('/slow').then(({ status }) => status, String); frames[0].postMessage('data:,Mine', '*')`,
  );
  await expect.poll(() => told).toEqual([['data:,Mine', false]]);
  await page.run('new Promise((done) => setTimeout(done, 300))');
  answer();
  expect(await page.run('window.slow')).toBe(200);

  // The browser shows an empty page instead of this one.
  await page.run(`frames[0].postMessage('about:version', '*')`);
  await expect.poll(() => told.length).toBe(2);
  await expect.poll(() => page.run('location.href')).toBe(`${school}/`);
});

test('a stranger’s page in a view cannot pass for the blank page on which the next view begins', async () => {
  const { host } = await openSchool({
    [`${stranger}/`]: `<script>
      setInterval(() => history.replaceState(null, '', '/.client-blank#page-' + (window.next ?? 0)));
    </script>`,
  });
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  const { page } = window.createView({ hosts: ['www.school.test'] });
  await page.load(`${stranger}/`);
  const name = `page-${page.id + 1}`;
  await page.run(`new Promise((done) => { next = ${page.id + 1}; setTimeout(done, 100); })`);
  const next = window.createView({ hosts: ['www.school.test'] }).page;
  await next.load(`${school}/`);
  expect([name, await page.run('location.origin'), await next.run('location.origin')]).toEqual([
    `page-${next.id}`,
    stranger,
    school,
  ]);
});

test('a link to a file saves it, also from a host of the school that has no pages', async () => {
  const home = await testFolder();
  vi.stubEnv('HOME', home);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { host } = await openSchool({});
  const { hook } = host.session.requests as unknown as { hook: (request: { url: string }) => undefined };
  const headers = { 'content-type': 'text/plain', 'content-disposition': 'attachment' };
  host.session.onRequest((request) =>
    request.url.endsWith('.txt') ? { respond: { status: 200, headers, body: 'Lesson' } } : hook(request),
  );
  const hosts = { hosts: ['www.school.test'], serviceHosts: ['files.school.test'] };
  const window = host.windows.create({ width: 600, height: 400, page: hosts });
  await window.page.load(`${school}/`);
  for (const file of [`${school}/page.txt`, 'https://files.school.test/service.txt']) {
    await window.page.run(`document.body.innerHTML = ${JSON.stringify(link(file))}`);
    const saved = async (): Promise<string[]> => {
      // A page that was only just painted does not react to clicks yet.
      await host.remote.mouse(window, 200, 200);
      return (await readdir(home, { recursive: true })).map((path) => basename(path));
    };
    await expect.poll(saved, { interval: 500 }).toContain(basename(file));
  }
});

test('a link in a PDF leads where other links do', async () => {
  /** Its only page is a link. */
  const pdf = (address: string): string => `%PDF-1.4
    1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
    2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj
    3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Annots[4 0 R]>> endobj
    4 0 obj <</Type/Annot/Subtype/Link/Rect[0 0 595 842]/A<</S/URI/URI(${address})>>>> endobj
    trailer <</Root 1 0 R>>`;
  const { host, told } = await openSchool({ [`${school}/`]: `<iframe ${cover} src="/book.pdf"></iframe>` });
  const { hook } = host.session.requests as unknown as { hook: (request: { url: string }) => undefined };
  let address = '';
  host.session.onRequest((request) =>
    request.url.endsWith('.pdf')
      ? { respond: { status: 200, headers: { 'content-type': 'application/pdf' }, body: pdf(address) } }
      : hook(request),
  );
  let tabs = 0;
  host['pipe'].on('Target.targetCreated', ({ targetInfo: { type, url } }) => type === 'page' && url === away && tabs++);
  const hosts = ['www.school.test'];
  const window = host.windows.create({ width: 600, height: 400, page: { hosts } });
  const clickUntil = (result: () => unknown, button: 'left' | 'middle' = 'left') => {
    const click = async (): Promise<unknown> => {
      const found = await result();
      // The browser needs a moment to show a PDF. Its list of pages is at the left.
      if (!found) await host.remote.mouse(window, 450, 200, button);
      return found;
    };
    return expect.poll(click, { interval: 500 });
  };
  for (const [link, leadsTo, button] of [
    [away, away, 'left'],
    [away, away, 'middle'],
    // Many links lack their scheme.
    ['www.till.test/pay', 'http://www.till.test/pay', 'left'],
  ] as const) {
    [address, told.length] = [link, 0];
    await window.page.load(`${school}/`);
    await clickUntil(() => told[0], button).toEqual([leadsTo, true]);
    // After such a link, the browser can mix up the order in which it reports the documents of the next PDF.
    address = `${school}/terms`;
    await window.page.load(`${school}/`);
    await clickUntil(() => window.page.run(`frames[0].location.pathname === '/terms'`).catch(() => false)).toBe(true);
  }

  // A stranger's PDF in a view leads the view on, as in a browser's tab.
  address = away;
  const view = window.createView({ hosts, bounds: { x: 0, y: 0, width: 600, height: 400 } });
  window.attach(view);
  await view.page.load(`${stranger}/book.pdf`);
  await clickUntil(() => view.page.url() === away).toBe(true);
  expect(tabs).toBe(0);
});
