/** Runs the action at once, unless it has run within the interval: such a call is refused for good. */
export function throttle(action: () => void, refused: (intervalMs: number) => void, intervalMs: number): () => void {
  let last = -Infinity;
  return () => {
    if (performance.now() - last < intervalMs) return refused(intervalMs);
    last = performance.now();
    action();
  };
}
