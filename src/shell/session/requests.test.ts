import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { Pipe } from '../browser/pipe';
import { LOCAL_BLANK } from '../inBrowser/protocol';
import { Targets } from '../targets';
import { Requests } from './requests';

test('a frame whose process has ended gets no first document, which would crash the browser', async () => {
  const [pipe, toBrowser, fromBrowser] = [new Pipe(), new PassThrough(), new PassThrough()];
  pipe.connect(toBrowser, fromBrowser);
  const nothing = {} as never;
  const moves = { isCarried: () => false } as never;
  new Requests(pipe, new Targets(pipe), nothing, nothing, nothing, moves, nothing);
  const say = (method: string, params: object) => fromBrowser.write(`${JSON.stringify({ method, params })}\0`);
  for (const frameId of ['living', 'ended']) {
    const request = { url: LOCAL_BLANK, headers: {} };
    say('Fetch.requestPaused', { requestId: frameId, frameId, resourceType: 'Document', request });
  }
  // The process ends while the answer is already on its way through the client.
  say('Target.targetCrashed', { targetId: 'ended', status: 'crashed', errorCode: 5 });
  await new Promise(setImmediate);
  const commands = String(toBrowser.read()).split('\0').filter(Boolean);
  const sent = commands.map((text) => JSON.parse(text) as { method: string; params: { requestId: string } });
  expect(sent.map(({ method, params }) => [params.requestId, method])).toEqual([
    ['living', 'Fetch.fulfillRequest'],
    ['ended', 'Fetch.failRequest'],
  ]);
});
