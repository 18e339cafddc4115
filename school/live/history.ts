// The signals that a room has sent so far, on both channels.
import { frames, type Signal } from './types';

export interface NoteItem {
  signal_id: number;
  msg_data: string;
}

export class History {
  /** How many signals one answer contains at most. */
  pageSize = 200;
  /** How many of the normal channel's latest signals are kept. Channel 6 is kept completely. */
  keeps = 1000;

  private readonly messages = new Map<number, Signal>();
  private oldest: number;
  private readonly notes: { item: NoteItem; container?: string }[] = [];

  /** Every signal of the normal channel raises the version by one. */
  constructor(public version: number) {
    this.oldest = version + 1;
  }

  get lastNoteId(): number {
    return this.notes.length;
  }

  /** The normal channel's signals that can still be pulled. */
  get held(): Signal[] {
    return [...this.messages.values()];
  }

  addMessage(signal: Signal): void {
    this.messages.set(++this.version, signal);
    while (this.messages.size > this.keeps) this.messages.delete(this.oldest++);
  }

  addNote(signal: Signal, container?: string): NoteItem {
    const item = { signal_id: this.notes.length + 1, msg_data: JSON.stringify(signal) };
    this.notes.push({ item, container });
    return item;
  }

  messagesAfter(version: unknown) {
    const asked = Number(version);
    const first = asked >= this.oldest && asked <= this.version ? asked + 1 : this.oldest;
    const last = Math.min(this.version, first + this.pageSize - 1);
    const list = Array.from({ length: last - first + 1 }, (_, index) => this.messages.get(first + index));
    return { sig_no: frames.reply, cur_ver_id: last, msg_list: list, has_more: last < this.version };
  }

  notesAfter(id: unknown) {
    const from = Math.max(0, Number(id) || 0);
    const list = this.notes.slice(from, from + this.pageSize).map(({ item }) => item);
    return { sig_no: frames.noteBatch, msg_list: list, has_more: from + list.length < this.notes.length };
  }

  /** Returns the latest signals of the containers whose ids are below the given one. Clients page back in time. */
  notesOf(containers: unknown[], below: number) {
    const all = this.notes.filter(({ item, container }) => item.signal_id < below && containers.includes(container));
    const list = all.slice(-this.pageSize).map(({ item }) => item);
    return {
      msg_list: list,
      has_more: list.length < all.length,
      pre_signal_id: list[0]?.signal_id ?? 0,
      max_signal_id: this.lastNoteId,
      next_ids: containers,
    };
  }
}
