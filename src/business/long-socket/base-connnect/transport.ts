import type { CategoryConsole } from '@/logger';
import { ConnectStatus, type WSProtocol } from '../declare';

export interface TransportListeners {
  onConnected(): void;
  onScsData(text: string): void;
  onScsError(reason: string): void;
  /** The only thing that a transport still tells after its `close`. */
  onDisConnected(code: number): void;
}

/** Opens, sends, closes and reports, for one attempt. Reading frames and trying again are the client's. */
export abstract class Transport {
  constructor(private readonly log: CategoryConsole) {}

  abstract readonly readyState: ConnectStatus;
  abstract connect(protocol: WSProtocol): void;
  abstract close(): void;
  protected abstract write(text: string): void;

  /** Nothing is kept for later. */
  sendMessage(message: string | object): void {
    const text = typeof message === 'string' ? message : JSON.stringify(message);
    if (text && this.readyState === ConnectStatus.OPEN) {
      this.write(text);
      this.log.info('send success ', text);
    } else {
      this.log.info('send fail ', text, '&& readyState:', this.readyState);
    }
  }
}
