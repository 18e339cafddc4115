// Which card of a course is selected. The selection is a position, since not every card is a lesson with an id.
import type { LessonCard, Section } from './records';

/** Also the id of the card's element. */
export const cardId = (section: Section, position: number): string => `card${section.index}-${position}`;

const placed = (sections: Section[]) =>
  sections.flatMap((section) => section.lmCardList.map((card, n) => ({ id: cardId(section, n), card, section })));

export const cardAt = (sections: Section[], id: string): LessonCard | undefined =>
  placed(sections).find((one) => one.id === id)?.card;

/** Selects the requested lesson, or else the first card that the service has expanded, or else the very first card. */
export function firstSelection(sections: Section[], lessonId: number): { id: string; currentSectionIndex: number } {
  const cards = placed(sections);
  const expanded = cards.filter(({ card }) => card.isExpand);
  const chosen = cards.findLast(({ card }) => lessonId && Number(card.lessonId) === lessonId) ?? expanded.at(0);
  if (!chosen) return { id: cardId(sections[0], 0), currentSectionIndex: sections[0].index };
  return { id: chosen.id, currentSectionIndex: expanded.at(-1)?.section.index ?? 0 };
}
