import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { Pipe } from '../browser/pipe';
import { LOCAL_BLANK } from '../inBrowser/protocol';
import { Targets } from '../targets';
import { Requests } from './requests';

/** The requests of a browser that is only a pipe. `say` sends what the browser tells, `told` returns what it gets. */
function requestsOfPipe() {
  const [pipe, toBrowser, fromBrowser] = [new Pipe(), new PassThrough(), new PassThrough()];
  pipe.connect(toBrowser, fromBrowser);
  const nothing = {} as never;
  const moves = { isCarried: () => false } as never;
  new Requests(pipe, new Targets(pipe), nothing, nothing, nothing, moves, nothing);
  const say = (message: object) => fromBrowser.write(`${JSON.stringify(message)}\0`);
  return {
    say: (method: string, params: object) => say({ method, params }),
    ask: (frameId: string) => {
      const request = { url: LOCAL_BLANK, headers: {} };
      say({
        method: 'Fetch.requestPaused',
        params: { requestId: frameId, frameId, resourceType: 'Document', request },
      });
    },
    answer: (id: number) => say({ id, result: {} }),
    told: async () => {
      await new Promise(setImmediate);
      const commands = String(toBrowser.read() ?? '')
        .split('\0')
        .filter(Boolean);
      return commands.map((text) => JSON.parse(text) as { id: number; method: string; params: { requestId: string } });
    },
  };
}

test('a frame whose process has ended gets no first document, which would crash the browser', async () => {
  const { say, ask, told } = requestsOfPipe();
  for (const frameId of ['living', 'ended']) ask(frameId);
  // The process ends while the answer is already on its way through the client.
  say('Target.targetCrashed', { targetId: 'ended', status: 'crashed', errorCode: 5 });
  expect((await told()).map(({ method, params }) => [params.requestId, method])).toEqual([
    ['living', 'Fetch.fulfillRequest'],
    ['ended', 'Fetch.failRequest'],
  ]);
});

test('the browser gets few answers at once, so that nothing else waits behind those to a thousand requests', async () => {
  const { say, ask, answer, told } = requestsOfPipe();
  for (let frame = 0; frame < 1000; frame++) ask(String(frame));
  const all = await told();
  expect(all.length).toBeLessThan(20);
  say('Target.targetCrashed', { targetId: '999', status: 'crashed', errorCode: 5 });
  for (const { id } of all) {
    answer(id);
    all.push(...(await told()));
  }
  expect(all.map(({ params }) => params.requestId)).toEqual(Array.from({ length: 1000 }, (_, frame) => String(frame)));
  expect(all.filter(({ method }) => method !== 'Fetch.fulfillRequest')).toEqual([all[999]]);
});
