// The long connection's vocabulary. All durations are milliseconds.
export { SOCKET_CHANNEL } from '@/config/businessConfig';

export const DEFAULT_SETTING = { LOOP_INTERVAL: 1000, RECONNECT_INTERVAL: 3000 } as const;

export const PING_MESSAGE = '#9#';
export const PONG_MESSAGE = '#10#';

/** Server: messages are waiting. */
export const PUSHMESSAGE = 50001;
/** Client: pull of the normal channel. */
export const PULLMESSAGE = 50002;
/** Server: reply to a pull. */
export const MESSAGE = 50003;
export const SERVESTATE = 50005;
export const SERVERPUSH = 50006;
/** Client: pull of channel 6. */
export const COMPENSTATEPULLMESSAGE = 60003;
/** Server: a batch of channel 6. */
export const COMPENSTATEDATAMESSAGE = 60004;
/** Server: one signal of channel 6. */
export const COMPENSTATEMESSAGE = 60005;

/** The frames that show that the connection lives. */
export const RECEIVEMSG: readonly unknown[] = [
  PONG_MESSAGE,
  PUSHMESSAGE,
  MESSAGE,
  SERVERPUSH,
  COMPENSTATEMESSAGE,
  COMPENSTATEDATAMESSAGE,
];

export const FAILSTATE = { SIGN: 1, PULL: 2 } as const;
export type FAILSTATE = (typeof FAILSTATE)[keyof typeof FAILSTATE];

export const ConnectStatus = { CONNECTING: 0, OPEN: 1, CLOSING: 2, CLOSED: 3 } as const;
export type ConnectStatus = (typeof ConnectStatus)[keyof typeof ConnectStatus];

export const SocketType = { WS: 'WS', NSOCK: 'NSOCK' } as const;
export type SocketType = (typeof SocketType)[keyof typeof SocketType];

export const WSProtocol = { WS: 'ws', WSS: 'wss' } as const;
export type WSProtocol = (typeof WSProtocol)[keyof typeof WSProtocol];

export interface DataCentre {
  idcTag?: string;
  wsHost?: string;
  wsPort?: number;
  wssHost?: string;
  wssPort?: number;
  /** Address or path for pulls of the normal channel, unless there is a `messageUrl`. */
  scsUrl?: string;
  messageUrl?: string;
  scsPathDomain?: string;
  noteUrl?: string;
  getsignalsUrl?: string;
  getlastsignalUrl?: string;
  /** Address and period of the address refresh. */
  atsAddr?: string;
  atsTimerInterval?: number;
}

/** The connection's record. The client has no values of its own: a test whose limit is absent never fires. */
export interface LongConnSign {
  /** The token. */
  connSign?: string;
  product?: string;
  /** When the token expires, by the server's clock. */
  signAvailableTime?: number;
  pingInterval?: number;
  /** A second ping test; 0 turns it off. */
  notePingInterval?: number;
  /** Silence after which the transport is closed; the second counts with channel 6 only. */
  checkInterval?: number;
  checkNoteInterval?: number;
  /** Silence after which the watchdog begins anew; 0 turns it off. */
  notePongTimeout?: number;
  /** Periods of the pulls on the normal channel, on channel 6, and on channel 6 over HTTP. */
  ackSyncInterval?: number;
  ackNoteSyncInterval?: number;
  scsNoteInterval?: number;
  /** Least spacing of pulls on channel 6 that are not urgent. */
  waitNotetime?: number;
  idc?: { idcList?: DataCentre[] };
}

/** A record from the service, of which nothing is known yet. */
export type Fields = Record<string, unknown>;

export interface MessageOptions {
  channel: 'NORMAL' | 'NOTE';
  from?: 'recovery';
  fromAjax?: boolean;
}

export type SignalListener = (records: Fields[], options: MessageOptions) => void;

export interface SocketCallbacks {
  onConnectSuccess?(): void;
  /** Only the token's expiry is reported. */
  onConnectFail?(state: FAILSTATE): void;
  onConnectClose?(): void;
  onError?(): void;
  /** Signals for use; those of channel 6 in order and once each. */
  onMsg?: SignalListener;
  /** Every arrival, as it comes. */
  onSignalReceived?: SignalListener;
}

export interface SocketParameters extends SocketCallbacks {
  /** Name the normal channel's version in the store and in the registry. */
  connectID: string;
  regCacheID?: string;
  scsConfig?: { lcsChannelId?: unknown; longConnSign?: unknown };
  enableNsock?: boolean;
  /** On unless it is false. */
  enablePongCheck?: boolean;
  enableChannel6?: boolean;
  needSave2Reg?: boolean;
  uid?: unknown;
  /** The room's media stream, not its channel 6. */
  streamId?: unknown;
  lessonId?: unknown;
  liveRoomId?: unknown;
}
