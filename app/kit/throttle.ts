/** Runs `fn` at most once in `waitMs`, counted from its last run. A rejected call is not repeated later. */
export function throttle(fn: () => unknown, onRejected: ((waitMs: number) => void) | undefined, waitMs: number) {
  let lastRun = -Infinity;
  return (): void => {
    if (performance.now() - lastRun < waitMs) return onRejected?.(waitMs);
    lastRun = performance.now();
    fn();
  };
}
