/*
 * Builds the data of three animations from the shapes in `draw.ts` and the star in `figures.ts`: a
 * firework burst, a knock on a blackboard and a ring of loading dots. Each function returns a new
 * object, ready for the player. The first two bind `keys` to their own length, so their stops are
 * written as frame numbers; that length must stay equal to `op` in the same function, or all the
 * timing shifts.
 */
import { animation, around, box, disc, group, keys, line, oval, path, star, sway } from './draw';
import { colours, faces, festive, sparkle, starling } from './figures';

const { sun, honey, cream, green, mint, rose, white } = colours;

/** A star rides up a column of light (frames 3 to 9) and bursts into fireworks (9 to 19). */
export function bigSkill(): object {
  const go = keys.bind(null, 21);
  // Each box reaches from y = -580 to 0, so scaling makes the beam grow upwards from its foot. The
  // widths are 170, 115 and 60, and the narrowest is the most opaque, which makes the middle
  // brightest.
  const beams = [honey, sun, cream].map((colour, n) =>
    group({ opacity: 0.45 + n * 0.22 }, box(0, -290, 170 - n * 55, 580, 85, colour)),
  );
  // `around` has already turned each spark, so moving along -y means flying outwards. `delay` may
  // be 4 at most, because the stop at 11 + delay must not come after the one at 15.
  const sparks = (count: number, far: number, delay: number) =>
    around(count, (n) =>
      group(
        { y: go([8 + delay, 0], [13 + delay, -far]), size: go([8, 0], [11 + delay, 1], [15, 1], [19, 0]) },
        n % 2 ? box(0, 0, 13, 46, 7, festive[n % 5]) : sparkle(24, festive[n % 5]),
      ),
    );
  // The star arrives at y = -70 in frame 9, which is the centre of the burst, so both numbers must
  // change together. The second ring is turned by 9 degrees, half the 18 between the 20 sparks of
  // the first, and so its sparks fall into the gaps.
  return animation(
    { fr: 7, ip: 0, op: 21, w: 550, h: 720 },
    group({ y: 290, size: go([0, 0.3], [3, 1]), opacity: go([8, 0.8], [11, 0]) }, oval(0, 0, 320, 70, line(sun, 12))),
    group({ y: 305, size: go([2, 0], [6, 1.1]), opacity: go([8, 1], [10, 0]) }, ...beams),
    group(
      { y: -70 },
      group({ size: go([8, 0], [13, 1]), opacity: go([11, 1], [15, 0]) }, disc(0, 0, 255, line(sun, 14))),
      group(
        { size: go([8, 0], [10, 1]), turn: go([8, 0], [19, 45]), opacity: go([13, 0.9], [18, 0]) },
        star(12, 205, 125, honey),
        star(12, 165, 110, cream),
      ),
      ...sparks(20, 245, 0),
      group({ turn: 9 }, ...sparks(10, 180, 2)),
    ),
    group(
      { y: go([3, 235], [9, -70]), size: go([0, 0.15], [2, 0.45], [8, 0.5], [10, 0.9], [17, 0.8], [20, 0]) },
      starling(faces.laughing),
    ),
  );
}

/** The knocks come at the frames 30, 38 and 46, at the same time as in the sound. */
export function knockBlackboard(): object {
  const go = keys.bind(null, 88);
  const knocks = [30, 38, 46];
  // Every knock adds three stops. They stay in order only while `before` is at most 4: the knocks
  // are 8 frames apart, and the rest after a knock already takes 4 of them.
  const atKnocks = (rest: number, hit: number, before: number) =>
    go(
      ...knocks.flatMap((frame): [number, number][] => [
        [frame - before, rest],
        [frame, hit],
        [frame + 4, rest],
      ]),
    );
  const board = [
    box(0, 12, 800, 500, 36, '#a8703c'),
    box(0, 0, 800, 500, 36, '#d99f5f'),
    box(0, 0, 744, 444, 18, '#1d5c4b'),
    path('M-310 -150L-130 -150M-310 -95L-180 -95M-310 -40L-150 -40', line('#6fa896', 12)),
    group({ x: -235, y: 100, turn: -10 }, star(5, 66, 32, line(mint, 9))),
    box(-200, 214, 70, 16, 8, white),
    box(-110, 214, 46, 16, 8, rose),
    group({ x: 20, size: atKnocks(1, 1.14, 1) }, path('M0 -135L0 40', line(sun, 50)), disc(0, 125, 30, sun)),
  ];
  // At turn 0 the tip lies at 350 - 215 = 135 and 220 - 270 = -50, exactly where the flash lines
  // are centred.
  const pointer = [path('M0 0L-215 -270', line(cream, 15)), disc(-215, -270, 18, rose), disc(0, 0, 30, honey)];
  return animation(
    { fr: 25, ip: 0, op: 88, w: 1280, h: 720 },
    group(
      { y: go([0, 640], [12, -25], [17, 0], [76, 0], [87, 660]), opacity: go([0, 0], [5, 1], [80, 1], [87, 0]) },
      group({ x: -60, turn: atKnocks(0, -1, 1) }, ...board),
      group(
        { x: 135, y: -50, size: atKnocks(0.6, 1, 1), opacity: atKnocks(0, 1, 1) },
        ...around(8, () => path('M0 -48L0 -88', line(white, 10))),
      ),
      group({ x: 455, y: sway(195, 6, 0, 4), size: 1.05 }, starling(faces.smiling)),
      group({ x: 350, y: 220, turn: atKnocks(24, 0, 4) }, ...pointer),
    ),
  );
}

/** Shows until the camera's picture appears. */
export function cameraLoading(): object {
  // Dot n is brightest at time n / 8 and then fades. Adding 1 keeps the remainder from going
  // negative: dot 3 at time 0 gives 0.625, so its opacity is 0.375.
  const dots = around(8, (n) => group({ opacity: (time) => 1 - ((time - n / 8 + 1) % 1) }, disc(0, -126, 15, sun)));
  return animation(
    { fr: 20, ip: 0, op: 8, w: 344, h: 300 },
    ...dots,
    box(0, -40, 54, 30, 10, white),
    box(0, 6, 132, 92, 20, white),
    disc(0, 6, 31, green),
    disc(0, 6, 15, mint),
  );
}
