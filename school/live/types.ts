export type Signal = Record<string, unknown>;

export interface Clock {
  now(): number;
  /** The returned function cancels the call. */
  after(ms: number, run: () => void): () => void;
}

/** The service's end of a socket. */
export interface Wire {
  send(text: string): void;
  /** Breaks the connection without closing it properly. */
  cut(): void;
}

/** The functions through which the owner of a socket informs the service. */
export interface Peer {
  receive(text: string): void;
  closed(): void;
}

/** A client's request for a socket. */
export interface Attempt {
  uid: number;
  scheme: 'ws' | 'wss';
  host: string;
  accepted: boolean;
}

export type Endpoint = 'pull' | 'notes' | 'restore' | 'signals' | 'address';

/** A frame of a client, or the fields of one of its requests. The ping is `{ ping: true }`. */
export interface Heard {
  uid: number;
  via: 'socket' | Endpoint;
  message: Record<string, unknown>;
}

export const frames = {
  ping: '#9#',
  pong: '#10#',
  notice: 50001,
  pull: 50002,
  reply: 50003,
  state: 50005,
  push: 50006,
  notePull: 60003,
  noteBatch: 60004,
  note: 60005,
} as const;

/** Returns the record in a client's text, or an empty one if there is none. */
export function recordIn(text: string): Record<string, unknown> {
  try {
    return { ...(JSON.parse(text) as object) };
  } catch {
    return {};
  }
}
