// Calculations for the arrows of the day strip.

export interface StripSizes {
  strip: number;
  content: number;
  item: number;
}

const GAP = 6;

/** Returns the position after one step. If less than another step would be left, it goes all the way. */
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
