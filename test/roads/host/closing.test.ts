import type * as timers from 'node:timers/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { HostWindow, PageOptions } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import { openHost } from '@test/support/host';
import { expectPageFault } from '@test/support/tracks';

vi.setConfig({ testTimeout: 120_000 });

const limits = vi.hoisted(() => ({ stretch: 1 }));
vi.mock('node:timers/promises', async (load) => {
  const real = await load<typeof timers>();
  const setTimeout: typeof timers.setTimeout = (ms = 0, value, options) =>
    real.setTimeout(ms < 1000 ? ms : ms * limits.stretch, value, options);
  return { ...real, setTimeout };
});

const EVENTS = ['beforeunload', 'pagehide', 'unload'];

const page: PageOptions = {
  hosts: ['*.school.test'],
  scripts: [{ name: 'api', source: 'globalThis.api = client;', subFrames: true }],
};

/** At each of a page's last events, reads a value from the client and sends it on. */
const saving = `<script>
  for (const name of ${JSON.stringify(EVENTS)})
    addEventListener(name, () => api.send('said', location.pathname + ' ' + api.callSync('read', name)));
</script>`;

const all = (path: string): string[] => EVENTS.map((name) => `${path} ${name}`);

async function start(script = ''): Promise<{ host: BrowserHost; window: HostWindow; said: string[] }> {
  const host = await openHost({
    'https://www.school.test/page': `${saving}<script>${script}</script>`,
    'https://www.school.test/next': saving,
    'https://view.school.test/view': `${saving}<iframe src="https://frame.school.test/frame"></iframe>`,
    'https://frame.school.test/frame': saving,
  });
  const said: string[] = [];
  host.messages.on('said', (_, text) => said.push(text as string));
  host.messages.handleSync('read', (_, name) => name);
  host.messages.handle('slow', () => pause(100));
  host.messages.handle('never', () => new Promise(() => {}));
  const window = host.windows.create({ page });
  await window.page.load('https://www.school.test/page');
  return { host, window, said };
}

async function addView(window: HostWindow) {
  const view = window.createView(page);
  await view.page.load('https://view.school.test/view');
  return view;
}

const of = (said: string[], path: string): string[] => said.filter((text) => text.startsWith(path));

test('a page, its views and their frames can each send their last messages, however the window is closed', async () => {
  const {
    host,
    window: first,
    said,
  } = await start(
    `api.on('notice', () => api.invoke('slow').then(() => api.invoke('slow')).then(() => api.send('said', '/page saved')))`,
  );
  const ways: ((window: HostWindow) => unknown)[] = [
    (window) => window.close(),
    (window) => host.remote.pressCross(window),
    (window) => {
      window.page.send('notice');
      window.destroy();
    },
  ];
  let window = first;
  for (const end of ways) {
    const { page: closing } = window;
    window.on('close', () => closing.send('notice'));
    await addView(window);
    await end(window);
    await window.whenClosed();
    expect(of(said, '/page')).toEqual(['/page saved', ...all('/page')]);
    expect([of(said, '/view'), of(said, '/frame')]).toEqual([all('/view'), all('/frame')]);
    said.length = 0;
    window = host.windows.create({ page });
    await window.page.load('https://www.school.test/page');
    expect(said).toEqual([]);
  }

  const view = await addView(window);
  const ended = new Promise<void>((done) => view.page.once('destroyed', done));
  view.destroy();
  await ended;
  expect(said.sort()).toEqual([...all('/frame'), ...all('/view')]);
});

/** Pages that close at once are far below the time limits, which last long in these tests: a machine may be busy. */
const AT_ONCE = 30_000;
const IN_THE_END = 20_000;

function stretchLimits(): void {
  limits.stretch = 20;
  onTestFinished(() => void (limits.stretch = 1));
}

/** When a page leaves by itself, the browser raises the last events, and refuses synchronous calls in them. */
const OWN_WAY_OUT = 'Synchronous XHR in page dismissal';

const atClose = (code: string): string => `addEventListener('beforeunload', (event) => { ${code} })`;

test.each<[string, script: string, limit: number, said: string[]]>([
  ['refuses', atClose(`event.preventDefault(); event.returnValue = 'stay'`), AT_ONCE, all('/page')],
  ['asks the pupil', atClose(`confirm('Leave?')`), AT_ONCE, all('/page')],
  ['waits for an answer that never comes', atClose(`api.invoke('never')`), IN_THE_END, all('/page')],
  ['asks without end', atClose(`(async () => { for (;;) await api.invoke('slow') })()`), IN_THE_END, all('/page')],
  ['loops', atClose('for (;;);'), IN_THE_END, ['/page beforeunload']],
])('a page that %s as it closes delays neither its window nor the next', async (_, script, limit, wanted) => {
  const { host, window, said } = await start(script);
  await addView(window);
  if (limit === AT_ONCE) stretchLimits();
  const began = Date.now();
  window.close();
  expect([window.isVisible(), window.isDestroyed()]).toEqual([false, true]);
  await window.whenClosed();
  expect(Date.now() - began).toBeLessThan(limit);
  expect([of(said, '/page'), of(said, '/view')]).toEqual([wanted, all('/view')]);
  const next = host.windows.create({ page });
  await next.page.load('https://www.school.test/next');
  expect(await next.page.run('location.pathname')).toBe('/next');
});

test.each<[string, prepare: (host: BrowserHost, window: HostWindow) => Promise<unknown>, said: string[]]>([
  [
    'has crashed',
    (host, { page: { id } }) => {
      host.remote.crash(host.remote.page(id));
      return host.remote.page(id).next('gone');
    },
    [],
  ],
  ['crashes at that moment', async (host, window) => host.remote.crash(host.remote.page(window.page.id)), []],
  [
    'waits for the answer to its question',
    async (host, window) => {
      await window.page.run(`void setTimeout(() => confirm('Go on?'))`);
      await expect.poll(() => host.dialogs.shown).toHaveLength(1);
    },
    all('/page'),
  ],
  [
    'waits for a next document that never comes',
    (host, window) =>
      new Promise((asked) => {
        expectPageFault(OWN_WAY_OUT);
        host.session.onRequest(({ url }) => new Promise(() => url.endsWith('/silent') && asked(url)));
        window.page.run(`location.href = '/silent'`).catch(() => {});
      }),
    all('/page'),
  ],
  [
    'sets out for a document that never comes',
    (host, window) => {
      expectPageFault(OWN_WAY_OUT);
      host.session.onRequest(() => new Promise(() => {}));
      return window.page.run(atClose(`location.href = '/silent'`));
    },
    all('/page'),
  ],
])('a window whose page %s closes at once', async (_, prepare, wanted) => {
  const { host, window, said } = await start();
  await prepare(host, window);
  said.length = 0;
  stretchLimits();
  const began = Date.now();
  window.close();
  await window.whenClosed();
  expect(Date.now() - began).toBeLessThan(AT_ONCE);
  expect(said).toEqual(wanted);
});
