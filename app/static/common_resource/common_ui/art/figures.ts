// What several animations have in common: their colours, the star, its faces, the sparkles around it.
import { disc, type Drawing, group, line, oval, path, rounded, star, sway, times } from './draw';

export const colours = {
  sun: '#ffd45c',
  honey: '#ffb33e',
  cream: '#fff3c9',
  brown: '#593929',
  green: '#27b08b',
  mint: '#9fe8d0',
  sky: '#6cc3ff',
  ice: '#dff1ff',
  rose: '#ff7f8e',
  lilac: '#b9a2ff',
  skin: '#ffd9b3',
  white: '#ffffff',
};
const { sun, honey, cream, brown, mint, sky, rose, lilac, white } = colours;

/**
 * `effects.ts` picks from this list with `n % 5`, so a change of its length has to be made there
 * too.
 */
export const festive = [sun, rose, mint, sky, lilac];

const pen = line(brown, 5);
/**
 * A drawing is a function without state, so all the faces can share the same cheeks and eyes.
 */
const cheeks = [-44, 44].map((x) => group({ opacity: 0.6 }, oval(x, 16, 22, 14, rose)));
/**
 * The small white disc sits up and to the right of the pupil's centre in both eyes, as if the
 * light came from one side.
 */
const openEyes = [-27, 27].flatMap((x) => [oval(x, -6, 15, 20, brown), disc(x + 2, -10, 3, white)]);

/** Each face is about 110 wide. */
export const faces = {
  laughing: [
    ...cheeks,
    path('M-38 -2C-34 -17 -20 -17 -16 -2M16 -2C20 -17 34 -17 38 -2', pen),
    path('M-17 13C-17 42 17 42 17 13Z', rounded(brown, 3)),
    oval(0, 29, 17, 10, rose),
  ],
  smiling: [...cheeks, ...openEyes, path('M-13 17C-7 28 7 28 13 17', pen)],
  puzzled: [
    ...cheeks,
    ...openEyes,
    path('M-37 -25L-20 -30M20 -30L37 -25M-12 24C-6 16 -2 20 0 22C2 24 6 28 12 20', pen),
  ],
  asleep: [...cheeks, path('M-38 -6C-34 6 -20 6 -16 -6M16 -6C20 6 34 6 38 -6', pen), oval(0, 24, 12, 14, brown)],
};

/** About 270 wide. */
export const starling = (face: Drawing[]): Drawing =>
  group(
    {},
    group({ y: 9 }, star(5, 120, 70, rounded(honey, 40))),
    star(5, 120, 70, rounded(sun, 40)),
    path('M-24 -74L-8 -102', line(cream, 11)),
    ...face,
  );

export const sparkle = (radius: number, colour: string): Drawing =>
  star(4, radius, radius * 0.34, rounded(colour, radius * 0.2));

/** Sparkles on a ring that twinkle one after the other. */
export const sparkles = (ring: number, radius: number): Drawing[] =>
  times(7, (n) => {
    // Odd sparkles stand at 90 percent of the ring, for example 274.5 instead of 305, so that the
    // circle looks less regular.
    const [angle, far] = [0.5 + (n * 2 * Math.PI) / 7, ring * (n % 2 ? 0.9 : 1)];
    // y grows downwards, hence the minus: angle 0 is at the top. The size swings between 0.4 and
    // 1.1.
    const pose = { x: far * Math.sin(angle), y: -far * Math.cos(angle), size: sway(0.75, 0.35, n * 0.37) };
    return group(pose, sparkle(radius, festive[n % festive.length]));
  });

/** About 200 wide. */
export const heart = (colour: string): Drawing =>
  path('M0 85C-150 -5 -90 -125 0 -52C90 -125 150 -5 0 85Z', rounded(colour, 14));

/** The drawing rises from its place and fades, again and again. */
export function rising(x: number, y: number, height: number, phase: number, drawing: Drawing): Drawing {
  // With phase 0.5 the drawing starts halfway up, and at time 0.7 its age is 0.2. `phase` must not
  // be negative, because `%` would keep the sign. The opacity is 0 at both ends of the age, which
  // hides the jump back to the start. A negative `height` makes the drawing sink instead.
  const age = (time: number): number => (time + phase) % 1;
  return group({ x, y: (time) => y - height * age(time), opacity: (time) => Math.sin(Math.PI * age(time)) }, drawing);
}
