// What the school's services, its room page and its course-ware send each other about a class.

export const Signals = {
  chat: 31001,
  speech: 31002,
  over: 31003,
  praise: 36001,
  energy: 36020,
  photo: 36030,
  photoClosed: 36031,
  slide: 41001,
  slidesReset: 41002,
  question: 42001,
  questionClosed: 42002,
} as const;

export interface Signal {
  sig_no: number;
  data: {
    interactId: number;
    /** With this id the client reports to the school how far the signal has come. */
    traceId?: string;
    /** Milliseconds into the lesson. */
    at: number;
    /** The resource package that the signal needs. */
    tid?: number;
    page?: number;
    from?: string;
    text?: string;
    /** The energy of each group; `isFinish` is 1 at the end of the round. */
    groupInfo?: { groupId: number; groupName: string; score: number; totalScore: number }[];
    isFinish?: number;
  };
}

/** How long a question or a request for a photo stays open if the pupil does not answer. */
export const ANSWER_WITHIN_MS = 55_000;

export type ClassKind = 'live' | 'recorded' | 'ai';

/** What a pupil gets when entering a class. */
export interface Entry {
  kind: ClassKind;
  title: string;
  teacher: string;
  uid: number;
  pupil: string;
  groupId: number;
  courseId: number;
  lessonId: number;
  liveRoomId: number;
  lengthMs: number;
  /** How many times faster than planned the lesson runs. */
  pace: number;
  serverTime: number;
  lcsConfig: object[];
  courseware: {
    softwarePackageList: object[];
    resourcePackageList: object[];
    downloadVolume: number;
  };
}

/** A round cake, cut into equal parts of which some are taken. */
export interface Cake {
  parts: number;
  taken: number;
}

export interface Slide {
  title: string;
  text: string;
  cakes: Cake[];
}

export interface Question {
  text: string;
  choices: Cake[];
  right: number;
  why: string;
}

/** Letters of the choices. */
export interface Answered {
  selfAnswer: string;
  rightAnswer: string;
}

/** Events from the course-ware to the room page. */
export const Told = {
  /** A container can be shown, and needs its place. Sent with { name }. */
  ready: 'coursewareReady',
  /** A container could not handle a signal. */
  failed: 'coursewareFailed',
  /** The pupil has answered a question. Sent with `Answered`. */
  answered: 'questionAnswered',
} as const;

/** Sent by the room page to the page of its window when it has loaded and needs its place. */
export const ROOM_SHOWN = 'roomShown';
