// How many pixels the pictures of the levels are moved into view. Levels go from 0 to 100.

/** The distance from the lower edge of the picture's frame. Even the highest level leaves a little room. */
export const speakerBottom = (volume: number): number => Math.min(0, -39 + 0.33 * volume);

/** The distance to the right, in steps of ten. Even the quietest sound is visible. */
export function recorderShift(level: number): number {
  if (level === 0) return 0;
  return level < 5 ? 5 : Math.floor((level * 2.84) / 10) * 10 + 5;
}
