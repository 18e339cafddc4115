/** At most one run in `waitMs`, counted from the last run. A call that is turned away is not made up for. */
export function throttle(fn: () => unknown, onRejected: ((waitMs: number) => void) | undefined, waitMs: number) {
  let lastRun = -Infinity;
  return (): void => {
    if (performance.now() - lastRun < waitMs) return onRejected?.(waitMs);
    lastRun = performance.now();
    fn();
  };
}
