import { readdirSync } from 'node:fs';
import { PNG } from 'pngjs';
import { expect, test, vi } from 'vitest';
import type { HostView, HostWindow, Rect } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import { browserWith } from '@test/support/browser';
import { openHost, plain } from '@test/support/host';
import { decode, difference, pixel } from '@test/support/pictures';

const address = (name: string): string => `https://www.school.test/${name}`;

const pages = Object.fromEntries(
  ['#ff0000', '#00ff00', '#0000ff', '#ffff00', '#ffffff'].map((colour) => [address(colour.slice(1)), plain(colour)]),
);
pages[address('clear')] =
  '<!doctype html><body style="margin:0;background:transparent"><div style="width:50px;height:400px;background:#000">';

/** A page in which every point has another colour. */
const many = `<!doctype html><body style="margin:0"><canvas width="600" height="400" style="display:block"></canvas><script>
  const context = document.querySelector('canvas').getContext('2d');
  const image = context.createImageData(600, 400);
  for (let at = 0; at < image.data.length / 4; at++) {
    const [x, y] = [at % 600, Math.floor(at / 600)];
    image.data.set([x % 256, y % 256, Math.floor(x / 256) * 16 + Math.floor(y / 256), 255], at * 4);
  }
  context.putImageData(image, 0, 0);
</script>`;

async function windowWithViews(host: BrowserHost): Promise<{ window: HostWindow; views: HostView[] }> {
  const window = host.windows.create({ width: 600, height: 400 });
  await window.page.load(address('ffffff'));
  const views = ['ff0000', '00ff00', 'clear'].map((name, index) => {
    const view = window.createView({ bounds: { x: 50 + index * 50, y: 0, width: 200, height: 400 } });
    window.attach(view);
    return { view, loaded: view.page.load(address(name)) };
  });
  await Promise.all(views.map(({ loaded }) => loaded));
  return { window, views: views.map(({ view }) => view) };
}

/** Waits until points along the middle of the window have these colours. */
async function expectColours(host: BrowserHost, window: HostWindow, wanted: Record<number, string>): Promise<void> {
  await expect
    .poll(async () => {
      const picture = decode(await host.remote.picture(window));
      return Object.fromEntries(Object.keys(wanted).map((x) => [x, pixel(picture, Number(x), 200)]));
    })
    .toEqual(wanted);
}

test('a window shows its views in their order, including transparent and hidden ones', async () => {
  const host = await openHost(pages);
  const [one, two] = await Promise.all([windowWithViews(host), windowWithViews(host)]);
  const red = '#ff0000';
  const green = '#00ff00';
  const white = '#ffffff';
  const black = '#000000';
  // The page is white. The views are red from 50, green from 100, and transparent from 150 with a black bar of 50.
  const asMade = { 25: white, 75: red, 125: green, 175: black, 225: green, 275: green, 325: white };
  await expectColours(host, one.window, asMade);

  one.window.attach(one.views[0]);
  await expectColours(host, one.window, { 75: red, 125: red, 175: red, 225: red, 275: green });
  one.window.detach(one.views[0]);
  await expectColours(host, one.window, { 75: white, 125: green, 175: black });
  // A new order does not show hidden views.
  one.window.setOrder([one.views[2], one.views[0], one.views[1]]);
  await expectColours(host, one.window, { 75: white, 125: green, 175: green });
  expect(await one.views[0].page.run('document.body.style.background')).toContain('255');

  await expectColours(host, two.window, asMade);
  expect(two.window.views()).toEqual(two.views);
});

test('a hidden page stays hidden when a picture of it is taken; if that is impossible there is an error', async () => {
  const host = await openHost(pages);
  const { window, views } = await windowWithViews(host);
  const [hidden] = views;
  window.detach(hidden);
  const expectPicture = async ({ page }: Pick<HostView, 'page'>, colour: string): Promise<void> => {
    await page.run(`document.body.style.background = '${colour}'`);
    const pictures = await Promise.all([page.capture(), page.capture({ rect: { x: 5, y: 5, width: 20, height: 20 } })]);
    expect(pictures.map((picture) => pixel(decode(picture), 10, 10))).toEqual([colour, colour]);
  };
  await Promise.all([expectPicture(hidden, '#000001'), expectColours(host, window, { 75: '#ffffff' })]);
  await expectPicture(hidden, '#000002');
  for (const [index, away] of (['minimize', 'hide'] as const).entries()) {
    window.restore();
    window[away]();
    await expect.poll(() => window.page.run('document.hidden')).toBe(true);
    await expectPicture(window, `#00010${index}`);
    await expectPicture(hidden, `#00020${index}`);
  }
  expect(await window.page.run('document.hidden')).toBe(true);
  window.show();
  window.attach(hidden);
  await expectColours(host, window, { 75: '#000201' });

  void hidden.page.run('for (;;);').catch(() => {});
  await expect(hidden.page.capture()).rejects.toThrow('no picture');
}, 120_000);

