import type { Fields } from './declare';
import type { Note } from './lcs-util';

/** Puts channel 6 in order: a signal comes out once, and never before one with a lower id. */
export class NoteOrder {
  /** Up to this id nothing is missing; pulls ask for what comes after it. It only rises. */
  lastId = 0;
  /** Where a late pupil has come in. An earlier signal is of use only as long as no later one is out. */
  private startId = 0;
  private releasedId = 0;
  /** Not told by the highest id alone: one batch with a wild id would silence the rest of the class. */
  private readonly released = new Set<number>();
  private readonly held = new Map<number, Fields | undefined>();

  get isHolding(): boolean {
    return this.held.size > 0;
  }

  hold({ id, record }: Note): void {
    const isSpent = this.released.has(id) || id <= Math.min(this.startId, this.releasedId);
    if (!isSpent) this.held.set(id, record ?? this.held.get(id));
    this.raise(this.lastId);
  }

  startAt(id: number): void {
    this.startId = id;
    this.raise(id);
  }

  /** The service has nothing more to give up to this id. */
  raise(id: number): void {
    this.lastId = Math.max(this.lastId, id);
    while (this.held.has(this.lastId + 1)) this.lastId++;
  }

  /** Takes out the held signals that no gap stands before. */
  release(upTo = this.lastId): Fields[] {
    const ids = [...this.held.keys()].filter((id) => id <= upTo).sort((a, b) => a - b);
    const records = ids.map((id) => this.held.get(id)).filter((record) => record !== undefined);
    for (const id of ids) {
      this.held.delete(id);
      this.released.add(id);
    }
    this.releasedId = Math.max(this.releasedId, ids.at(-1) ?? 0);
    return records;
  }
}
