export const PlayerStatus = {
  IDLE: 0,
  PREPARING: 1,
  PLAYING: 3,
  PAUSED: 4,
  COMPLETED: 5,
  ERROR: 6,
} as const;
export type PlayerStatus = (typeof PlayerStatus)[keyof typeof PlayerStatus];

/** The codes up to 4 are the browser's own codes for media errors. */
export const PlayerFault = {
  ABORTED: 1,
  NETWORK: 2,
  DECODE: 3,
  NOT_PLAYABLE: 4,
  TIMEOUT: 5,
} as const;

/** The events, in the order in which a stream raises them. */
export interface PlayerEvents {
  /** The stream is open and its duration known. */
  onPrepared: [];
  onFirstVideo: [];
  /** Raised at the requested interval while the stream plays. */
  onCurrentPosition: [seconds: number];
  onSeekCompleted: [];
  /** The stream has failed, and is loaded again. */
  onBuffering: [];
  /** No data have arrived for a long time. The stream continues by itself when they do. */
  onInterrupted: [code: number, message: string];
  /** The stream skips a damaged piece of the lesson. */
  onDamaged: [];
  onCompleted: [];
  /** The stream has failed for good, and must be opened again. */
  onError: [code: number, message: string];
}

export const KrvDefine = { PlayerStatus, PlayerFault };
