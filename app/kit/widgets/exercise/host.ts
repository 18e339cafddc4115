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
