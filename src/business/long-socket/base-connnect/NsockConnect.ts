/*
 * Runs one connection attempt through the native client and passes its callbacks on to the
 * listeners. `connect` creates the client and sets its handlers, which keep `readyState` up to
 * date; the inherited `sendMessage` reads that state before it calls `write`. After `close`, the
 * handlers for opening, data and errors do nothing, while a disconnect is still reported.
 */
import lcs from '@/addons/lcs';
import type { NaScs } from '@/addons/natives/longConnection';
import { openWebSocket } from '@/common/network/transport/webSocket';
import { LCSManagerNsockLog as log } from '@/logger';
import { ConnectStatus, type LongConnSign } from '../declare';
import { Transport, type TransportListeners } from './transport';

/** Uses the native client, which reads the addresses and the token from the connection record itself. */
export class NsockConnect extends Transport {
  readyState: ConnectStatus = ConnectStatus.CONNECTING;
  private client?: NaScs;

  constructor(
    private readonly conf: LongConnSign,
    private readonly listeners: TransportListeners,
  ) {
    super('nsock', log);
  }

  connect(): void {
    if (!('NaScs' in lcs)) throw new Error('this system has no native client');
    const client = (this.client = new lcs.NaScs(openWebSocket));
    client.onScsLogging = (code, text) => log.info(`LCSPlugin:${code},msg:${text}`);
    client.onConnected = () => {
      if (!this.client) return;
      this.readyState = ConnectStatus.OPEN;
      this.listeners.onConnected();
    };
    client.onScsData = (_code, text) => {
      if (this.client) this.listeners.onScsData(text);
    };
    client.onScsError = (code, text) => {
      if (!this.client) return;
      log.error('code:', code);
      this.readyState = ConnectStatus.CLOSED;
      this.listeners.onScsError(text);
    };
    client.onDisConnected = (code) => {
      this.readyState = ConnectStatus.CLOSED;
      this.listeners.onDisConnected(code);
    };
    // The handlers are set before this call, so that no early event is missed.
    client.connect(JSON.stringify(this.conf));
  }

  close(): void {
    const { client } = this;
    // Cleared before `disConnect`, so that a callback raised during that call already fails the
    // `this.client` checks.
    this.client = undefined;
    this.readyState = ConnectStatus.CLOSED;
    client?.disConnect();
  }

  protected write(text: string): void {
    this.client?.sendMessage(text);
  }
}
