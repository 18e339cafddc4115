import type { SOCKET_CHANNEL } from '@/config/businessConfig';

/** A signal as the long connection and the signal files bring it. Filters and players set fields on it in place. */
export interface SignalRecord {
  /** What kind of signal it is; a number once it has been delivered. */
  sig_no?: number | string;
  /** Id on the normal channel. */
  msg_id?: number | string;
  /** Id on channel 6. */
  sig_id?: number;
  packId?: number;
  /** Who has sent it. */
  sig_uid?: number | string;
  /** When it was made, in the milliseconds of the media clock. */
  time_produce?: number;
  trace_id?: string;
  /** Version of the format. */
  sig_v?: number;
  /** Read it with `dataOf`: it may be JSON text. */
  data?: SignalData | string;
  to_lessonid?: number | string;
  lessonId?: number | string;
  lesson_id?: number | string;
  /** It is addressed to the live rooms of `to_roomids`, not to a lesson. */
  isnm?: boolean | number;
  to_roomids?: number[];
  /** Where it came from: a `TrackSignalSourceType`. */
  smt?: number;
  [field: string]: unknown;
}

export interface SignalData {
  interactId?: number | string;
  [field: string]: unknown;
}

/** What the long connection says of a batch. */
export interface BatchOptions {
  channel?: SOCKET_CHANNEL;
  /** "recovery": the state of the class so far, for a pupil who comes late. */
  from?: string;
  fromAjax?: boolean;
}

/** What the router reads of a lecture's configuration. */
export interface RouterConfig {
  courseConfig?: Readonly<Record<string, unknown>>;
  /** Folders of the course-ware, by source type. */
  sourceConfig?: Readonly<Record<number, { path?: string } | undefined>>;
  enableSocketChannel6?: boolean;
  enableLocalSignalPlayer?: boolean;
  isAI?: boolean;
  lessonId?: number | string;
  liveRoomId?: number | string;
}

export type SignalSubscriber = (signals: SignalRecord[]) => void;
