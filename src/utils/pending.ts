export type Pair<T> = [error: null, value: T] | [error: unknown, value: undefined];

/** Turns a promise into one that always succeeds: [null, value], or [error, undefined]. */
export async function to<T>(pending: PromiseLike<T>): Promise<Pair<T>> {
  try {
    return [null, await pending];
  } catch (error) {
    return [error, undefined];
  }
}

/**
 * Runs the work for every item, at most `limit` at once, and returns the results in the items' order. Positions count
 * from 1. After the first failure nothing more is started, but what already runs goes on.
 */
export async function asyncPool<Item, Result>(
  limit: number,
  items: readonly Item[],
  work: (item: Item, items: readonly Item[], position: number) => PromiseLike<Result> | Result,
): Promise<Result[]> {
  const calls: Promise<Result>[] = [];
  const running = new Set<Promise<void>>();
  for (const [index, item] of items.entries()) {
    const call = (async () => work(item, items, index + 1))();
    calls.push(call);
    // After a failure nobody waits for the calls that still run. Without this, their failures would end the process.
    call.catch(() => {});
    if (limit > items.length) continue;
    const tracked = call.then(() => void running.delete(tracked));
    tracked.catch(() => {});
    running.add(tracked);
    if (running.size >= limit) await Promise.race(running);
  }
  return Promise.all(calls);
}
