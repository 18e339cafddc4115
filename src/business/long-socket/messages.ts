import { SOCKET_CHANNEL } from '@/config/businessConfig';
import { isObject } from '@/utils/kinds';
import {
  COMPENSTATEDATAMESSAGE,
  COMPENSTATEMESSAGE,
  type Fields,
  MESSAGE,
  PULLMESSAGE,
  PUSHMESSAGE,
  RECEIVEMSG,
  SERVERPUSH,
  SERVESTATE,
} from './declare';
import { formatMsg, msgListStructure } from './lcs-util';
import { excerpt, log } from './log';
import type { MessageVersion } from './messageVersion';
import type { NoteChannel, NoteLink } from './noteChannel';
import { type Clock, Timer } from './timers';

export interface MessageLink extends NoteLink {
  version(): MessageVersion;
  /** Called for each sign of life. */
  answered(): void;
  /** Called when the service asks for a new connection. */
  reconnect(): void;
}

const channel = SOCKET_CHANNEL.NORMAL;

/** How long new messages wait for missed ones. A service that hangs must not hold them back. */
const PULL_PATIENCE = 5000;

/** Passes each frame to its handler, and keeps track of the normal channel. */
export class Messages {
  /** By `clock.uptime`: when the last sign of life came, and when the normal channel was last pulled. */
  receiveTime = 0;
  pullTime = 0;
  /**
   * Messages may still be waiting at the service. If the client took over the version of a push now and the line broke,
   * these messages would be lost.
   */
  private isBehind = true;
  /** Pushed lists that are held back while `patience` runs, because they would overtake the waiting messages. */
  private early: Fields[][] = [];
  private readonly patience: Timer;

  constructor(
    private readonly link: MessageLink,
    private readonly notes: NoteChannel,
    private readonly clock: Clock,
  ) {
    this.patience = new Timer(clock);
  }

  onMessageListener(text: string): void {
    const frame = formatMsg(text);
    if (RECEIVEMSG.includes(isObject(frame) ? frame.sig_no : frame)) {
      this.receiveTime = this.clock.uptime();
      this.link.answered();
    } else log.info('onMessageListener ', excerpt(text));
    if (isObject(frame)) this.dispatch(frame);
  }

  /** Asks for messages that the client may have missed. */
  catchUp(): void {
    this.isBehind = true;
    if (!this.patience.isArmed) this.patience.once(PULL_PATIENCE, () => this.letPass());
    this.socketPull();
  }

  /** The socket has closed. The next pull brings the held messages again, and possibly many newer ones. */
  interrupted(): void {
    this.patience.cancel();
    this.early = [];
  }

  socketPull(): void {
    this.pullTime = this.clock.uptime();
    this.link.send({ sig_no: PULLMESSAGE, data: { cur_ver_id: this.link.version().value } });
  }

  async ajaxPull(signal: AbortSignal): Promise<void> {
    const version = this.link.version();
    const asked = version.value;
    const reply = await this.link.service().pull(asked, signal);
    if (signal.aborted) return;
    if (!reply?.sig_no) return log.info('ajaxPullResult no result ');
    version.cacheMsgVerID(reply.cur_ver_id);
    if (reply.msg_list) {
      const records = msgListStructure(reply.msg_list);
      log.info('ajaxPullResult formatData ', records);
      this.deliver(records);
    }
    if (reply.has_more && version.value > asked && !signal.aborted) await this.ajaxPull(signal);
  }

  private dispatch(frame: Fields): void {
    switch (frame.sig_no) {
      case PUSHMESSAGE:
        return this.catchUp();
      case MESSAGE:
        return this.takePage(frame);
      case SERVERPUSH:
        return this.takePush(msgListStructure(frame.msg_list ?? []), frame.cur_ver_id);
      case SERVESTATE:
        if (frame.err_no) this.link.reconnect();
        return;
      case COMPENSTATEMESSAGE:
        return this.notes.onRemedy60005Message(frame);
      case COMPENSTATEDATAMESSAGE:
        if (this.notes.onRemedy60004Message(frame)) this.notes.noteSocketPull(true);
    }
  }

  private takePage({ msg_list, cur_ver_id, has_more }: Fields): void {
    const version = this.link.version();
    const asked = version.value;
    version.cacheMsgVerID(cur_ver_id);
    this.deliver(msgListStructure(msg_list ?? []));
    if (!has_more) return this.caughtUp();
    log.info('50003 has_more');
    // The next pull would ask the same again, and might go on like this for ever. That is left to the regular pulls.
    if (version.value <= asked) return;
    // The service has sent another part of a long lesson, so it does not hang and gets its full time again.
    this.patience.cancel();
    this.catchUp();
  }

  private takePush(records: Fields[], version: unknown): void {
    if (!this.isBehind) this.link.version().cacheMsgVerID(version);
    if (!this.patience.isArmed) return this.deliver(records);
    this.early.push(records);
    this.link.onSignalReceived(records, { channel });
  }

  private caughtUp(): void {
    this.isBehind = false;
    this.patience.cancel();
    this.letPass();
  }

  private letPass(): void {
    for (const records of this.early.splice(0)) this.link.onMsg(records, { channel });
  }

  private deliver(records: Fields[]): void {
    this.link.onMsg(records, { channel });
    this.link.onSignalReceived(records, { channel });
  }
}
