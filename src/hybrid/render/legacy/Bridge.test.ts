// @vitest-environment jsdom
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';

test('calls of the legacy client are counted, and each hears its own answers', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const main = new EventEmitter();
  const send = vi.fn();
  const on = (channel: string, listener: () => void) => {
    main.on(channel, listener);
    return () => main.off(channel, listener);
  };
  vi.stubGlobal('client', { send, on });
  await import('../../preloadEntry/v1/legacy');
  const { default: bridge } = await import('./Bridge');

  const answers = [
    bridge.execAction('a', { n: 1 }),
    bridge.execAction('b', { __callback__: 'own' }),
    bridge.execAction('c'),
  ];
  await bridge.emitAction('d', { n: 2 });
  expect(send.mock.calls).toEqual([
    ['a', ['{"n":1,"__callback__":"JsOnQefClientCall_1"}']],
    ['b', ['{"__callback__":"own"}']],
    ['c', ['{"__callback__":"JsOnQefClientCall_2"}']],
    ['d', ['{"n":2}']],
  ]);
  main.emit('JsOnQefClientCall_2', 'C');
  main.emit('own', 'B');
  main.emit('JsOnQefClientCall_1', 'A');
  expect(await Promise.all(answers)).toEqual(['A', 'B', 'C']);

  const listener = vi.fn();
  window.QCefClient!.addEventListener('news', listener);
  main.emit('news', 1);
  window.QCefClient!.removeEventListener('news', listener);
  main.emit('news', 2);
  expect(listener).toHaveBeenCalledExactlyOnceWith({ channel: 'news' }, 1);
});
