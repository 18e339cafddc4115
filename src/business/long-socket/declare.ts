// Constants and types of the long connection. All durations are in milliseconds.

export const DEFAULT_SETTING = { LOOP_INTERVAL: 1000, RECONNECT_INTERVAL: 3000 } as const;

export const PING_MESSAGE = '#9#';
export const PONG_MESSAGE = '#10#';

/** The server says that messages are waiting. */
export const PUSHMESSAGE = 50001;
/** The client pulls the normal channel. */
export const PULLMESSAGE = 50002;
/** The server replies to a pull of the normal channel. */
export const MESSAGE = 50003;
export const SERVESTATE = 50005;
export const SERVERPUSH = 50006;
/** The client pulls channel 6. */
export const COMPENSTATEPULLMESSAGE = 60003;
/** The server sends a batch of channel 6. */
export const COMPENSTATEDATAMESSAGE = 60004;
/** The server sends one signal of channel 6. */
export const COMPENSTATEMESSAGE = 60005;

/** These frames show that the connection is alive. */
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
  /** The address or path for pulls of the normal channel. Only used if there is no `messageUrl`. */
  scsUrl?: string;
  messageUrl?: string;
  scsPathDomain?: string;
  noteUrl?: string;
  getsignalsUrl?: string;
  getlastsignalUrl?: string;
  /** The address and the period of the address refresh. */
  atsAddr?: string;
  atsTimerInterval?: number;
}

/** The connection record. The client has no default limits: a check whose limit is missing here is never made. */
export interface LongConnSign {
  /** The token. */
  connSign?: string;
  product?: string;
  /** When the token expires, by the server's clock. */
  signAvailableTime?: number;
  pingInterval?: number;
  /** The interval of a second ping test; 0 turns it off. */
  notePingInterval?: number;
  /** How long the line may be silent before the transport is closed. The second one is only used with channel 6. */
  checkInterval?: number;
  checkNoteInterval?: number;
  /** How long the line may be silent before the watchdog connects anew; 0 turns the watchdog off. */
  notePongTimeout?: number;
  /** The periods of the pulls on the normal channel, on channel 6, and on channel 6 over HTTP. */
  ackSyncInterval?: number;
  ackNoteSyncInterval?: number;
  scsNoteInterval?: number;
  /** The shortest time between two pulls on channel 6, unless a pull is urgent. */
  waitNotetime?: number;
  idc?: { idcList?: DataCentre[] };
}

/** A record from the service whose fields have not been checked yet. */
export type Fields = Record<string, unknown>;

export interface MessageOptions {
  channel: 'NORMAL' | 'NOTE';
  from?: 'recovery';
  fromAjax?: boolean;
}

export type SignalListener = (records: Fields[], options: MessageOptions) => void;

export interface SocketCallbacks {
  onConnectSuccess?(): void;
  /** Only called when the token has expired. */
  onConnectFail?(state: FAILSTATE): void;
  onConnectClose?(): void;
  onError?(): void;
  /** Gets the signals for the room. Those of channel 6 come in order and only once. */
  onMsg?: SignalListener;
  /** Gets every signal as soon as it arrives, including repeats. */
  onSignalReceived?: SignalListener;
}

export interface SocketParameters extends SocketCallbacks {
  /** The keys under which the version of the normal channel is kept in the store and in the registry. */
  connectID: string;
  regCacheID?: string;
  scsConfig?: { lcsChannelId?: unknown; longConnSign?: unknown };
  enableNsock?: boolean;
  /** On by default. */
  enablePongCheck?: boolean;
  enableChannel6?: boolean;
  needSave2Reg?: boolean;
  uid?: unknown;
  /** The id of the room's media stream, not of its channel 6. */
  streamId?: unknown;
  lessonId?: unknown;
  liveRoomId?: unknown;
}
