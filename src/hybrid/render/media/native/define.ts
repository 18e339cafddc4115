export const PlayerStatus = {
  IDLE: 0,
  PREPARING: 1,
  PLAYING: 3,
  PAUSED: 4,
  COMPLETED: 5,
  ERROR: 6,
} as const;
export type PlayerStatus = (typeof PlayerStatus)[keyof typeof PlayerStatus];

/** Up to 4 they are the browser's own codes of a media error. */
export const PlayerFault = {
  ABORTED: 1,
  NETWORK: 2,
  DECODE: 3,
  NOT_PLAYABLE: 4,
  TIMEOUT: 5,
} as const;

/** In the order in which a stream raises them. */
export interface PlayerEvents {
  /** The stream is open and its duration known. */
  onPrepared: [];
  onFirstVideo: [];
  /** At the interval that was asked for, while the stream plays. */
  onCurrentPosition: [seconds: number];
  onSeekCompleted: [];
  /** No data have come for a long time. The stream goes on by itself if they do. */
  onInterrupted: [code: number, message: string];
  /** A damaged piece of a kept lesson is passed over. The stream goes on behind it. */
  onDamaged: [];
  onCompleted: [];
  /** The stream is over; it has to be opened again. */
  onError: [code: number, message: string];
}

export const KrvDefine = { PlayerStatus, PlayerFault };
