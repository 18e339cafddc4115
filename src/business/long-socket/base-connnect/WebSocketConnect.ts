import type WebSocket from 'ws';
import { openWebSocket } from '@/common/network/transport/webSocket';
import { LCSManagerWsLog as log } from '@/logger';
import { ConnectStatus, WSProtocol } from '../declare';
import { withoutQuery } from '../log';
import { Transport, type TransportListeners } from './transport';

export class WebSocketConnect extends Transport {
  private socket?: WebSocket;

  constructor(
    private readonly urls: { wsUrl: string; wssUrl: string },
    private readonly listeners: TransportListeners,
  ) {
    super('ws', log);
  }

  get readyState(): ConnectStatus {
    return this.socket?.readyState ?? ConnectStatus.CLOSED;
  }

  connect(protocol: WSProtocol): void {
    const url = protocol === WSProtocol.WSS ? this.urls.wssUrl : this.urls.wsUrl;
    log.info('connect', withoutQuery(url));
    const socket = (this.socket = openWebSocket(url, 'push'));
    socket.on('open', () => this.listeners.onConnected());
    socket.on('message', (data: Buffer) => {
      if (this.socket === socket) this.listeners.onScsData(data.toString());
    });
    socket.on('error', ({ message }) => {
      // Closing a socket that is still connecting also raises an error.
      if (this.socket !== socket) return;
      log.error('socketClient on.error ', message);
      this.listeners.onScsError(message);
    });
    socket.on('close', (code, reason) => {
      log.info('socketClient on.close code=', code, 'message=', reason.toString());
      this.listeners.onDisConnected(code);
    });
  }

  close(): void {
    const { socket } = this;
    this.socket = undefined;
    // The service is told about the end, but the client does not wait for its reply. On a dead line that would keep the
    // socket open for half a minute.
    socket?.close(1000);
    socket?.terminate();
  }

  protected write(text: string): void {
    this.socket?.send(text);
  }
}
