/*
 * Tests the limits on logged refusals with a fake clock, so that a minute passes only when the
 * test says so. The sender has no right to call, and each call produces two different refusals.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { IpcLog } from '@/logger';
import type { Sender } from '@/shell';
import { logRefusal, mayCall } from './mayCall';

test('a page that calls again and again without the right to leaves one line a minute, and new names do not help it', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const warn = vi.spyOn(IpcLog, 'warn').mockReturnValue();
  const stranger = { mayCall: false, frame: { origin: 'https://elsewhere.test' } } as Sender;
  const call = (name: string): void => {
    expect(mayCall(name, stranger)).toBe(false);
    logRefusal(`${name}: wrong arguments`);
  };
  for (let minute = 1; minute <= 2; minute++) {
    for (let time = 0; time < 1000; time++) call('PCTryExec');
    expect(warn.mock.calls.splice(0)).toEqual([
      ['PCTryExec: refused', 'https://elsewhere.test'],
      ['PCTryExec: wrong arguments'],
    ]);
    vi.advanceTimersByTime(60_000);
  }
  for (let time = 0; time < 10_000; time++) call(`name ${time}`);
  // The 10,000 names would give 20,000 different lines, but the clock stands still, so logging
  // stops at 500.
  expect(warn.mock.calls.length).toBeLessThan(1000);
});
