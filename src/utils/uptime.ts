import os from 'node:os';

const LOOK_EVERY_MS = 1000;

/** Returns a clock for `uptime`. Tests pass their own `sinceBoot`. */
export function uptimeClock(sinceBoot = () => os.uptime() * 1000): () => number {
  let [lookedAt, offset] = [-Infinity, -Infinity];
  return () => {
    const now = performance.now();
    // The system tells its uptime in whole hundredths of a second. Taking only what is more keeps this clock from
    // going back by as much.
    if (now - lookedAt >= LOOK_EVERY_MS) [lookedAt, offset] = [now, Math.max(offset, sinceBoot() - now)];
    return now + offset;
  };
}

/**
 * Milliseconds on a clock that nobody can set. It also counts the time for which the machine sleeps, which
 * `performance.now` leaves out on some systems. That time shows within a second after the machine has woken up.
 */
export const uptime = uptimeClock();
