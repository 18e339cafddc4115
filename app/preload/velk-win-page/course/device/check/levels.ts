// How far the pictures of the levels, 0 to 100, are moved into sight; in pixels.

/** From the lower edge of their window. Even the loudest leaves a little room. */
export const speakerBottom = (volume: number): number => Math.min(0, -39 + 0.33 * volume);

/** To the right, in steps of ten. The quietest sound is seen as well. */
export function recorderShift(level: number): number {
  if (level === 0) return 0;
  return level < 5 ? 5 : Math.floor((level * 2.84) / 10) * 10 + 5;
}
