import { isObject } from 'lodash-es';

export type Fields = Record<string, unknown>;

/** What comes from a file or a stored record can be anything. */
export const fieldsOf = (value: unknown): Fields => (isObject(value) ? (value as Fields) : {});

/** Minutes are not capped: "121:05". */
export const formatMinSec = (seconds: number): string =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');

/** At most one run in `waitMs`, counted from the last run. A call that is turned away is not made up for. */
export function throttle(fn: () => unknown, onRejected: ((waitMs: number) => void) | undefined, waitMs: number) {
  let lastRun = -Infinity;
  return (): void => {
    if (performance.now() - lastRun < waitMs) return onRejected?.(waitMs);
    lastRun = performance.now();
    fn();
  };
}
