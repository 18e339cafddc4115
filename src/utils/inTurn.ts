const turns = new Map<string, Promise<unknown>>();

/** Does work on the same path one after the other, in the order of the calls. */
export function inTurn<Result>(path: string, work: () => Promise<Result>): Promise<Result> {
  const before = turns.get(path) ?? Promise.resolve();
  const mine = before.catch(() => {}).then(work);
  turns.set(path, mine);
  const leave = (): void => {
    if (turns.get(path) === mine) turns.delete(path);
  };
  mine.then(leave, leave);
  return mine;
}
