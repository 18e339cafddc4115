// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest';
import type { Shell } from './shell';

const heard: unknown[] = [];
let shell: Shell;
let frame: Element;
const sockets = new EventTarget();

beforeAll(async () => {
  vi.stubGlobal('shellToHost', (text: string) => heard.push(JSON.parse(text)));
  vi.stubGlobal('screen', new EventTarget()).stubGlobal('visualViewport', new EventTarget());
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  document.exitFullscreen = () => Promise.resolve();
  document.adoptedStyleSheets = [];
  const request = { createWebRequestInterceptor: () => sockets };
  vi.spyOn(document, 'createElement').mockImplementation((name) =>
    Object.assign(document.createElementNS('http://www.w3.org/1999/xhtml', name), { request }),
  );
  await import('./shell');
  shell = (globalThis as unknown as { shell: Shell }).shell;
  void shell.add('page-1', '', null, true, { hosts: ['school.test'], serviceHosts: [] }, 'about:blank');
  frame = document.querySelector('controlledframe')!;
});

function ask(): void {
  const allow = vi.fn();
  const asking = { permission: 'fullscreen', origin: 'https://school.test', request: { allow } };
  frame.dispatchEvent(Object.assign(new Event('permissionrequest'), asking));
  expect(allow).toHaveBeenCalledOnce();
}

function change(element: Element | null): void {
  Object.assign(document, { fullscreenElement: element });
  document.dispatchEvent(new Event('fullscreenchange'));
}

test.each([
  ['https://school.test', 'wss://school.test/', 'with login'],
  ['http://127.0.0.1:8889', 'wss://school.test/', 'with login'],
  ['https://stranger.test', 'wss://school.test/', 'as anybody'],
  ['http://printer.local', 'wss://school.test/', 'as anybody'],
  ['http://printer.local', 'ws://printer.local:8080/', 'with login'],
  ['http://printer.local', 'ws://localhost:8889/', 'refused'],
  ['null', 'ws://printer.local/', 'refused'],
])('a page of %s reaches %s by WebSocket: %s', (origin, url, how) => {
  const headers = new Headers({ origin, cookie: 'login=1' });
  const opening = Object.assign(new Event('beforesendheaders', { cancelable: true }), {
    request: { url, headers },
    setRequestHeaders: () => {},
  });
  const isAllowed = sockets.dispatchEvent(opening);
  expect(isAllowed ? (headers.has('cookie') ? 'with login' : 'as anybody') : 'refused').toBe(how);
});

test('a page that has left full screen before the window hears of it is reported like any other', () => {
  ask();
  heard.length = 0;
  // The events for the beginning and the end both come only when all is over.
  for (let count = 0; count < 2; count++) change(null);
  expect(heard).toEqual([
    ['fullscreen', 'page-1'],
    ['fullscreen', ''],
    ['fullscreen', ''],
  ]);
});

test('the late end of a full screen is not taken for the end of the next one', () => {
  const again = (): void => {
    ask();
    change(frame);
    shell.endFullScreen('page-1');
    ask();
    heard.length = 0;
  };
  again();
  change(null);
  expect(heard).toEqual([['fullscreen', '']]);

  // This time the page reports the next full screen before the late end comes.
  again();
  shell.enteredFullScreen('page-1');
  change(null);
  expect(heard).toEqual([['fullscreen', 'page-1']]);
});

test('a window that is shown tells no size on its way to the one that its page already has', () => {
  const grow = (width: number): void => {
    Object.assign(window, { innerWidth: width, innerHeight: 600 });
    dispatchEvent(new Event('resize'));
  };
  shell.hold('page-1', 1920, 600);
  heard.length = 0;
  for (const width of [968, 1928]) grow(width);
  expect([heard, shell.size()]).toEqual([[], [1920, 600]]);
  grow(1920);
  grow(1000);
  expect(heard).toEqual([
    ['resize', 1920, 600],
    ['resize', 1000, 600],
  ]);
});

test('of many views the browser gets only a few at a time, and none whose page has closed before its turn', async () => {
  const begun = (): string[] =>
    [...document.querySelectorAll('controlledframe')].map((one) => (one as HTMLIFrameElement).src.split('#')[1]);
  frame.dispatchEvent(new Event('loadstop'));
  await Promise.resolve();
  const names = Array.from({ length: 14 }, (_, index) => `view-${index}`);
  const made = names.map((name) => shell.add(name, '', null, false, { hosts: [], serviceHosts: [] }, 'about:blank'));
  expect(begun()).toEqual(['page-1', ...names.slice(0, 10)]);
  shell.remove('view-10');
  await made[10];
  document.querySelectorAll('controlledframe')[1].dispatchEvent(new Event('loadstop'));
  await made[0];
  expect(begun()).toEqual(['page-1', ...names.slice(0, 10), 'view-11']);
});
