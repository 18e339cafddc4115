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
  SOCKET_CHANNEL,
} from './declare';
import { formatMsg, msgListStructure } from './lcs-util';
import { excerpt, log } from './log';
import type { MessageVersion } from './messageVersion';
import type { NoteChannel, NoteLink } from './noteChannel';
import { type Clock, Timer } from './timers';

export interface MessageLink extends NoteLink {
  version(): MessageVersion;
  /** The service wants another connection. */
  reconnect(): void;
}

const channel = SOCKET_CHANNEL.NORMAL;

/** New messages wait for missed ones, but not for a service that hangs. */
const PULL_PATIENCE = 5000;

/** Takes every frame to its place, and follows the normal channel. */
export class Messages {
  /** When the last sign of life came, and when the normal channel was last pulled. */
  receiveTime = 0;
  pullTime = 0;
  /** Messages may be waiting at the service. To take a push's version now would lose them, should the line break. */
  private isBehind = true;
  /** Pushed lists that would overtake these messages, as long as the timer runs. */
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
    if (RECEIVEMSG.includes(isObject(frame) ? frame.sig_no : frame)) this.receiveTime = this.clock.now();
    else log.info('onMessageListener ', excerpt(text));
    if (isObject(frame)) this.dispatch(frame);
  }

  /** Asks for messages that have not come by themselves. */
  catchUp(): void {
    this.isBehind = true;
    if (!this.patience.isArmed) this.patience.once(PULL_PATIENCE, () => this.letPass());
    this.socketPull();
  }

  /** The socket is gone. What has waited comes again with the next pull, which may hold much that is newer. */
  interrupted(): void {
    this.patience.cancel();
    this.early = [];
  }

  socketPull(): void {
    this.pullTime = this.clock.now();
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
    if (reply.has_more && version.value !== asked && !signal.aborted) await this.ajaxPull(signal);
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
    // A service that gets on with a long lesson does not hang.
    if (version.value !== asked) this.patience.cancel();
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
