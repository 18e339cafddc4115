// What pages of a live class hand to the answer card that they show.

interface ClassRequest {
  (key: 'submitExercise', body: object, done: (answer?: { errNo?: number }) => void): void;
}

export interface CardHost {
  /** False in a recorded lesson, where answers are not sent and earn no coins. */
  isInClass?: boolean;
  api?: ClassRequest;
  creditIcon?: { showCreditIcon(target: Element, score: number, animate: boolean): void };
}
