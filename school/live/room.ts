import { randomUUID } from 'node:crypto';
import { Connection } from './connection';
import { History } from './history';
import { type Faults, Line } from './line';
import { type DataCentre, type Terms, Ticket } from './tickets';
import { type Attempt, type Clock, type Endpoint, frames, type Heard, type Peer, recordIn } from './types';
import type { Signal, Wire } from './types';

const TEACHER = 1;

type Listener = (uid: number) => void;

/** One live room: the signals that are sent in it, and the pupils who are connected. */
export class LiveRoom {
  readonly channelId: string;
  readonly history: History;
  readonly faults: Faults = { refusals: 0 };
  /** Both lists are in order of arrival. They are only filled if the school keeps records. */
  readonly attempts: Attempt[] = [];
  readonly heard: Heard[] = [];
  /** The containers whose signals are sent to pupils who come late. */
  restored: string[] = [];
  /** The data centre of new tokens. Clients move there when they refresh their addresses. */
  centre: DataCentre = 'TX';
  /** Whether each refresh of the addresses brings a new token, even if the old one is still valid. */
  renewsEarly = false;
  /**
   * Whether pushes contain their version, which tells clients that no earlier signal is missing. False for rooms that
   * lose frames of open sockets.
   */
  pushesVersions = true;

  private readonly tickets = new Map<string, Ticket>();
  private readonly connections = new Set<Connection>();
  private readonly joins = new Set<Listener>();
  private lastNoteTime = 0;

  constructor(
    readonly id: number,
    private readonly clock: Clock,
    private readonly keepsRecords: boolean,
  ) {
    this.channelId = `notes-${id}`;
    // Clients keep their version for longer than a demo school runs. The next school must begin with a higher one.
    this.history = new History(clock.now());
  }

  /** The ids of the connected pupils, one for each open socket. */
  get pupils(): number[] {
    return [...this.connections].map(({ ticket }) => ticket.uid);
  }

  /** Returns the room's entry in a pupil's `lcsConfig`, with a new token. */
  config(uid: number, terms: Terms = {}) {
    const { longConnSign } = this.issue(uid, this.centre, terms);
    return { liveRoomId: this.id, lcsChannelId: this.channelId, longConnSign };
  }

  /** Calls the listener whenever a socket opens, also after a break. The returned function removes the listener. */
  onJoin(listener: Listener): () => void {
    this.joins.add(listener);
    return () => this.joins.delete(listener);
  }

  /** Resolves as soon as somebody is connected. */
  async whenJoined(): Promise<void> {
    if (this.connections.size > 0) return;
    await new Promise<void>((done) => {
      const off = this.onJoin(() => {
        off();
        done();
      });
    });
  }

  /**
   * Sends a signal on the normal channel, to this room unless the signal names a lesson. With `notice`, clients only
   * get a notice and have to pull the signal.
   */
  push(signal: Signal, { notice = false } = {}): Signal {
    const namesLesson = signal.to_lessonid ?? signal.lessonId ?? signal.lesson_id;
    const whole = {
      ...this.stamps(this.clock.now()),
      msg_id: randomUUID(),
      ...(namesLesson ? {} : { isnm: true, to_roomids: [this.id] }),
      ...signal,
    };
    this.history.addMessage(whole);
    const cur_ver_id = this.pushesVersions ? this.history.version : undefined;
    const frame = notice ? { sig_no: frames.notice } : { sig_no: frames.push, cur_ver_id, msg_list: [whole] };
    this.sendRaw(JSON.stringify(frame));
    return whole;
  }

  /**
   * Sends a signal on channel 6 and returns its id. Players tell these signals apart by their time, so each has its
   * own.
   */
  note(signal: Signal, container?: string): number {
    this.lastNoteTime = Math.max(this.lastNoteTime + 1, this.clock.now());
    const item = this.history.addNote({ ...this.stamps(this.lastNoteTime), ...signal }, container);
    this.sendRaw(JSON.stringify({ sig_no: frames.note, ...item, streamid: this.channelId }));
    return item.signal_id;
  }

  /** Sends any text to everybody, without adding it to the history. */
  sendRaw(text: string): void {
    for (const { line } of [...this.connections]) line.send(text);
  }

  /** Breaks every socket. */
  cut(): void {
    for (const { line } of [...this.connections]) line.cut();
  }

  /** Makes all tokens invalid before they expire. */
  expire(): void {
    for (const ticket of this.tickets.values()) ticket.validUntil = 0;
    for (const connection of [...this.connections]) connection.dismiss();
  }

  // The methods below are for the live service, those above for teachers and tests.

  ticketOf(token: string): Ticket | undefined {
    return this.tickets.get(token);
  }

  isValid(ticket: Ticket): boolean {
    return this.clock.now() <= ticket.validUntil;
  }

  admits(ticket: Ticket, scheme: Attempt['scheme'], host: string): boolean {
    const isRefused = this.faults.refusals > 0;
    if (isRefused) this.faults.refusals--;
    const accepted = !isRefused && host !== this.faults.deadHost && this.isValid(ticket);
    if (this.keepsRecords) this.attempts.push({ uid: ticket.uid, scheme, host, accepted });
    return accepted;
  }

  join(ticket: Ticket, wire: Wire): Peer {
    const connection = new Connection(ticket, new Line(wire, this.faults, this.clock), this.history);
    this.connections.add(connection);
    for (const listener of [...this.joins]) listener(ticket.uid);
    return {
      receive: (text) => {
        const message = text === frames.ping ? { ping: true } : recordIn(text);
        this.hear(ticket.uid, 'socket', message);
        if (this.isValid(ticket)) connection.receive(message, this.channelId);
        else connection.dismiss();
      },
      closed: () => {
        if (this.connections.delete(connection)) connection.line.closed();
      },
    };
  }

  renew(ticket: Ticket): Ticket {
    if (!this.renewsEarly && this.isValid(ticket) && ticket.centre === this.centre) return ticket;
    return this.issue(ticket.uid, this.centre, { ...ticket.terms, signAvailableTime: undefined });
  }

  hear(uid: number, via: 'socket' | Endpoint, message: Heard['message']): void {
    if (this.keepsRecords) this.heard.push({ uid, via, message });
  }

  private issue(uid: number, centre: DataCentre, terms: Terms): Ticket {
    const ticket = new Ticket(uid, centre, terms, this.clock.now());
    this.tickets.set(ticket.token, ticket);
    return ticket;
  }

  private stamps(time: number): Signal {
    return { sig_uid: TEACHER, time_produce: time, trace_id: randomUUID() };
  }
}
