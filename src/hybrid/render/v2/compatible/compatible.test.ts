// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { hackH5PluginActionIfNotExist } from './h5PluginAction';
import { __liveStatlogCompatible } from './liveStatlog';
import type { PluginAction, ViewApi } from './types';

function view(address = '/') {
  history.replaceState(null, '', address);
  const emit = vi.fn<(name: string, data: unknown, target: unknown) => void>();
  const room: { data?: { id: number } } = {};
  const api = {
    __container__: 'browserView',
    __containerId__: 5,
    __browserViewName__: '',
    invokeEmitOn: { emit, on: vi.fn() },
    invokeMethod: {} as { liveStatlog(record: object): void; callH5PluginAction: PluginAction },
    bvManager: { getBrowserViewInfo: async () => room },
  };
  __liveStatlogCompatible(api as unknown as ViewApi);
  hackH5PluginActionIfNotExist(api as unknown as ViewApi);
  return { api, room, sent: () => emit.mock.calls.map(([, data]) => data) };
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  for (const name of ['h5PluginAction', 'CALLBACK_NATIVE', 'NATIVE_CALLBACK'] as const) delete window[name];
});
afterEach(() => void vi.useRealTimers());

describe('actions of the page bridge', () => {
  test.for([
    ['/?__parentBVName__=room&__browserViewName__=collageContainer', 1, 1],
    ['/?__parentBVName__=room&__browserViewName__=courseContainer', 0, 1],
    ['/vorn-plugin/?__parentBVName__=room&__browserViewName__=other', 0, 1],
    ['/', 0, 1],
    ['/?__browserViewName__=room', 0, 0],
  ] as const)('at %s: %i by the parent, %i by the page API', ([address, byParent, byApi]) => {
    const { api, sent } = view(address);
    window.h5PluginAction?.('x');
    expect(sent()).toHaveLength(byParent);
    api.invokeMethod.callH5PluginAction('x');
    expect(sent()).toHaveLength(byParent + byApi);
  });

  test('two in one millisecond have an answer each', () => {
    const { api, sent } = view();
    for (let count = 0; count < 2; count++) api.invokeMethod.callH5PluginAction('x', {}, () => {});
    expect(new Set(sent().map((message) => (message as { __cb: string }).__cb)).size).toBe(2);
  });
});

test.for([2000, 6000])('a listener that the page brings after %i ms is called back', (ms) => {
  view();
  vi.advanceTimersByTime(ms);
  const listener = (window.NATIVE_CALLBACK = vi.fn());
  vi.advanceTimersByTime(100);
  window.CALLBACK_NATIVE!('payload');
  expect(listener).toHaveBeenCalledExactlyOnceWith('payload');
  expect(window.CALLBACK_NATIVE === listener).toBe(ms < 4900);
});

test.for([
  ['courseContainer', 20_000, [1, 2], [1, 2, 3]],
  ['other', 3000, [], [1, 2, 3]],
  ['courseContainer', 21_000, [], []],
] as const)('records of %s, named after %i ms', async ([name, ms, withName, withNext]) => {
  const { api, room, sent } = view();
  const numbers = () => sent().map((record) => (record as { number: number }).number);
  api.invokeMethod.liveStatlog({ number: 1 });
  await vi.advanceTimersByTimeAsync(0);
  room.data = { id: 2 };
  api.invokeMethod.liveStatlog({ number: 2 });
  await vi.advanceTimersByTimeAsync(ms - 1);
  api.__browserViewName__ = name;
  await vi.advanceTimersByTimeAsync(1000);
  expect(numbers()).toEqual(withName);
  api.invokeMethod.liveStatlog({ number: 3 });
  expect(numbers()).toEqual(withNext);
});
