/*
 * Checks order and fairness of `Turns` against the real clock: work that blocks the thread uses up
 * an owner's 20 ms, and `done` records what ran.
 */
import { expect, test } from 'vitest';
import { Turns } from './turns';

const busyFor = (ms: number): void => {
  for (const end = performance.now() + ms; performance.now() < end;);
};
const turn = (): Promise<void> => new Promise((done) => void setImmediate(done));

test('a flood keeps its order, and others come between', async () => {
  const turns = new Turns<string>();
  const done: string[] = [];
  const flood = (count: number): void => {
    for (let n = 0; n < count; n++) {
      turns.take('a', 1, () => {
        busyFor(5);
        done.push(`a${done.length}`);
      });
    }
  };
  flood(20);
  const before = done.length;
  turns.take('b', 1, () => done.push('b'));
  expect(done).toHaveLength(before + 1);
  // Each piece lasts at least 5 ms, so after four at most the turn is used up.
  expect(before).toBeLessThan(5);
  // This immediate is queued after the one that the flood's first piece set, so `nextTurn` has run
  // before it resolves.
  await turn();
  turns.take('c', 1, () => done.push('c'));
  expect(done.at(-1)).toBe('c');
  flood(1);
  await turns.reached('a');
  expect(done).toHaveLength(23);
  // Each entry knows its place.
  expect(done.filter((one, index) => one !== `a${index}`)).toEqual(['b', 'c']);
});

test('what would take too much memory is done at once, the oldest first', async () => {
  const turns = new Turns<string>();
  const done: number[] = [];
  turns.take('a', 1, () => busyFor(30));
  // The third makes 60,000,000 wait, over the limit of 50,000,000; running the first leaves
  // 40,000,000.
  for (const n of [1, 2, 3]) turns.take('a', 20_000_000, () => done.push(n));
  expect(done).toEqual([1]);
  await turns.reached('a');
  expect(done).toEqual([1, 2, 3]);
});
