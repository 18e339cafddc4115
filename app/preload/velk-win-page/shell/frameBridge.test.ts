// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { $client } from './frameBridge';

test('outside a frame a request is answered at once', async () => {
  // Here `parent` is the window itself, so nothing is posted and the promise resolves with an
  // empty object.
  expect(await $client.dialog({ isShow: true })).toEqual({});
});

test('in a frame, messages are exchanged only with a parent of the same origin', async () => {
  const around = document.body.appendChild(document.createElement('iframe')).contentWindow!;
  const posted = vi.spyOn(around, 'postMessage');
  // Makes `parent` differ from `window`, which is how the bridge recognises a frame.
  vi.stubGlobal('parent', around);
  const answer = $client.getUserinfo();
  $client.openPage({ screenType: 1 });
  // A version 4 UUID with underscores for hyphens: the 4 is the version, and [89ab] the variant.
  const requestId = expect.stringMatching(/^\w{8}_\w{4}_4\w{3}_[89ab]\w{3}_\w{12}$/) as string;
  expect(posted.mock.calls).toEqual([
    [{ action: 'getUserinfo', requestId, options: {} }, location.origin],
    [{ action: 'openPage', requestId, options: { screenType: 1, width: '50%' } }, location.origin],
  ]);

  const [own, other] = posted.mock.calls.map(([message]) => (message as { requestId: string }).requestId);
  const reply = (source: Window, origin: string, requestId: string, data: string) =>
    window.dispatchEvent(new MessageEvent('message', { source, origin, data: { requestId, data } }));
  // The first three replies each break one condition: source, origin, then request id. A promise
  // keeps its first value, so accepting any of them would make the last assertion fail.
  reply(window, location.origin, own, 'of another window');
  reply(around, 'https://www.elsewhere.test', own, 'of another site');
  reply(around, location.origin, other, 'to another request');
  reply(around, location.origin, own, 'right');
  expect(await answer).toBe('right');
});
