import { JSDOM } from 'jsdom';
import { beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import type { PageMessenger, PlainMessenger } from '../../sharedIPC/messenger';
import type { KCefClient } from './KCefClient';

type Listener = (...args: unknown[]) => void;

/** A messenger that records what is sent, and delivers what a test says. */
class Messenger implements PlainMessenger {
  readonly values = {};
  readonly windowId = 3;
  readonly pageId = 4;
  readonly sent: unknown[][] = [];
  store: Record<string, unknown> = {};
  private readonly listeners = new Map<string, Listener[]>();

  send(...message: unknown[]): void {
    if (message.flat(3).some((part) => typeof part === 'function')) throw new Error('a function');
    this.sent.push(message);
  }
  invoke = async (): Promise<unknown> => undefined;
  callSync = (_channel: string, keys: unknown): unknown => (keys as string[]).map((key) => this.store[key]);
  on(channel: string, listener: Listener): () => void {
    this.listeners.set(channel, [...(this.listeners.get(channel) ?? []), listener]);
    return () =>
      this.listeners.set(
        channel,
        this.listeners.get(channel)!.filter((other) => other !== listener),
      );
  }
  say(channel: string, ...args: unknown[]): void {
    for (const listener of this.listeners.get(channel) ?? []) listener(...args);
  }
}

let client: Messenger;
let api: KCefClient;
let log: MockInstance<typeof console.log>;
beforeEach(async () => {
  const { window: page } = new JSDOM('', { url: 'https://www.school.test/home' });
  vi.stubGlobal('window', page);
  vi.stubGlobal('location', page.location);
  log = vi.spyOn(console, 'log').mockReturnValue();
  client = new Messenger();
  window.ele_winId = 3;
  api = new (await import('./KCefClient')).KCefClient(client as unknown as PageMessenger);
});

test.each([
  { call: ['Max', 'x'], sent: ['Max', 3] },
  { call: ['GoClassRoom', 'url', 'kind'], sent: ['GoClassRoom', 3, 'url'] },
  { call: ['Login', 'tel', 7], sent: ['Login', 3, ['tel', 7]] },
  { call: ['SetTargetOrigin'], sent: ['SetTargetOrigin', 3, 'https://www.school.test/'] },
  { call: ['GetAppDataTemDirectory '], sent: ['GetAppDataTemDirectory ', 3, []] },
  { call: ['GetAppDataTemDirectory', 1], sent: ['MethodNotFound', 3, [1]] },
  { call: ['SavePic', 'a'], sent: ['MethodNotFound', 3, ['a']] },
  { call: ['toString'], sent: ['MethodNotFound', 3, []] },
])('$call travels as $sent', ({ call: [name, ...args], sent }) => {
  // @ts-expect-error The type checker lets only the contract's names pass; the school's pages may ask for any.
  api.invokeMethod(name as string, ...args);
  expect(client.sent).toEqual([['DELEGATE_METHOD', sent]]);
  const isUnknown = sent[0] === 'MethodNotFound';
  expect(log.mock.calls.flat().includes(`method:${name} not exit`)).toBe(isUnknown);
});

test('a page that does not know its window yet signs with its address', () => {
  delete window.ele_winId;
  const heard = vi.fn();
  api.addEventListener('RetMax', heard);
  api.invokeMethod('Max');
  expect(client.sent).toEqual([['DELEGATE_METHOD', ['Max', location.href]]]);
  window.ele_winId = 3;
  client.say('RetMax', { fromid: location.href });
  client.say('RetMax', { fromid: 3 });
  expect(heard).toHaveBeenCalledTimes(2);
});

test('replies reach whom they name, as often as they listen', () => {
  const [heard, other, framed] = [vi.fn(), vi.fn(), vi.fn()];
  api.addEventListener('RetMax', () => {
    throw new Error('a fault of the page');
  });
  vi.stubGlobal('reportError', vi.fn());
  api.addEventListener('RetMax', heard);
  api.addEventListener('RetMax', heard);
  api.addEventListener('RetMax', other);
  api.removeEventListener('RetMax', heard);
  api.removeEventListener('RetMax', framed);
  window._BindToParent?.('https://frame/', new Map([['RetMax', [framed]]]), 'RetMax', framed);

  for (const payload of [{ fromid: 4 }, {}, null, undefined, true]) client.say('RetMax', payload);
  expect([heard, other, framed].map(({ mock }) => mock.calls.length)).toEqual([0, 0, 0]);
  client.say('RetMax', { fromid: 3 });
  expect([heard, other, framed].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0]);
  client.say('RetMax', { fromid: 'https://frame/' });
  expect([heard, other, framed].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 1]);
});

test('a function given last gets one reply', () => {
  const heard = vi.fn();
  api.invokeMethodV2('PCTrySpawn', 'ls', heard);
  api.invokeMethodV2('PCTrySpawn', 'ls', heard);
  client.say('RePCTrySpawn', true);
  client.say('RePCTrySpawn', true);
  expect(heard.mock.calls).toEqual([[true], [true]]);
  expect(client.sent[0]).toEqual(['DELEGATE_METHOD', ['PCTrySpawn', 3, 'ls']]);
  api.invokeMethodV2('QuerySharedData', heard);
  client.say('ReQuerySharedData', { a: 1 });
  expect(heard).toHaveBeenLastCalledWith({ a: 1 });
  // Methods that send all of their arguments cannot send a function.
  expect(() => api.invokeMethodV2('pingCheck', heard)).toThrow('a function');
});

test('lessons are fetched ahead of class only where the switch is on', () => {
  const heard = vi.fn();
  api.invokeMethod('startPreDownload', [1], heard);
  api.invokeMethod('stopPreDownload', 7);
  expect(client.sent).toEqual([['v1_stopPreDownload', 7]]);

  client.store.GRAY_CONFIG = { ZUZEVOZ_OPTIMIZE: { preDownload: 1 } };
  client.say('localData/changed', 'GRAY_CONFIG');
  api.invokeMethod('startPreDownload', [1], heard);
  const channel = 'v1_startPreDownload';
  const message = { lectureConfig: [1], uuid: expect.any(Number) as number, __cbEvent: channel };
  expect(client.sent.slice(1)).toEqual([[channel, message]]);
  client.say(channel, { id: 1, status: 0 });
  client.say(channel, { id: 2, status: 0 });
  expect(heard.mock.calls).toEqual([[{ id: 1, status: 0 }]]);
});

test('a page knows when its window is shown and hidden', () => {
  const [always, once, removed] = [vi.fn(), vi.fn(), vi.fn()];
  const { currentWindow } = api;
  currentWindow.on('hide', always).once('hide', once).addListener('hide', removed).removeListener('hide', removed);
  for (const event of ['hide', 'show', 'hide']) client.say('currentWindow/event', event);
  expect([always, once, removed].map(({ mock }) => mock.calls.length)).toEqual([2, 1, 0]);
  api.close();
  expect(client.sent).toEqual([['currentWindow/watch'], ['currentWindow', 'close', undefined]]);
});
