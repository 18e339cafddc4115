import { randomUUID } from 'node:crypto';
import { Connection } from './connection';
import { History } from './history';
import { type Faults, Line } from './line';
import { type DataCentre, type Terms, Ticket } from './tickets';
import { type Attempt, type Clock, type Endpoint, frames, type Heard, type Peer, recordIn } from './types';
import type { Signal, Wire } from './types';

const TEACHER = 1;

type Listener = (uid: number) => void;

function listen(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** One live room: what is said in it, and who listens. */
export class LiveRoom {
  readonly channelId: string;
  readonly history: History;
  readonly faults: Faults = { refusals: 0 };
  /** Both in order of arrival, when the school keeps records. */
  readonly attempts: Attempt[] = [];
  readonly heard: Heard[] = [];
  /** The containers whose signals a pupil who comes late is given. */
  restored: string[] = [];
  /** Where new tokens lead; the address refresh takes those who are connected there too. */
  centre: DataCentre = 'TX';
  /** A push that names its version vouches for all before it. A room that loses frames of open sockets names none. */
  pushesVersions = true;

  private readonly tickets = new Map<string, Ticket>();
  private readonly connections = new Set<Connection>();
  private readonly joins = new Set<Listener>();
  private readonly leaves = new Set<Listener>();
  private lastNoteTime = 0;

  constructor(
    readonly id: number,
    private readonly clock: Clock,
    private readonly keepsRecords: boolean,
  ) {
    this.channelId = `notes-${id}`;
    // Clients keep their version for longer than a demo school runs: it has to be an old one to the next school.
    this.history = new History(clock.now());
  }

  /** One for each open socket. */
  get pupils(): number[] {
    return [...this.connections].map(({ ticket }) => ticket.uid);
  }

  /** The room's entry of a pupil's `lcsConfig`, with a new token. */
  config(uid: number, terms: Terms = {}) {
    const { longConnSign } = this.issue(uid, this.centre, terms);
    return { liveRoomId: this.id, lcsChannelId: this.channelId, longConnSign };
  }

  /** A socket has opened, also after a break. Calling the result ends the listening. */
  onJoin(listener: Listener): () => void {
    return listen(this.joins, listener);
  }

  onLeave(listener: Listener): () => void {
    return listen(this.leaves, listener);
  }

  /** Ends as soon as somebody is connected. */
  async whenJoined(): Promise<void> {
    if (this.connections.size > 0) return;
    await new Promise<void>((done) => {
      const off = this.onJoin(() => {
        off();
        done();
      });
    });
  }

  /** Says a signal on the normal channel, to this room unless it names a lesson. With `notice` pupils have to pull it. */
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

  /** Says a signal on channel 6 and answers its id. Players tell these apart by their time, so no two get the same. */
  note(signal: Signal, container?: string): number {
    this.lastNoteTime = Math.max(this.lastNoteTime + 1, this.clock.now());
    const item = this.history.addNote({ ...this.stamps(this.lastNoteTime), ...signal }, container);
    this.sendRaw(JSON.stringify({ sig_no: frames.note, ...item, streamid: this.channelId }));
    return item.signal_id;
  }

  /** Sends any text to everybody, past the history. */
  sendRaw(text: string): void {
    for (const { line } of [...this.connections]) line.send(text);
  }

  /** Breaks every socket. */
  cut(): void {
    for (const { line } of [...this.connections]) line.cut();
  }

  /** Ends all tokens before their time. */
  expire(): void {
    for (const ticket of this.tickets.values()) ticket.validUntil = 0;
    for (const connection of [...this.connections]) connection.dismiss();
  }

  // --- the service's side ------------------------------------------------------------------------------------------------

  ticketOf(token: string): Ticket | undefined {
    return this.tickets.get(token);
  }

  isValid(ticket: Ticket): boolean {
    return this.clock.now() <= ticket.validUntil;
  }

  admits(ticket: Ticket, scheme: Attempt['scheme'], host: string): boolean {
    const isRefused = this.faults.refusals > 0;
    if (isRefused) this.faults.refusals--;
    const accepted = !isRefused && this.isValid(ticket);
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
        if (!this.connections.delete(connection)) return;
        connection.line.closed();
        for (const listener of [...this.leaves]) listener(ticket.uid);
      },
    };
  }

  /** A client whose token has ended before its time takes a new one only together with another data centre. */
  renew(ticket: Ticket): Ticket {
    if (this.isValid(ticket) && ticket.centre === this.centre) return ticket;
    const hasExpired = this.clock.now() > ticket.expires;
    if (ticket.centre === this.centre && !hasExpired) this.centre = this.centre === 'TX' ? 'ALI' : 'TX';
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
