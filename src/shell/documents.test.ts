import { PassThrough } from 'node:stream';
import { expect, test } from 'vitest';
import { Pipe } from './browser/pipe';
import { Documents, type PageDocument } from './documents';
import { unpack } from './inBrowser/wire';

type Command = { params: { expression?: string; arguments?: [{ value: string[] }] } };

function openDocument() {
  const output = new PassThrough({ highWaterMark: 2 ** 24 });
  const pipe = new Pipe();
  pipe.connect(output, new PassThrough());
  const documents = new Documents(pipe);
  const document = {
    kind: 'school',
    session: 's',
    context: 1,
    frameId: 'f',
    origin: 'https://school.test',
  } as unknown as PageDocument;
  documents.add(document);
  const written = async () => {
    await new Promise(setImmediate);
    const texts = String(output.read()).split('\0').slice(0, -1);
    return texts.map((text) => (JSON.parse(text) as Command).params);
  };
  return { pipe, documents, document, written };
}

test('a flood of messages takes few calls, and nothing overtakes it', async () => {
  const { pipe, documents, document, written } = openDocument();
  const numbers = Array.from({ length: 1000 }, (_, index) => index);
  for (const number of numbers) {
    if (number === 400) pipe.tell('Runtime.evaluate', { expression: '400' }, 's');
    else if (number === 900) documents.tell(document, ['answer', 1, true, number]);
    else documents.tell(document, ['message', 'count', [number]]);
  }
  const commands = await written();
  const told = commands.flatMap(
    (params) =>
      params.arguments?.[0].value.map((text) => (unpack(text) as unknown[]).flat().at(-1)) ?? Number(params.expression),
  );
  expect(told).toEqual(numbers);
  expect(commands.length).toBeLessThan(30);
});

test('whoever waits for a message that is too large for the browser hears of it', async () => {
  const { documents, document, written } = openDocument();
  documents.tell(document, ['message', 'film', ['x'.repeat(101 * 2 ** 20), 'more']]);
  const [{ arguments: [{ value }] = [{ value: [] }] }] = await written();
  const error = expect.objectContaining({ message: 'the answer is too large for a page' }) as Error;
  expect(unpack(value[0])).toEqual(['message', 'film', [error, 'more']]);
});

test('large messages do not add up to a command that the browser would not take', async () => {
  const { documents, document, written } = openDocument();
  // The first messages of a turn go alone.
  for (let count = 0; count < 20; count++)
    documents.tell(document, ['message', 'picture', [count < 16 ? '' : 'x'.repeat(600_000)]]);
  const sizes = (await written()).map((params) => params.arguments![0].value.length);
  expect([sizes.reduce((sum, size) => sum + size), Math.max(...sizes)]).toEqual([20, 2]);
});
