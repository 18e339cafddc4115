/*
 * Checks the pair that `to` makes of a promise, and how `asyncPool` limits, orders and fails. Most
 * pool tests hand over work that stays pending until the test ends it. They let the event loop
 * turn, then look at which calls have begun.
 */
import { describe, expect, it } from 'vitest';
import { asyncPool, to } from './pending';

it('gives a pair for success and for failure', async () => {
  const fault = new Error('no');
  // The value 0 shows that a falsy result is still a success.
  expect(await to(Promise.resolve(0))).toEqual([null, 0]);
  expect(await to(Promise.reject(fault))).toEqual([fault, undefined]);
});

/** Work that ends when the test says so. */
function manual() {
  const started: string[] = [];
  const open: { end: () => void; fail: (error: Error) => void }[] = [];
  const work = (item: string, _items: readonly string[], position: number) =>
    new Promise<string>((resolve, reject) => {
      // Item and position together, such as "b2", show that positions count from 1.
      started.push(item + position);
      open.push({ end: () => resolve(item.toUpperCase()), fail: reject });
    });
  return { started, open, work };
}

/**
 * An immediate fires after the promise callbacks that are already due, so by then the pool has
 * started all it may.
 */
const settled = () => new Promise((resolve) => setImmediate(resolve));

describe('asyncPool', () => {
  // Limit 0 still starts one call, because the pool compares its running calls with the limit only
  // after adding one. Limit 9 exceeds the four items, so the pool never waits between starts.
  it.each([
    { limit: 2, atOnce: ['a1', 'b2'] },
    { limit: 0, atOnce: ['a1'] },
    { limit: 4, atOnce: ['a1', 'b2', 'c3', 'd4'] },
    { limit: 9, atOnce: ['a1', 'b2', 'c3', 'd4'] },
  ])('keeps to the limit $limit and to the order of the items', async ({ limit, atOnce }) => {
    const { started, open, work } = manual();
    const pool = asyncPool(limit, ['a', 'b', 'c', 'd'], work);
    await settled();
    expect(started).toEqual(atOnce);
    // The last one ends first, so that the order of the ends differs from that of the beginnings.
    while (open.length > 0) {
      open.pop()?.end();
      await settled();
      expect(open.length).toBeLessThanOrEqual(Math.max(limit, 1));
    }
    expect(await pool).toEqual(['A', 'B', 'C', 'D']);
  });

  it('starts nothing more after a failure and swallows those that come later', async () => {
    const { started, open, work } = manual();
    const outcome = to(asyncPool(2, ['a', 'b', 'c', 'd'], work));
    await settled();
    // The pool is waiting in its race for a free place, so this rejection ends its loop before c
    // and d start.
    open[1].fail(new Error('first'));
    expect((await outcome)[0]).toEqual(new Error('first'));
    // An unhandled rejection would fail the run.
    open[0].fail(new Error('late'));
    await settled();
    expect(started).toEqual(['a1', 'b2']);
  });

  it('fails with what the work throws', async () => {
    // This throws before there is a promise. The pool calls the work inside an async function,
    // which turns the throw into a rejection.
    const pool = asyncPool(1, ['a'], () => {
      throw new Error('at once');
    });
    await expect(pool).rejects.toThrow('at once');
  });
});
