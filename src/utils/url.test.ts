/*
 * Checks how addresses are taken apart and completed, with incomplete ones too, since some
 * functions need a parsable address and others only split the text.
 */
import { expect, it, onTestFinished, vi } from 'vitest';
import { fillFileProtocol, getDomain, getSearchParams, getUrlparams, urlFormat } from './url';

// Without a scheme the address cannot be parsed, which gives an empty domain and no error.
it.each([
  ['https://a.test:8443/x', 'a.test:8443'],
  ['https://a.test/x', 'a.test'],
  ['a.test/x', ''],
])('finds the domain of %s', (url, domain) => {
  expect(getDomain(url)).toBe(domain);
});

// A key must match from the start of a part, so "xy=1" does not count for y. Text behind a second
// question mark is dropped, so "y=a=b?y=2" gives "a=b".
it.each([
  ['p?x=1&y=2#h', 'y', '2#h'],
  ['p?x=1&y=2', 'z', null],
  ['p?xy=1&y=%E8%AF%BE', 'y', '课'],
  ['p?y=a=b?y=2', 'y', 'a=b'],
  ['p', 'y', null],
])('reads from %s the parameter %s: %s', (url, key, value) => {
  expect(getUrlparams(url, key)).toBe(value);
});

it('reads the address of the page if it gets none', () => {
  vi.stubGlobal('location', { href: 'https://a.test/?y=2' });
  // Runs even if the expectation fails, so the stub does not leak into later tests.
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(getUrlparams(undefined, 'y')).toBe('2');
});

it('returns 0 for a search parameter that is absent or empty', () => {
  const url = 'https://a.test/?x=&y=1';
  expect(['x', 'z', 'y'].map((key) => getSearchParams(url, key))).toEqual([0, 0, '1']);
  expect(() => getSearchParams('p?x=1', 'x')).toThrow();
});

it('splits an address at the slash behind the domain', () => {
  // The slash at the end belongs to the query and stays in the rest, as only the first slash
  // behind the domain splits.
  const url = 'https://a.test/b/c?d=/';
  expect([urlFormat(url, true), urlFormat(url, false)]).toEqual(['a.test', 'b/c?d=/']);
  expect([urlFormat('https://a.test', true), urlFormat('https://a.test', false)]).toEqual(['a.test', '']);
});

it('makes a path a file address once', () => {
  expect(fillFileProtocol(fillFileProtocol('/tmp/x'))).toBe('file:///tmp/x');
  expect(fillFileProtocol('')).toBe('');
});
