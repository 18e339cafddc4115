import WebSocket from 'ws';
import { mayBePlain } from '@/config/schoolHosts';

type Callback = (code: number, msg: string) => void;

/** The fields of a connection's record that are read here. */
interface Sign {
  connSign: string;
  idc: { idcList: { wsHost?: string; wsPort?: number; wssHost?: string; wssPort?: number }[] };
}

function addressOf({ connSign, idc }: Sign): string {
  const [{ wsHost, wsPort, wssHost, wssPort }] = idc.idcList;
  const plain = `${wsHost}:${wsPort}`;
  const server = mayBePlain(`http://${plain}`) ? `ws://${plain}` : `wss://${wssHost}:${wssPort}`;
  return `${server}/elive?secsign=${connSign}`;
}

/** One long-lived connection. The owner sets the callbacks that it wants before it connects. */
export class NaScs {
  onScsLogging: Callback = () => {};
  onConnected: Callback = () => {};
  onScsError: Callback = () => {};
  onScsData: Callback = () => {};
  onDisConnected: Callback = () => {};
  private socket?: WebSocket;

  /** `open` connects to an address, and speaks the given protocol there. */
  constructor(private readonly open: (address: string, subprotocol: string) => WebSocket) {}

  /** Takes the connection's record as JSON text. */
  connect(sign: string): void {
    let socket: WebSocket;
    try {
      socket = this.socket = this.open(addressOf(JSON.parse(sign) as Sign), 'push');
    } catch (error) {
      this.onScsError(-1, (error as Error).message);
      return;
    }
    socket.on('open', () => this.onConnected(0, 'open'));
    socket.on('message', (data: Buffer) => this.onScsData(0, data.toString()));
    socket.on('error', ({ message }) => this.onScsError(-1, message));
    socket.on('close', (code, reason) => this.onDisConnected(code, reason.toString()));
  }

  sendMessage(text: string): void {
    if (this.socket?.readyState === WebSocket.OPEN) this.socket.send(text);
    else this.onScsLogging(-1, 'not connected');
  }

  disConnect(): void {
    this.socket?.close();
    this.socket = undefined;
  }
}
