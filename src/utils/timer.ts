export const sleep = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms));

/** Calls the function every `ms` milliseconds, the first time one interval from now. */
export function intervalCustom(fn: () => unknown, ms: number): { cancel(): void } {
  const timer = setInterval(() => void fn(), ms);
  return { cancel: () => clearInterval(timer) };
}

/** Limits a time for timers. They would treat more than 24 days as no time at all. */
export const timerMs = (ms: number): number => Math.min(ms, 2 ** 31 - 1);
