/*
 * Sends values through `pack` and straight back through `unpack`, on both routes: plain JSON, and
 * devalue for what JSON cannot express.
 */
import { expect, test } from 'vitest';
import { pack, unpack } from './wire';

const sent = <T>(value: T): T => unpack(pack(value)) as T;
const circle: unknown[] = [1];
// The list now holds itself, so `isJson` finds it in `seen` and leaves it to devalue;
// `JSON.stringify` would throw.
circle.push(circle);

// The text 'j' equals the mark itself: it packs to `j"j"`, and `unpack` cuts off only the first
// letter.
test.each([
  ['JSON', { text: '课 \u2028 "', list: [1, null, true, [{}]] }],
  ['undefined', { a: undefined, b: [undefined] }],
  ['numbers that JSON lacks', [NaN, -0, Infinity]],
  ['holes', [1, , 3]], // eslint-disable-line no-sparse-arrays -- pages have them
  ['dates, maps and bytes', [new Date(5), new Map([[1, 2]]), new Uint8Array([1, 255])]],
  ['circles', circle],
  ['the bare value', 'j'],
  ['nothing', undefined],
])('%s', (_, value) => {
  // `toEqual` would overlook a lost undefined member or a filled hole.
  expect(sent(value)).toStrictEqual(value);
});

test('what is one object stays one, and an object of a class arrives as a record', () => {
  const one = { a: 1 };
  const [first, second] = sent([one, one]);
  expect(first).toBe(second);
  class Point {
    x = 1;
  }
  expect(sent({ point: new Point() })).toStrictEqual({ point: { x: 1 } });
});

test('an error keeps its message, in JSON too', () => {
  const error = sent({ err: new TypeError('no such file') }).err;
  expect(error).toBeInstanceOf(Error);
  expect([String(error), JSON.stringify(error)]).toEqual([
    'TypeError: no such file',
    '{"message":"no such file","name":"TypeError"}',
  ]);
});

test('a page may have its own idea of JSON', () => {
  const lists = Array.prototype as unknown as { toJSON?: () => string };
  // With this, `JSON.stringify` alone would turn the list into "mine".
  lists.toJSON = () => 'mine';
  try {
    expect(sent({ list: [1] })).toEqual({ list: [1] });
  } finally {
    // All arrays share this prototype, so it is restored even when the expectation fails.
    delete lists.toJSON;
  }
});

test('functions do not travel', () => {
  expect(() => pack({ a: () => 1 })).toThrow();
});
