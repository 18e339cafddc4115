/** How long one page's messages may keep the client busy before it looks at those of the others again. */
const TURN_MS = 20;
/** How much text of one page may wait. Beyond this, the client takes the oldest at once, so that its memory lasts. */
const MOST_WAITING = 50_000_000;

type Work = () => void;

interface Queue {
  entries: { work: Work; size: number }[];
  next: number;
  size: number;
}

/** Does the work of each owner in its order, and lets the owners take turns, so that none holds up the others. */
export class Turns<Owner> {
  private readonly waiting = new Map<Owner, Queue>();
  /** How many milliseconds the owners have used since the last turn. */
  private readonly used = new Map<Owner, number>();

  /** Does the work at once, unless the owner has used up its turn or earlier work still waits. */
  take(owner: Owner, size: number, work: Work): void {
    let queue = this.waiting.get(owner);
    if (!queue && this.hasTime(owner)) return this.run(owner, work);
    if (!queue) this.waiting.set(owner, (queue = { entries: [], next: 0, size: 0 }));
    queue.entries.push({ work, size });
    queue.size += size;
    while (queue.size > MOST_WAITING) this.runNext(owner, queue);
  }

  /** Resolves when all work that the owner has now is done. */
  reached = (owner: Owner): Promise<void> => new Promise((done) => this.take(owner, 0, done));

  private hasTime = (owner: Owner): boolean => (this.used.get(owner) ?? 0) < TURN_MS;

  private run(owner: Owner, work: Work): void {
    if (this.used.size === 0) setImmediate(() => this.nextTurn());
    const start = performance.now();
    this.used.set(owner, this.used.get(owner) ?? 0);
    try {
      work();
    } finally {
      this.used.set(owner, (this.used.get(owner) ?? 0) + performance.now() - start);
    }
  }

  private runNext(owner: Owner, queue: Queue): void {
    const { work, size } = queue.entries[queue.next++];
    queue.size -= size;
    this.run(owner, work);
  }

  private nextTurn(): void {
    this.used.clear();
    for (const [owner, queue] of this.waiting) {
      while (queue.next < queue.entries.length && this.hasTime(owner)) this.runNext(owner, queue);
      queue.entries.splice(0, queue.next);
      queue.next = 0;
      if (queue.entries.length === 0) this.waiting.delete(owner);
    }
  }
}
