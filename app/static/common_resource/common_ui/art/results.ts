// The animations for the result of an answer. For a wrong answer they show a cloud that wonders, and do not scold.
import { animation, around, box, disc, type Drawing, group, line, oval, path, rounded, sway, times } from './draw';
import { colours, faces, heart, rising, sparkles, starling } from './figures';

const { sun, honey, cream, green, sky, ice, rose, lilac, white } = colours;

/**
 * Twelve frames at 20 per second make a loop of 0.6 seconds; `calm` has sixteen and takes 0.8.
 */
const bright = { fr: 20, ip: 12, op: 24, w: 715, h: 715 };
const calm = { fr: 20, ip: 12, op: 28, w: 583, h: 590 };

/**
 * `part` serves as both the scale of the radius and the phase, so the two discs do not swell
 * together. Where they overlap the colour is stronger, which gives a soft edge.
 */
const halo = (radius: number, colour: string): Drawing[] =>
  [1, 0.8].map((part) => group({ opacity: 0.16, size: sway(1, 0.025, part) }, disc(0, 0, radius * part, colour)));

/**
 * `sign` is drawn last, inside the badge's group, so its coordinates count from the centre of the
 * badge.
 */
function cheering(face: Drawing[], colour: string, sign: Drawing): object {
  // Twelve rays stand 30 degrees apart, and the group turns by 30 degrees per loop, so each ray
  // ends where its neighbour began. Another count needs another angle.
  const rays = around(12, () => path('M0 0L-36 -325L36 -325Z', rounded(cream, 16)));
  return animation(
    bright,
    ...halo(310, sun),
    group({ turn: (time) => 30 * time, opacity: 0.2 }, ...rays),
    ...sparkles(305, 30),
    group({ y: sway(14, 12), turn: sway(0, 4, 0.25), size: 1.7 }, starling(face)),
    group({ x: 175, y: 175, size: sway(1, 0.05) }, disc(0, 0, 84, white), disc(0, 0, 72, colour), sign),
  );
}

/**
 * The thoughts stay outside the swaying group: they are placed from the middle of the picture and
 * do not move with the cloud.
 */
function cloud(shade: string, face: Drawing[], ...thoughts: Drawing[]): object {
  const puffs = (colour: string) => [
    box(0, 55, 420, 170, 85, colour),
    disc(-78, -35, 88, colour),
    disc(48, -45, 112, colour),
  ];
  // The same puffs are drawn twice, first in the shade colour and 14 lower, which leaves a darker
  // rim below the cloud.
  const body = [group({ y: 14 }, ...puffs(shade)), ...puffs(ice), group({ y: 28, size: 1.6 }, ...face)];
  return animation(calm, ...halo(275, shade), group({ y: sway(20, 9), turn: sway(0, 2, 0.25) }, ...body), ...thoughts);
}

const questionMark = [path('M-30 -75C-30 -118 34 -118 34 -76C34 -52 2 -54 2 -28', line(sun, 20)), disc(2, 8, 12, sun)];

function rocket(): object {
  // The flame hangs down from its origin, so the pulsing size mainly moves its tip. It comes first
  // in `ship`, and the hull covers its upper end.
  const flame = [path('M-52 0C-70 70 -20 110 0 160C20 110 70 70 52 0Z', honey), oval(0, 35, 54, 110, cream)];
  const ship = [
    group({ y: 140, size: sway(1, 0.12, 0, 3) }, ...flame),
    path('M-80 30L-150 110L-150 175L-60 130L60 130L150 175L150 110L80 30Z', rounded(rose, 22)),
    box(0, 148, 124, 40, 14, sky),
    path('M0 -270C135 -170 135 20 82 140L-82 140C-135 20 -135 -170 0 -270Z', white),
    path('M0 -270C38 -242 65 -207 83 -168C30 -184 -30 -184 -83 -168C-65 -207 -38 -242 0 -270Z', rounded(rose, 6)),
    disc(0, -45, 86, green),
    disc(0, -45, 72, sun),
    group({ y: -48, size: 1.05 }, ...faces.smiling),
  ];
  // The negative height makes the streaks sink from y = -170 to 160. They share the ship's tilted
  // group, so they run along its direction of flight.
  const wind = times(4, (n) => rising([-235, -185, 190, 240][n], -170, -330, n * 0.3, box(0, 0, 10, 80, 5, ice)));
  return animation(
    { fr: 25, ip: 0, op: 25, w: 720, h: 720 },
    ...halo(320, sky),
    ...sparkles(305, 26),
    group({ turn: 28 }, ...wind, group({ y: sway(-15, 12) }, ...ship)),
  );
}

/**
 * The entries are functions, so only the animation that is asked for gets built. A new key becomes
 * part of `ResultLoop` by itself.
 */
export const resultLoops = {
  right: () => cheering(faces.laughing, green, path('M-34 2L-10 27L35 -25', line(white, 19))),
  partake: () => cheering(faces.smiling, rose, group({ size: 0.42, y: 2 }, heart(white))),
  wrong: () => cloud(sky, faces.puzzled, group({ x: 195, y: -120, turn: sway(16, 10) }, ...questionMark)),
  'not-partake': () => {
    const letter = path('M-18 -20L18 -20L-18 20L18 20', line(sun, 11));
    // Each letter starts 42 further right and 20 higher than the one before, a third of a loop
    // apart.
    return cloud(lilac, faces.asleep, ...times(3, (n) => rising(150 + n * 42, -130 - n * 20, 80, n / 3, letter)));
  },
  'not-answer': () => {
    // Each dot lags a fifth of a loop behind its left neighbour, so a wave runs through the three.
    const dots = times(3, (n) => group({ x: 135 + n * 44, y: sway(-185, 10, -n / 5) }, disc(0, 0, 14, sun)));
    return cloud(lilac, faces.puzzled, ...dots);
  },
  'keep-trying': rocket,
};

export type ResultLoop = keyof typeof resultLoops;
