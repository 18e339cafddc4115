// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { appendQuery, debounce } from './utils';

afterEach(() => void vi.useRealTimers());

// With nothing to add, the address comes back untouched. Otherwise an existing `v` stays beside
// the new one, the fragment remains last, and an empty value keeps its name.
test.each([
  ['https://a.test/room?sign=a%20b~', {}, 'https://a.test/room?sign=a%20b~'],
  [
    'https://a.test/room?v=a%20b~#top',
    { v: 'C:\\课 1&2' },
    'https://a.test/room?v=a%20b~&v=C%3A%5C%E8%AF%BE%201%262#top',
  ],
  ['https://a.test/room', { a: 1, b: '' }, 'https://a.test/room?a=1&b='],
])('%s with %j', (url, record, whole) => expect(appendQuery(url, record)).toBe(whole));

test('a debounced call runs after the last one, unless it is cancelled', async () => {
  vi.useFakeTimers({ now: 0 });
  const runs: string[] = [];
  const executing = vi.fn();
  const debounced = debounce((n: number) => runs.push(`${n} at ${Date.now()}`), undefined, { executing });
  for (const n of [1, 2, 3]) {
    debounced(n);
    await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(5000);
  debounced(4);
  debounced.cancel();
  await vi.advanceTimersByTimeAsync(5000);
  // The calls come at 0, 100 and 200 ms, and the default wait of 1500 counts from the last: 200 +
  // 1500 = 1700.
  expect(runs).toEqual(['3 at 1700']);
  // The cancelled call counts too, since `executing` runs at once.
  expect(executing).toHaveBeenCalledTimes(4);
});
