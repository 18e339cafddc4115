import { expect, it } from 'vitest';
import { Gathering } from './gathering';

const headers = { a: ',"postData":"' };
const request = (postData?: string) => {
  const body = postData && { postData, postDataEntries: [{ bytes: postData }] };
  const told = { url: 'u', headers, ...body, initialPriority: 'High' };
  return { method: 'Fetch.requestPaused', params: { requestId: '1', request: told, frameId: 'f' } };
};
const long = '",\\'.repeat(100_000);

it.each<[what: string, said: object, heard: object]>([
  ['a small body', request('"课",'), request('"课",')],
  ['a large upload without its body', request(long), request()],
  ['a long answer whole', { id: 1, result: long }, { id: 1, result: long }],
])('hears %s, and what follows', (_what, said, heard) => {
  const gathering = new Gathering(100_000);
  for (const [message, expected] of [
    [said, heard],
    [request(), request()],
  ]) {
    for (const piece of JSON.stringify(message).match(/.{1,50000}/gs) ?? []) gathering.add(piece);
    expect(JSON.parse(gathering.take())).toEqual(expected);
  }
});
