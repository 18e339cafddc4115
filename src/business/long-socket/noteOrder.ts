import type { Fields } from './declare';
import type { Note } from './lcs-util';

/** Puts channel 6 in order: a signal comes out once, and never before one with a lower id. */
export class NoteOrder {
  /** Up to this id nothing is missing; pulls ask for what comes after it. It only rises. */
  lastId = 0;
  /** Lower than `lastId` after a late start, when a signal that the start has passed over may still be on its way. */
  private releasedId = 0;
  private readonly held = new Map<number, Fields | undefined>();

  get isHolding(): boolean {
    return this.held.size > 0;
  }

  hold({ id, record }: Note): void {
    if (id > this.releasedId) this.held.set(id, record ?? this.held.get(id));
    this.raise(this.lastId);
  }

  /** The service has nothing more to give up to this id. */
  raise(id: number): void {
    this.lastId = Math.max(this.lastId, id);
    while (this.held.has(this.lastId + 1)) this.lastId++;
  }

  /** Takes out the held signals that no gap stands before. */
  release(upTo = this.lastId): Fields[] {
    // While a gap stays open, a new signal must not cost a look at all that wait.
    if (upTo <= this.releasedId) return [];
    const ids = [...this.held.keys()].filter((id) => id <= upTo).sort((a, b) => a - b);
    const records = ids.map((id) => this.held.get(id)).filter((record) => record !== undefined);
    for (const id of ids) this.held.delete(id);
    this.releasedId = ids.at(-1) ?? this.releasedId;
    return records;
  }
}
