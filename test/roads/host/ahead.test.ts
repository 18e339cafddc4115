/*
 * Checks that the host has a frame waiting before a window or a local view needs one, and that
 * pages still open when the process of that frame has ended. The tests look past the windows at
 * the browser: they list its targets through the host's pipe and know a waiting frame by the
 * fragment in its address. Where windows are concerned, one is opened and closed first, and then
 * the waiting frame appears on the client's own blank page. `expect` leads it on to the blank page
 * of the school's host.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { HostWindow } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import { openHost } from '@test/support/host';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 120_000 });

const SCHOOL = 'https://www.school.test/';

/**
 * The history must have one entry: the blank page on which the frame began may not be a place to
 * which the page can go back.
 */
async function openWindow(host: BrowserHost): Promise<HostWindow> {
  const window = host.windows.create({ page: { hosts: ['www.school.test'] } });
  await window.page.load(SCHOOL);
  expect(await window.page.run('[location.href, history.length]')).toEqual([SCHOOL, 1]);
  return window;
}

const targets = async (host: BrowserHost): Promise<{ targetId: string; url: string }[]> =>
  (await host['pipe'].send('Target.getTargets', { filter: [{ type: 'webview' }] })).targetInfos;

const frames = async (host: BrowserHost): Promise<string[]> => (await targets(host)).map(({ targetId }) => targetId);

/** Waits until the frame for the next window's page has this address, and returns the frame. */
async function frameAhead(host: BrowserHost, address: string): Promise<string> {
  // The fragment tells a waiting frame from one that is in use, and the address before it tells
  // which blank page the frame has reached.
  const find = async () => (await targets(host)).find(({ url }) => url.startsWith(`${address}#page-ahead`));
  return (await vi.waitUntil(find, { timeout: 20_000, interval: 1 })).targetId;
}

async function crash(host: BrowserHost, targetId: string): Promise<void> {
  // A frame that is still being made may ignore the command.
  await host['frames'].settled();
  const { sessionId } = await host['pipe'].send('Target.attachToTarget', { targetId, flatten: true });
  // Listens before the command is sent, so that the event cannot be missed. The command itself is
  // not awaited, since the process that would answer it ends.
  const crashed = new Promise((done) => host['pipe'].on('Target.targetCrashed', done));
  host['pipe'].tell('Page.crash', undefined, sessionId);
  await crashed;
}

test('a frame is kept ready for the next page, already on its host, and is replaced if its process ends', async () => {
  const host = await openHost();
  const closeOne = async (): Promise<void> => {
    const window = await openWindow(host);
    window.close();
    await window.whenClosed();
  };
  await closeOne();
  await frameAhead(host, 'https://client.invalid/.client-blank');
  host.windows.expect(`${SCHOOL}class`);
  const led = await frameAhead(host, `${SCHOOL}.client-blank`);
  const window = await openWindow(host);
  // The window has taken the waiting frame: its id is the same, and no other frame exists beside
  // it.
  expect(await frames(host)).toEqual([led]);
  window.close();

  const targetId = await frameAhead(host, 'https://client.invalid/.client-blank');
  await crash(host, targetId);
  await openWindow(host);
});

test('a window opens although the process of the frame for it ends at that moment', async () => {
  const host = await openHost();
  const first = await openWindow(host);
  first.close();
  await first.whenClosed();
  const targetId = await frameAhead(host, 'https://client.invalid/.client-blank');
  const { sessionId } = await host['pipe'].send('Target.attachToTarget', { targetId, flatten: true });
  // Unlike `crash`, this does not wait for the end of the process, so the window is opened while
  // the process may still seem alive.
  host['pipe'].tell('Page.crash', undefined, sessionId);
  await openWindow(host);
});

test('a local view gets a frame that was made ahead, and another one if its process has ended', async () => {
  const host = await openHost();
  const window = await openWindow(host);
  window.prepareView();
  const ahead = () => frameAhead(host, 'https://client.invalid/.client-blank');
  const folder = await testFolder();
  const file = join(folder, 'page.html');
  await writeFile(file, '<p>A local page.');
  host.session.serveFolder(folder);
  const show = async (): Promise<string> => {
    const view = window.createView({ beginsLocal: true, bounds: { x: 10, y: 20, width: 300, height: 200 } });
    await view.page.loadFile(file);
    window.attach(view);
    expect(await view.page.run('[document.body.innerText, innerWidth, innerHeight]')).toEqual([
      'A local page.',
      300,
      200,
    ]);
    return (await targets(host)).find(({ url }) => url.includes('page.html'))!.targetId;
  };
  const first = await ahead();
  // The same id means that the view was shown in the waiting frame and not in a new one.
  expect(await show()).toBe(first);
  // `ahead` waits for the next waiting frame, since the first view has used up the one before.
  await crash(host, await ahead());
  await show();
});

test('the blank page on which a frame begins does not come from a service worker of the school', async () => {
  const host = await openHost();
  // Answers each navigation within its reach with a page that counts itself in `localStorage`, so
  // the count tells how many pages came from the worker.
  const worker = `addEventListener('fetch', (event) => {
    const page = '<script>localStorage.visits = Number(localStorage.visits ?? 0) + 1</script>';
    if (event.request.mode === 'navigate')
      event.respondWith(new Response(page, { headers: { 'content-type': 'text/html' } }));
  });`;
  host.session.onRequest(({ url }) => {
    const isWorker = url.endsWith('/worker.js');
    const type = isWorker ? 'text/javascript' : 'text/html';
    return { respond: { status: 200, headers: { 'content-type': type }, body: isWorker ? worker : '' } };
  });
  const first = await openWindow(host);
  await first.page.run(`navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready)`);
  const second = await openWindow(host);
  // The first window was loaded before the worker existed, so this is visit 1. Stored values are
  // text.
  expect(await second.page.run('localStorage.visits')).toBe('1');
  first.close();
  await frameAhead(host, 'https://client.invalid/.client-blank');
  host.windows.expect(`${SCHOOL}class`);
  await frameAhead(host, `${SCHOOL}.client-blank`);
  const third = await openWindow(host);
  // If the worker had also answered for the blank page on the school's host, the count would be 3
  // here.
  expect(await third.page.run('localStorage.visits')).toBe('2');
});
