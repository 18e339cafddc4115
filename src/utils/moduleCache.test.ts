/*
 * Checks the cache through its shared accessor. The caches outlive a test, so each test uses a
 * module name of its own.
 */
import { expect, it } from 'vitest';
import { getModuleLRUCache } from './moduleCache';

const cache = getModuleLRUCache();

it('returns neutral values for a module without a cache', () => {
  expect([cache.get('none', 'a'), cache.getLocalKeys('none'), cache.size('none')]).toEqual([[], [], 0]);
  expect(cache.pop('none')).toBeUndefined();
});

it('keeps the most recently used and names what no longer fits, each key once', () => {
  for (const key of ['a', 'b']) cache.put('home', key, [key]);
  // Two keys just fit the default capacity of 2.
  expect(cache.pop('home')).toBeUndefined();
  // Reading a moves it behind b, so the next put pushes out b.
  cache.get('home', 'a');
  // A later capacity does not count.
  cache.put('home', 'c', ['c'], 9);
  expect(cache.getLocalKeys('home').sort()).toEqual(['a', 'c']);
  expect(cache.get('home', 'b')).toEqual([]);
  expect([cache.pop('home'), cache.pop('home')]).toEqual(['b', undefined]);
});

it('never names a key that came back', () => {
  // Putting c pushes out b. Putting b again takes it off the pushed-out keys and pushes out a
  // instead.
  for (const key of ['a', 'b', 'a', 'c', 'b']) cache.put('back', key, [key]);
  expect(cache.getLocalKeys('back')).toEqual(['c', 'b']);
  expect([cache.pop('back'), cache.pop('back')]).toEqual(['a', undefined]);
});
