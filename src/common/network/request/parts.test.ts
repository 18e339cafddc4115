import { expect, it } from 'vitest';
import { BlobImpl } from './blob';
import { DigestTransform } from './transforms';
import { Headers } from './headers';

it('finds headers by any spelling and joins what came several times', () => {
  const headers = new Headers({ 'Content-Type': 'text/plain', empty: '', 'set-cookie': ['a=1', 'b=2'] });
  headers.append('content-type', ' x ');
  headers.append('New', 1);
  expect(headers.get('CONTENT-TYPE')).toBe('text/plain,x');
  expect([headers.get('empty'), headers.has('NEW')]).toEqual([null, true]);
  expect(headers.raw()).toEqual({ 'content-type': ['text/plain', 'x'], 'set-cookie': ['a=1', 'b=2'], new: '1' });
});

it.each([
  [[-3], '789'],
  [[5, 2], ''],
  [[2, -2], '234567'],
  [[8, 100], '89'],
  [[-100, 1], '0'],
])('slices a blob at %j', (range, text) => {
  const bytes = new Uint8Array(Buffer.from('xx0123x')).subarray(2, 6);
  const blob = new BlobImpl([bytes, new BlobImpl(['456']), 789], { type: 'Text/Plain' });
  const slice = blob.slice(...range);
  expect([slice.content.toString(), slice.size, slice.type]).toEqual([text, text.length, 'text/plain']);
});

it('makes blobs of lists only, and keeps printable types only', () => {
  expect(() => new BlobImpl(new Date() as never)).toThrow('Blob parts must be objects that are not Dates or RegExps');
  expect(new BlobImpl([], { type: 'text/课' }).type).toBe('');
});

it('has no digest before the end', () => {
  const code = 'ERR_NOT_FINISHED';
  expect(() => new DigestTransform({ expected: '' }).validate()).toThrow(expect.objectContaining({ code }));
});
