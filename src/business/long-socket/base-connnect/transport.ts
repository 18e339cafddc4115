import type { CategoryConsole } from '@/logger';
import { ConnectStatus, type WSProtocol } from '../declare';

export interface TransportListeners {
  onConnected(): void;
  onScsData(text: string): void;
  onScsError(reason: string): void;
  /** The only callback that may still come after `close`. */
  onDisConnected(code: number): void;
}

/** A connection for one attempt. Its owner reads the frames and tries again after a failure. */
export abstract class Transport {
  /** When the owner last tried to send something, by the time of day. */
  sendTime = 0;

  constructor(
    readonly name: string,
    private readonly log: CategoryConsole,
  ) {}

  abstract readonly readyState: ConnectStatus;
  abstract connect(protocol: WSProtocol): void;
  abstract close(): void;
  protected abstract write(text: string): void;

  /** Does the same as `close`. @offered */
  disConnect(): void {
    this.close();
  }

  /** A message is not kept for later if it cannot be sent now. */
  sendMessage(message: string | object): void {
    this.sendTime = Date.now();
    const text = typeof message === 'string' ? message : JSON.stringify(message);
    if (text && this.readyState === ConnectStatus.OPEN) {
      this.write(text);
      this.log.info('send success ', text);
    } else {
      this.log.info('send fail ', text, '&& readyState:', this.readyState);
    }
  }
}
