import type { History, NoteItem } from './history';
import type { Line } from './line';
import type { Ticket } from './tickets';
import { frames, type Signal } from './types';

/** One pupil's open socket. */
export class Connection {
  /**
   * The version that the pupil holds when all frames so far have arrived. A client takes a push's version on trust and
   * never asks for what lies before it, so only a pupil who misses nothing is pushed to; the others are told to pull.
   */
  private version?: number;
  /** A client pulls of itself when it has connected, when more is waiting, and after a notice. */
  private willPull = true;

  constructor(
    readonly ticket: Ticket,
    readonly line: Line,
    private readonly history: History,
  ) {}

  receive(message: Record<string, unknown>, channelId: string): void {
    if (message.ping) this.line.send(frames.pong);
    if (message.sig_no === frames.pull) this.answerPull(message.data as { cur_ver_id?: unknown } | undefined);
    if (message.sig_no === frames.notePull && message.streamid === channelId) {
      this.send(this.history.notesAfter(message.pull_id));
    }
  }

  /** The history's latest signal. */
  push(signal: Signal): void {
    const { version } = this.history;
    if (this.version !== version - 1) return this.notice();
    if (this.send({ sig_no: frames.push, cur_ver_id: version, msg_list: [signal] })) this.version = version;
  }

  notice(): void {
    if (this.willPull) return;
    this.willPull = this.send({ sig_no: frames.notice });
  }

  note(item: NoteItem, channelId: string): void {
    this.send({ sig_no: frames.note, ...item, streamid: channelId });
  }

  /** Tells the pupil that the token is good no more. */
  dismiss(): void {
    this.send({ sig_no: frames.state, err_no: 1 });
    this.line.cut();
  }

  private answerPull(data: { cur_ver_id?: unknown } | undefined): void {
    const reply = this.history.messagesAfter(data?.cur_ver_id);
    const isSent = this.send(reply);
    this.version = isSent ? reply.cur_ver_id : undefined;
    this.willPull = isSent && reply.has_more;
  }

  private send(frame: object): boolean {
    return this.line.send(JSON.stringify(frame));
  }
}