test('a picture of a part of the window shows exactly that part, views included', async () => {
  const host = await openHost({ [address('many')]: many });
  const window = host.windows.create({ width: 600, height: 400 });
  const view = window.createView({ bounds: { x: 90, y: 30, width: 480, height: 350 } });
  window.attach(view);
  await Promise.all([window.page.load(address('many')), view.page.load(address('many'))]);
  await expect.poll(async () => pixel(decode(await host.remote.picture(window)), 100, 40)).toBe('#0a0a00');

  const expectPart = async (take: (rect?: Rect) => Promise<Buffer>, asked: Rect, shown = asked): Promise<void> => {
    const wanted = new PNG(shown);
    PNG.bitblt(decode(await take()) as PNG, wanted, shown.x, shown.y, shown.width, shown.height);
    const part = decode(await take(asked));
    expect([part.width, part.height, difference(part, wanted, 0)]).toEqual([shown.width, shown.height, 0]);
  };
  const rect = { x: 170, y: 110, width: 120, height: 70 };
  const ofView = (rect?: Rect): Promise<Buffer> => view.page.capture({ rect });
  await expectPart((rect) => host.remote.picture(window, rect), rect);
  await expectPart((rect) => window.page.capture({ rect }), rect);
  await expectPart(ofView, rect);
  await expectPart(ofView, { ...rect, x: 400, y: 300 }, { x: 400, y: 300, width: 80, height: 50 });
  await expect(ofView({ ...rect, x: 480 })).rejects.toThrow('nothing of the page');
  view.page.setZoom(2);
  await expect.poll(() => view.page.run('devicePixelRatio')).toBe(2);
  await expectPart(ofView, rect, { x: 340, y: 220, width: 140, height: 130 });
});

test('cookies can be read even if the page that the client uses for this is closed meanwhile', async () => {
  const host = await openHost();
  const url = address('');
  const closing = [host.windows.create(), host.windows.create()];
  const window = host.windows.create();
  await Promise.all([...closing, window].map(({ page }) => page.load(url)));
  const { cookies } = host.session;
  const set = cookies.set({ url, name: 'login', value: 'pupil' });
  closing[0].destroy();
  await set;
  const known = cookies.get({ url });
  closing[1].destroy();
  expect(await known).toMatchObject([{ name: 'login', value: 'pupil' }]);
});

test('many views that are made at the same time all get their pages', async () => {
  const host = await openHost(pages);
  const window = host.windows.create();
  await window.page.load(address('ffffff'));
  const views = Array.from({ length: 20 }, () => window.createView());
  await Promise.all(views.map((view) => view.page.load(address('ff0000'))));
  expect(new Set(views.map((view) => view.page.url()))).toEqual(new Set([address('ff0000')]));
});

test('a view crashes alone, leaves no dump of its memory, and can be loaded again', async () => {
  const host = await openHost(pages);
  const { window, views } = await windowWithViews(host);
  const gone = new Promise((done) => views[1].page.once('gone', done));
  const lost: unknown[] = [];
  host.app.on('page-gone', (page, { reason }) => lost.push([page.id, reason]));
  const running = expect(views[1].page.run('new Promise(() => {})')).rejects.toThrow('the page is gone');
  host.remote.crash(host.remote.page(views[1].page.id));
  expect(await gone).toMatchObject({ reason: 'crashed' });
  await running;
  await expect(views[1].page.run('1 + 1')).rejects.toThrow('the page is gone');
  expect(lost).toEqual([[views[1].page.id, 'crashed']]);
  expect(readdirSync(host.app.path('userData'), { recursive: true }).join()).not.toContain('.dmp');
  expect(await window.page.run('1 + 1')).toBe(2);
  expect(await views[0].page.run('1 + 1')).toBe(2);
  await views[1].page.load(address('0000ff'));
  await expectColours(host, window, { 125: '#0000ff' });
});

test('the client is told when the browser’s graphics process ends, and the pages go on', async () => {
  const host = await openHost(pages);
  const { window } = await windowWithViews(host);
  const lost = new Promise((done) => host.app.once('child-gone', done));
  process.kill((await host.processes()).find(({ type }) => type === 'gpu')!.pid, 'SIGKILL');
  expect(await lost).toMatchObject({ type: 'gpu', reason: 'killed' });
  await expectColours(host, window, { 75: '#ff0000' });
});

test('a listener can refuse that a window is closed, by the client or by its close button', async () => {
  const host = await openHost(pages);
  const [first, second] = await Promise.all([windowWithViews(host), windowWithViews(host)]);
  let refuse = true;
  let asked = 0;
  for (const { window } of [first, second]) {
    window.on('close', (event) => {
      asked++;
      if (refuse) event.preventDefault();
    });
  }
  first.window.close();
  await host.remote.pressCross(second.window);
  await expect.poll(() => asked).toBe(2);
  expect(host.windows.all()).toHaveLength(2);
  expect(await second.window.page.run('1 + 1')).toBe(2);

  refuse = false;
  first.window.close();
  await expect.poll(() => host.windows.all()).toHaveLength(1);
  const handle = second.window.nativeHandle();
  await host.remote.pressCross(second.window);
  await expect.poll(() => host.windows.all()).toHaveLength(0);
  // The browser shows each new window for a moment, even if it is to be hidden. So the old window must be used again.
  const isKept = async (): Promise<boolean> => {
    const window = host.windows.create({ show: false });
    await window.page.load(address('ffffff'));
    return window.nativeHandle().equals(handle);
  };
  await vi.waitUntil(isKept, { timeout: 20_000 });
});

