// The global variables by which a page tells its widgets about itself.

export interface HostPage {
  /** 1 is a live room, 2 a playback. */
  PLAYER_TYPE?: 1 | 2;
  /** The page is a player of recorded lessons. */
  IS_PLAYER?: boolean;
  courseId?: number | string;
  lessonId?: number | string;
  classId?: number | string;
  /** The pupil's id. */
  myUid?: number | string;
  /** Set only in the client. */
  clientID?: string;
  /** Milliseconds between the local clock and the server's. */
  timeOffset?: number;
  /** Seconds from the loading of the page to the start of the lesson. */
  timeToLessonStart?: number;
  /** Milliseconds since 1970. */
  lessonStartTime?: number;
  /** What the page runs after each login. */
  afterLogin?: Record<string, () => void>;
}

/** Read its fields only when they are needed: a page may set them late. */
export const hostPage = window as HostPage;
