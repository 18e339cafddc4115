import type { Fields } from './declare';
import type { Note } from './lcs-util';

/** Puts the signals of channel 6 in order. Each signal comes out once, and never before one with a lower id. */
export class NoteOrder {
  /** No signal is missing up to this id, and pulls ask for the signals after it. It never falls. */
  lastId = 0;
  /** The last id when a late pupil came in. Signals up to it are of use only until a later signal has come out. */
  private startId = 0;
  private releasedId = 0;
  /** All ids that have come out. With only the highest one, a single wrong id could silence the rest of the class. */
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

  /** Notes that the service has no further signals up to this id. */
  raise(id: number): void {
    this.lastId = Math.max(this.lastId, id);
    while (this.held.has(this.lastId + 1)) this.lastId++;
  }

  /** Takes out the held signals up to an id, by default those that have no gap before them. */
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
