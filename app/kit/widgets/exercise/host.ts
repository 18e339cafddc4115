// What pages of a live class hand to the answer card that they show.

interface ClassRequest {
  (key: 'submitExercise', body: object, done: (answer?: { errNo?: number }) => void): void;
}

export interface CardHost {
  /** In a recorded lesson nothing is sent, and no coins are earned. */
  isInClass?: boolean;
  api?: ClassRequest;
  creditIcon?: { showCreditIcon(target: Element, score: number, animate: boolean): void };
}

/** Globals of the page. */
export interface ClassPage {
  courseId?: number | string;
  lessonId?: number | string;
  classId?: number | string;
  myUid?: number | string;
  /** In the client only. */
  clientID?: string;
  /** Milliseconds between the local clock and the server's. */
  timeOffset?: number;
}

export const classPage = window as ClassPage;
