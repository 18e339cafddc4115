// The arithmetic of the day strip's arrows.

export interface StripSizes {
  strip: number;
  content: number;
  item: number;
}

const GAP = 6;

/** Where an arrow leads. A step that would leave less than another one goes all the way. */
export function stepFrom(offset: number, direction: -1 | 1, { strip, content, item }: StripSizes): number {
  const [step, end] = [item + GAP, content - strip];
  const target = offset + direction * step;
  if (direction < 0) return target < step ? 0 : target;
  return end - target <= step ? end : target;
}

export const hiddenArrowsAt = (offset: number, { strip, content, item }: StripSizes) => ({
  previous: offset === 0,
  next: offset + strip + item >= content,
});
