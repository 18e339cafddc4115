import type { CardTime } from '@kit/widgets/base/bus';

/** A card that is closer than this to the card before it shares that card's mark. */
const APART_SECONDS = 120;

export function marksOf(cards: readonly CardTime[]): CardTime[] {
  const marks: CardTime[] = [];
  for (const card of cards) {
    const last = marks.at(-1);
    if (!last || card.startTime - last.startTime > APART_SECONDS) marks.push(card);
  }
  return marks;
}
