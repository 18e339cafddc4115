type Work = () => Promise<void>;

/**
 * Begins the signals of each container in the order of their arrival. One that still waits in an earlier batch is
 * taken along by the next one for its container, so that it is neither overtaken nor holds that one up.
 * They reach the container in the order in which they begin, unless a before hook waits for something.
 */
export class Turns {
  /** By container: what has not begun. */
  private readonly waiting = new Map<unknown, (() => void)[]>();

  /** Answers a function that begins the work, unless it has been taken along, and ends with it. */
  add(container: unknown, work: Work): Work {
    const line = this.waiting.get(container) ?? [];
    this.waiting.set(container, line);
    let ended: Promise<void> | undefined;
    line.push(() => void (ended = work()));
    return () => {
      while (!ended) line.shift()!();
      return ended;
    };
  }
}
