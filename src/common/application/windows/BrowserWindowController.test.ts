import { beforeEach, expect, test, vi } from 'vitest';
import { studentAppConfig } from '@/config/studentAppConfig';
import { Emitter } from '@/shell/events';
import type { HostWindow, HostWindows, PageEvents, WindowEvents } from '@/shell';
import { BwLog } from '@/logger';
import { v2MonitorManage } from '@/common/monitor';
import { BrowserWindowController } from './BrowserWindowController';

class Page extends Emitter<PageEvents> {
  opened: string[] = [];
  load = async (url: string) => void this.opened.push(`address ${url}`);
  loadFile = async (path: string) => void this.opened.push(`file ${path}`);
  setUserAgent = vi.fn();
  setZoom = vi.fn();
  url = () => 'https://a.test/';
  toolsOpen = () => false;
}

class Window extends Emitter<WindowEvents> {
  page = new Page();
  ended = '';
  constructor(readonly id: number) {
    super();
  }
  close = () => void (this.ended += 'closed ');
  destroy = () => void (this.ended += 'destroyed ');
}

let made: Window[];
let bw: BrowserWindowController;
beforeEach(() => {
  studentAppConfig._bootstrap();
  made = [];
  const create = (): HostWindow => {
    made.push(new Window(made.length + 1));
    return made.at(-1) as unknown as HostWindow;
  };
  bw = new BrowserWindowController({ create } as unknown as HostWindows);
});

test.each([
  ['HTTPS://a.test/x?__tips__=1&b=2', 'address HTTPS://a.test/x?b=2'],
  ['file:///opt/a%20b.html', 'file file:///opt/a%20b.html'],
  ['/srv/http/www.html', 'file /srv/http/www.html'],
])('loads %s as %s', async (url, opened) => {
  const { id } = bw._create();
  bw._loadURL(id, url);
  await expect.poll(() => made[0].page.opened).toEqual([opened]);
});

test('a failed load is logged and reported, and the caller need not catch it', async () => {
  const log = vi.spyOn(BwLog, 'error');
  const { id } = bw._create();
  made[0].page.loadFile = () => Promise.reject(new Error('no file'));
  const errors = vi.spyOn(v2MonitorManage, 'containerError');
  bw._loadURL(id, '/none.html');
  await expect.poll(() => log).toHaveBeenCalledOnce();
  expect(log.mock.calls[0][0]).toBe('load file path error, error detail: {"name":"Error","message":"no file"}');
  expect(errors.mock.lastCall).toMatchObject([{ catch: 2, extcode: 'loadURL:/none.html', name: 'mainWindow' }]);
});

test('operations ask for an id before they touch a window', async () => {
  bw._create();
  for (const use of [() => bw._closeBw(0), () => bw._destroyOthers(0), () => bw._max(0), () => bw._loadURL(0, 'x')]) {
    expect(use).toThrow('id is a mandatory parameter');
  }
  await expect(bw._injectCss(0, '')).rejects.toThrow('id is a mandatory parameter');
  expect(made[0].ended).toBe('');
});

test('a closed window leaves the registry at once, a destroyed one only when all are destroyed', () => {
  for (let count = 0; count < 4; count++) bw._create();
  const known = (): string[] => [...bw.__BW__.keys()];
  bw._closeBw(1);
  bw._closeBw(1);
  expect(known()).toEqual(['2', '3', '4']);
  bw._destroyOthers(3);
  expect(known()).toEqual(['2', '3', '4']);
  expect(made.map(({ ended }) => ended)).toEqual(['closed ', 'destroyed ', '', 'destroyed ']);
  bw._destroyAll();
  expect(known()).toEqual([]);
});
