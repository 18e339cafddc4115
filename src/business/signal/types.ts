import type { SOCKET_CHANNEL } from '@/config/businessConfig';

/** A signal as it comes from the long connection or a signal file. Filters and players set fields on this record. */
export interface SignalRecord {
  /** The kind of the signal. Consumers always get a number. */
  sig_no?: number | string;
  /** The signal's id on the normal channel. */
  msg_id?: number | string;
  /** The signal's id on channel 6. */
  sig_id?: number;
  packId?: number;
  /** The user who has sent the signal. */
  sig_uid?: number | string;
  /** When the signal was made, in milliseconds of the media clock. */
  time_produce?: number;
  trace_id?: string;
  /** The version of the signal's format. */
  sig_v?: number;
  /** May be JSON text. `dataOf` reads both forms. */
  data?: SignalData | string;
  to_lessonid?: number | string;
  lessonId?: number | string;
  lesson_id?: number | string;
  /** Set if the signal is addressed to the live rooms in `to_roomids` and not to a lesson. */
  isnm?: boolean | number;
  to_roomids?: number[];
  /** Where the signal came from: a `TrackSignalSourceType`. */
  smt?: number;
  [field: string]: unknown;
}

export interface TimedSignal {
  startTime: number;
  data: SignalRecord;
}

export interface SignalData {
  interactId?: number | string;
  [field: string]: unknown;
}

/** What the long connection says about a batch. */
export interface BatchOptions {
  channel?: SOCKET_CHANNEL;
  /** "recovery" if the batch is the state of the class so far, for a pupil who comes late. */
  from?: string;
  fromAjax?: boolean;
}

/** The part of a lecture's configuration that the router reads. */
export interface RouterConfig {
  courseConfig?: Readonly<Record<string, unknown>>;
  /** The folders of the course-ware, by source type. */
  sourceConfig?: Readonly<Record<number, { path?: string } | undefined>>;
  enableSocketChannel6?: boolean;
  enableLocalSignalPlayer?: boolean;
  isAI?: boolean;
  lessonId?: number | string;
  liveRoomId?: number | string;
}

export type SignalSubscriber = (signals: SignalRecord[]) => void;
