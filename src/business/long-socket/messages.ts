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
import type { Clock } from './timers';

export interface MessageLink extends NoteLink {
  version(): MessageVersion;
  /** The service wants another connection. */
  reconnect(): void;
}

const channel = SOCKET_CHANNEL.NORMAL;

/** Takes every frame to its place, and follows the normal channel. */
export class Messages {
  /** When the last sign of life came, and when the normal channel was last pulled. */
  receiveTime = 0;
  pullTime = 0;
  /** Messages may be waiting at the service. To take a push's version now would lose them, should the line break. */
  private isBehind = true;

  constructor(
    private readonly link: MessageLink,
    private readonly notes: NoteChannel,
    private readonly clock: Clock,
  ) {}

  onMessageListener(text: string): void {
    const frame = formatMsg(text);
    if (RECEIVEMSG.includes(isObject(frame) ? frame.sig_no : frame)) this.receiveTime = this.clock.now();
    else log.info('onMessageListener ', excerpt(text));
    if (isObject(frame)) this.dispatch(frame);
  }

  /** Asks for messages that have not come by themselves. */
  catchUp(): void {
    this.isBehind = true;
    this.socketPull();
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
        this.isBehind = Boolean(frame.has_more);
        this.takeList(frame.msg_list, frame.cur_ver_id);
        if (!frame.has_more) return;
        log.info('50003 has_more');
        return this.socketPull();
      case SERVERPUSH:
        return this.takeList(frame.msg_list, this.isBehind ? undefined : frame.cur_ver_id);
      case SERVESTATE:
        if (frame.err_no) this.link.reconnect();
        return;
      case COMPENSTATEMESSAGE:
        return this.notes.onRemedy60005Message(frame);
      case COMPENSTATEDATAMESSAGE:
        if (this.notes.onRemedy60004Message(frame)) this.notes.noteSocketPull(true);
    }
  }

  private takeList(list: unknown, version: unknown): void {
    this.link.version().cacheMsgVerID(version);
    this.deliver(msgListStructure(list ?? []));
  }

  private deliver(records: Fields[]): void {
    this.link.onMsg(records, { channel });
    this.link.onSignalReceived(records, { channel });
  }
}
