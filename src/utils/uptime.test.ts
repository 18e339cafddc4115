/*
 * Drives the clock with fake timers and a made-up time since boot, to which the test adds a sleep.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { uptimeClock } from './uptime';

afterEach(() => void vi.useRealTimers());

test('the clock counts the sleep of the machine, and nobody can set it', () => {
  vi.useFakeTimers();
  let slept = 0;
  const clock = uptimeClock(() => 5_000_000 + performance.now() + slept);
  const start = clock();
  vi.advanceTimersByTime(3000);
  vi.setSystemTime(0);
  expect(clock() - start).toBe(3000);
  slept = 60_000;
  // The clock looks at the time since boot again only after a full second: 3000 + 1000 + 60,000 =
  // 64,000.
  vi.advanceTimersByTime(1000);
  expect(clock() - start).toBe(64_000);
});
