import type { History } from './history';
import type { Line } from './line';
import type { Ticket } from './tickets';
import { frames } from './types';

/** One pupil's open socket. The service does not know which signals have arrived, nor how far the pupil has read. */
export class Connection {
  constructor(
    readonly ticket: Ticket,
    readonly line: Line,
    private readonly history: History,
  ) {}

  receive(message: Record<string, unknown>, channelId: string): void {
    if (message.ping) this.line.send(frames.pong);
    if (message.sig_no === frames.pull) {
      this.send(this.history.messagesAfter((message.data as { cur_ver_id?: unknown } | undefined)?.cur_ver_id));
    }
    if (message.sig_no === frames.notePull && message.streamid === channelId) {
      this.send(this.history.notesAfter(message.pull_id));
    }
  }

  /** Tells the client that its token is no longer valid, and breaks the connection. */
  dismiss(): void {
    this.send({ sig_no: frames.state, err_no: 1 });
    this.line.cut();
  }

  private send(frame: object): void {
    this.line.send(JSON.stringify(frame));
  }
}
