/*
 * Builds the looping pictures for three kinds of praise, and the confetti behind them. Hands and
 * stars are put together once as drawings, and each call turns them into new animation data. All
 * movements make a whole number of rounds per loop, so the last frame leads back into the first;
 * keep that when changing a speed.
 */
import { animation, box, disc, group, line, oval, path, rounded, sway, times } from './draw';
import { colours, faces, festive, heart, rising, sparkles, starling } from './figures';

const { honey, green, mint, rose, skin, white } = colours;
const crease = line('#e8ab7b', 4);

const reel = (op: number) => ({ fr: 20, ip: 0, op, w: 361, h: 281 });

/**
 * The fingers are 28 apart but 32 high, so they overlap by 4 and leave no gap. The creases at y =
 * 6, 34 and 62 run through the middle of these overlaps and have to move with the fingers.
 */
const thumbUp = [
  path('M-48 5C-20 -15 -14 -50 -12 -88C-10 -116 34 -112 32 -70C31 -50 26 -35 22 -22L40 90L-48 84Z', rounded(skin, 8)),
  ...times(4, (n) => box(48 - n * 4, -8 + n * 28, 92 - n * 6, 32, 16, skin)),
  path('M50 6L84 6M48 34L78 34M46 62L70 62', crease),
  box(-72, 44, 50, 112, 14, green),
  disc(-72, 76, 7, white),
];

const pattingHand = [
  box(10, 0, 130, 44, 22, skin),
  oval(18, 20, 56, 26, skin),
  path('M-52 -7L-18 -7M-52 7L-18 7', crease),
  box(82, 0, 36, 60, 12, mint),
];

export const praises = {
  support: () =>
    animation(
      reel(40),
      ...sparkles(135, 15),
      group({ y: 10, size: sway(1.02, 0.06, 0, 2), turn: sway(-4, 8, 0.2, 2) }, ...thumbUp),
    ),
  // The phases 0 and 0.5 let one heart start while the other is halfway up.
  touch: () =>
    animation(
      reel(30),
      ...times(2, (n) => rising(n ? 135 : -135, 50, 90, n / 2, group({ size: 0.18 }, heart(rose)))),
      group({ y: sway(42, 3, 0, 2), size: 0.72, turn: sway(0, 4, 0, 2) }, starling(faces.laughing)),
      group({ x: sway(18, 12, 0, 2), y: sway(-82, 6, 0, 2), turn: sway(-10, 7, 0.5, 2) }, ...pattingHand),
    ),
  love: () =>
    animation(
      reel(24),
      ...times(4, (n) =>
        rising([-150, 145, -120, 115][n], 30 + n * 25, 110, n / 4, group({ size: 0.17 }, heart(n % 2 ? honey : white))),
      ),
      group({ y: 5, size: sway(1.15, 0.07, 0, 2) }, heart(rose), group({ size: 0.9 }, ...faces.laughing)),
    ),
};

/** Coloured paper that falls behind every praise. */
export function confetti(): object {
  const scraps = times(36, (n) => {
    // Even scraps fall twice per loop and odd ones three times. The step of 0.618 scatters the
    // starting heights: 0, 0.618, 0.236, 0.854 and so on.
    const fallen = (time: number): number => (time * (2 + (n % 2)) + n * 0.618) % 1;
    const pose = {
      x: sway(-315 + n * 18, 14, n * 0.3, 5),
      y: (time: number) => -205 + 410 * fallen(time),
      // These are four whole turns one way or three the other, so the angle fits at the end of the
      // loop.
      turn: (time: number) => n * 40 + time * (n % 2 ? 1440 : -1080),
      // A scrap is fully visible except in the first and last sixth of its fall, where it fades
      // and so hides its jump back to the top.
      opacity: (time: number) => Math.min(1, 2 * Math.sin(Math.PI * fallen(time))),
    };
    const colour = festive[n % festive.length];
    return group(pose, n % 3 ? box(0, 0, 22, 9, 3, colour) : disc(0, 0, 6, colour));
  });
  return animation({ fr: 20, ip: 20, op: 140, w: 690, h: 426 }, ...scraps);
}
