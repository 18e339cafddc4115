import { readFile, rm } from 'node:fs/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { DEV_PPAPI_PATH, PPAPI_FILE, pluginList } from '@/common/application/app-commandline';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { runtimeConfig } from '@/config/runtimeConfig';
import { appState } from '@/data/appState';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { Emitter } from '@/shell/events';
import { type AppEvents, host, type HostApp, type HostPage, type HostPower, type PowerEvents } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { APPInitLog } from '@/logger';
import { cookieStore } from '@test/support/units';
import HostEventHandle from './AppEvents';
import { createPPAPIJson } from './helper';
import { sessionHandle } from './sessionHandle';

test('each of the thirteen plug-ins has its file and its type', () => {
  const installed = pluginList(false).split(',');
  expect(installed).toHaveLength(13);
  expect([installed[0], installed[12]]).toEqual([
    'klivingplayer.dll;application/x-ppapi-klivingplayer',
    'kppsys.dll;application/x-ppapi-kppsys',
  ]);
  expect(pluginList(true)).toContain(`,${DEV_PPAPI_PATH}/kpplogger.dll;application/x-ppapi-kpplogger,`);
});

test('the file of the plug-ins is written once, as soon as something is known about the pupil', async () => {
  await rm(PPAPI_FILE, { force: true });
  const written = (): Promise<string | null> => readFile(PPAPI_FILE, 'utf8').catch(() => null);
  createPPAPIJson(runtimeConfig);
  expect(await written()).toBeNull();
  localData.set('appInfo', { uid: 7, tel: '123' });
  createPPAPIJson(runtimeConfig);
  const first =
    '{"app-name":"korvani","app-version":"8.4.0_804000","app-version-code":804000,"tel":"123",' +
    '"crash-url":"https://upload.korvani.test/uploader/v1/crash"}';
  expect(await written()).toBe(first);
  localData.set('appInfo', { uid: 8, tel: '456' });
  createPPAPIJson(runtimeConfig);
  expect(await written()).toBe(first);
});

test.each([
  { old: '', fresh: '__tips__=1', cookie: '__tips__=1' },
  { old: 'a=1; b=2', fresh: 'b=3;c=4', cookie: 'a=1;b=3;c=4' },
  { old: 'a=1', fresh: 't=ab==; none', cookie: 'a=1;t=ab==' },
])('the cookie "$old" with "$fresh" becomes "$cookie", which is not logged', ({ old, fresh, cookie }) => {
  const log = vi.spyOn(APPInitLog, 'info');
  memoryData.set(MemoryKey.cookie, old);
  sessionHandle.updateCookie(fresh);
  expect(memoryData.get(MemoryKey.cookie)).toBe(cookie);
  expect(log.mock.calls.join(' ')).not.toMatch(/=|\d/);
});

test('a request during the sign-out does not bring the login back', async () => {
  appState._bootstrap();
  const browser = cookieStore();
  Object.assign(host.session.cookies, { clear: async () => void (browser.cookies = []) });
  const url = runtimeConfig.appHost;
  await host.session.cookies.set({ url, name: 'RAVOZO', value: 'old' });
  memoryData.set(MemoryKey.cookie, 'RAVOZO=old');
  const signedOut = sessionHandle.logOut();
  // Nobody answers this request, but it takes the cookie before it is sent.
  const asked = requestFactory.get(url, { timeout: 1 }).catch(() => undefined);
  expect(await signedOut).toContain('old');
  await asked;
  expect(memoryData.get(MemoryKey.cookie)).toBe('');
});

let app: Emitter<AppEvents>;
let power: Emitter<PowerEvents>;
beforeEach(() => {
  [app, power] = [new Emitter(), new Emitter()];
});

test('events of the host and the system become global events with their arguments', async () => {
  vi.spyOn(process, 'on').mockReturnThis();
  await new HostEventHandle(app as unknown as HostApp, power as unknown as HostPower)._bootstrap();
  const heard: unknown[][] = [];
  for (const name of Object.values(IAppGlobalEventEnum)) {
    globalEventHub.on(name, (...args) => heard.push([name, ...args]));
  }
  const page = {} as HostPage;
  const gone = { reason: 'crashed', exitCode: 5 } as const;
  const answer = vi.fn();
  app.emit('ready');
  app.emit('page-gone', page, gone);
  app.emit('child-gone', { ...gone, type: 'gpu', name: '' });
  app.emit('certificate-error', null, 'https://a.test/', 'expired', answer);
  const preventDefault = vi.fn();
  app.emit('before-quit', { preventDefault });
  app.emit('quit', 3);
  for (const name of ['lock-screen', 'unlock-screen', 'suspend', 'resume'] as const) power.emit(name);
  expect(heard).toMatchObject([
    ['APP_READY', { type: 'ready' }],
    ['RENDER_PROCESS_GONE', { type: 'page-gone', page }, gone],
    ['CHILD_PROCESS_GONE', { type: 'child-gone' }, { ...gone, type: 'gpu', name: '' }],
    ['APP_CERTIFICATE_ERROR', { type: 'certificate-error' }, null, 'https://a.test/', 'expired', null, answer],
    ['APP_BEFORE_QUIT', { type: 'before-quit', preventDefault }],
    ['APP_QUIT', { type: 'quit' }, 3],
    ['APP_LOCK_SCREEN', true],
    ['APP_UNLOCK_SCREEN', true],
    ['APP_SUSPEND', true],
    ['APP_RESUME', true],
  ]);
  globalEventHub.clear();
});
