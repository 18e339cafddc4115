/*
 * Checks on fake timers when a poll reports, and that a replaced or stopped one stays quiet.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sleep } from '@/utils/timer';
import { createPoll } from './schedule';

vi.spyOn(console, 'log').mockImplementation(() => {});
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('values come after each interval, also after a look that has failed', async () => {
  // The looks at 5000, 10_000 and 15_000 ms give 1, an error and 7, so the failure is skipped
  // without ending the poll.
  const read = vi.fn().mockResolvedValue(7).mockResolvedValueOnce(1).mockRejectedValueOnce(new Error('no sound'));
  const heard = vi.fn();
  createPoll(read)({ status: true }, heard);
  await vi.advanceTimersByTimeAsync(4999);
  expect(heard).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(10_001);
  expect(heard.mock.calls).toEqual([[1], [7]]);
});

test('the last start or stop decides, even in the middle of a look', async () => {
  const poll = createPoll(() => sleep(50));
  const [first, second] = [vi.fn(), vi.fn()];
  const endFirst = poll({ status: true, during: 100 }, first);
  await vi.advanceTimersByTimeAsync(120);
  poll({ status: true, during: 100 }, second);
  // The page that began the earlier one goes.
  endFirst?.();
  // At 390 ms the second poll has reported once, at 270, and is inside the look begun at 370;
  // stopping it there must drop that value and plan nothing more.
  await vi.advanceTimersByTimeAsync(270);
  poll({ status: false }, first);
  await vi.advanceTimersByTimeAsync(1000);
  expect([first.mock.calls.length, second.mock.calls.length, vi.getTimerCount()]).toEqual([0, 1, 0]);
});