test('a window has the position, size and state that were requested', async () => {
  const host = await openHost(pages, { browser: await browserWith('--screen-info={1920x1080}{1366x768}') });
  const window = host.windows.create({ width: 0, height: 0, minWidth: 500, minHeight: 300, show: false });
  await window.page.load(address('ffffff'));
  expect(window.contentSize()).toEqual([500, 300]);
  expect(window.isVisible()).toBe(false);
  const inner = (): Promise<unknown> => window.page.run('[innerWidth, innerHeight]');
  window.show();
  await expect.poll(inner).toEqual([500, 300]);
  const view = window.createView({ bounds: { x: 0, y: 0, width: 500, height: 100 } });
  window.attach(view);
  view.follow({ width: true });
  const sharing = window.createView({ bounds: { x: 250, y: 150, width: 100, height: 30 } });
  sharing.keepShare();
  window.setBounds({ x: 40, y: 30, width: 700, height: 450 });
  await expect.poll(inner).toEqual([700, 450]);
  expect(view.bounds()).toEqual({ x: 0, y: 0, width: 700, height: 100 });
  expect(sharing.bounds()).toEqual({ x: 350, y: 225, width: 140, height: 45 });
  window.maximize();
  const { workArea } = host.displays.primary();
  await expect.poll(inner).toEqual([workArea.width, workArea.height]);
  await expect.poll(() => window.contentSize()).toEqual([workArea.width, workArea.height]);
  window.unmaximize();
  await expect.poll(inner).toEqual([700, 450]);

  // On the second screen the window fills that one, and the next window opens there.
  window.setBounds({ x: 2000 });
  window.maximize();
  await expect.poll(inner).toEqual([1366, 768]);
  await expect.poll(() => window.bounds()).toEqual({ x: 1920, y: 0, width: 1366, height: 768 });
  const next = host.windows.create({ width: 600, height: 400 });
  await next.page.load(address('ffffff'));
  await expect.poll(() => next.page.run('[screenX, screenY]')).toEqual([1920 + (1366 - 600) / 2, (768 - 400) / 2]);
});

test('windows and views can be closed while the browser is still making their frames', async () => {
  const host = await openHost(pages);
  const first = host.windows.create();
  await first.page.load(address('ffffff'));
  for (const delay of [0, 5, 10, 20, 40]) {
    const window = host.windows.create({ width: 600, height: 400 });
    await window.page.load(address('ff0000'));
    const [view] = [window.createView(), window.createView()];
    await new Promise((done) => setTimeout(done, delay));
    view.destroy();
    window.close();
  }
  expect(await first.page.run('1 + 1')).toBe(2);
  expect(host.windows.all()).toEqual([first]);
});

test('a new window reuses the browser’s window of a closed one, but none of its state', async () => {
  const host = await openHost(pages);
  const closed: string[] = [];
  const close = (window: HostWindow): void => {
    window.setBackgroundColor('#ff0000');
    window.setTitle('old');
    window.maximize();
    closed.push(window.nativeHandle().toString('hex'));
    window.close();
  };
  const { window: old, views } = await windowWithViews(host);
  close(old);
  // The old window can be used again only after its frames have gone. Until then, new ones are made.
  const window = await vi.waitUntil(
    async () => {
      const next = host.windows.create({ width: 500, height: 400 });
      await next.page.load(address('clear'));
      return closed.includes(next.nativeHandle().toString('hex')) ? next : void close(next);
    },
    { timeout: 60_000 },
  );
  old.setBounds({ width: 700 });
  old.attach(views[0]);
  old.show();
  await expectColours(host, window, { 25: '#000000', 75: '#ffffff', 175: '#ffffff' });
  expect(await window.page.run('[innerWidth, innerHeight]')).toEqual([500, 400]);
  expect([window.isMaximized(), window.state().title, host.windows.all()]).toEqual([false, undefined, [window]]);
});

test('"back" does nothing on the first page, and returns to it from the next one', async () => {
  const [first, next] = ['https://www.school.test/first', 'https://www.school.test/next'];
  const host = await openHost({ [first]: plain('#fff'), [next]: plain('#fff') });
  const { page } = host.windows.create({ page: { hosts: ['www.school.test'] } });
  await page.load(first);
  await expect.poll(() => page.run('history.length')).toBe(1);
  await page.run('history.back()');
  await page.run(`location.href = '${next}'`);
  await expect.poll(() => page.url()).toBe(next);
  await page.run('history.back()');
  await expect.poll(() => page.url()).toBe(first);
});
