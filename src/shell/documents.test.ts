import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { Pipe } from './browser/pipe';
import { Documents, type PageDocument } from './documents';
import { unpack } from './inBrowser/wire';

test('a flood of messages takes few calls, and nothing overtakes it', async () => {
  const output = new PassThrough({ highWaterMark: 2 ** 24 });
  const pipe = new Pipe();
  pipe.connect(output, new PassThrough());
  const documents = new Documents(pipe);
  const page = { hosts: ['school.test'] };
  const document = {
    page,
    session: 's',
    context: 1,
    frameId: 'f',
    origin: 'https://school.test',
  } as unknown as PageDocument;
  documents.add(document);

  const numbers = Array.from({ length: 1000 }, (_, index) => index);
  for (const number of numbers) {
    if (number === 400) pipe.tell('Runtime.evaluate', { expression: '400' }, 's');
    else if (number === 900) documents.tell(document, ['answer', 1, true, number]);
    else documents.tell(document, ['message', 'count', [number]]);
  }
  await new Promise(setImmediate);

  type Command = { params: { expression?: string; arguments?: [{ value: string[] }] } };
  const commands = String(output.read())
    .split('\0')
    .slice(0, -1)
    .map((text) => (JSON.parse(text) as Command).params);
  const told = commands.flatMap(
    (params) =>
      params.arguments?.[0].value.map((text) => (unpack(text) as unknown[]).flat().at(-1)) ?? Number(params.expression),
  );
  expect(told).toEqual(numbers);
  expect(commands.length).toBeLessThan(30);
});
