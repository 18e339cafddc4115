import type { CardTime } from '@kit/widgets/base/bus';

/** Cards closer to the one before share its mark. */
const APART_SECONDS = 120;

export function marksOf(cards: readonly CardTime[]): CardTime[] {
  const marks: CardTime[] = [];
  for (const card of cards) {
    const last = marks.at(-1);
    if (!last || card.startTime - last.startTime > APART_SECONDS) marks.push(card);
  }
  return marks;
}
