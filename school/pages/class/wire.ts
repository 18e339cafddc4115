// What the school's services, its room page and its course-ware tell each other about a class.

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
    /** With it the client tells the school how far the signal has come. */
    traceId?: string;
    /** Milliseconds into the lesson. */
    at: number;
    /** The resource package that it needs. */
    tid?: number;
    page?: number;
    from?: string;
    text?: string;
    /** The energy of each group; `isFinish` is 1 at the end of the round. */
    groupInfo?: { groupId: number; groupName: string; score: number; totalScore: number }[];
    isFinish?: number;
  };
}

/** A question, or a request for a photo, stays open until it is answered, or for so long. */
export const ANSWER_WITHIN_MS = 55_000;

export type ClassKind = 'live' | 'recorded' | 'ai';

/** What a pupil gets at the door. */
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
  /** How many times faster than written the lesson goes. */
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
  /** {name}: a container has something to show and wants its place. */
  ready: 'coursewareReady',
  /** A container could not do what a signal asked of it. */
  failed: 'coursewareFailed',
  /** With what was `Answered`. */
  answered: 'questionAnswered',
} as const;

/** From the room page to the page of its window: it has loaded and wants its place. */
export const ROOM_SHOWN = 'roomShown';
