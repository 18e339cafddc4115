/*
 * Checks the functions that set and remove marks in a query, and what they do to the order,
 * encoding and fragment around them.
 */
import { expect, it, vi } from 'vitest';
import { addURLIgnoreArg, markTestEnvironment, removeURLIgnoreArg } from './urlMarks';

vi.spyOn(console, 'log').mockImplementation(() => {});

const inTest = (url: string) => markTestEnvironment(url, 1);
const outside = (url: string) => markTestEnvironment(url, 0);

// Adding the ignore mark sorts the parameters, while the test mark keeps their order. Repeated
// test marks become one, in the place of the first. An address without the ignore mark comes back
// from its removal unsorted.
it.each([
  [addURLIgnoreArg, 'p?b=2&a=1#f', 'p?a=1&b=2&pc_ignore_cloud_match=1#f'],
  [addURLIgnoreArg, 'p', 'p?pc_ignore_cloud_match=1'],
  [addURLIgnoreArg, 'p?c&b=x+y&b=(1)&&a=', 'p?a=&b=x%20y&b=%281%29&c&pc_ignore_cloud_match=1'],
  [removeURLIgnoreArg, 'p?pc_ignore_cloud_match=1&b=2', 'p?b=2'],
  [removeURLIgnoreArg, 'p?pc_ignore_cloud_match=1', 'p'],
  [removeURLIgnoreArg, 'p?b=2&a=1', 'p?b=2&a=1'],
  [inTest, 'p?b=2&a=1#f', 'p?b=2&a=1&__tips__=1#f'],
  [inTest, 'p?__tips__=0&a=1&__tips__=2', 'p?__tips__=1&a=1'],
  [inTest, 'p#/route?a=1', 'p?__tips__=1#/route?a=1'],
  [outside, 'p?__tips__=1&b=2&__tips__=1&a=1', 'p?b=2&a=1'],
])('%o of %s', (rewrite, url, result) => {
  expect(rewrite(url)).toBe(result);
});

it('leaves an address unchanged if its query cannot be rewritten', () => {
  // A lone surrogate cannot be percent-encoded, so writing the query throws.
  const url = 'p?a=\uD800';
  expect([addURLIgnoreArg(url), inTest(url)]).toEqual([url, url]);
  // The mark is cut out before the rewriting fails, so the "&" in front of it stays.
  expect(removeURLIgnoreArg(`${url}&pc_ignore_cloud_match=1`)).toBe(`${url}&`);
});
