// Functions to draw with. They return animation data (Lottie), the format that skins use too.

/** A fixed number, or a function of time: `time` is 0 at the animation's first frame and 1 at its end. */
export type Motion = number | ((time: number) => number);

export interface Reel {
  fr: number;
  ip: number;
  op: number;
  w: number;
  h: number;
}

export type Drawing = (reel: Reel) => object;

/** A colour "#rrggbb" fills the shape. An object draws its outline, and fills it too if it has `fill`. */
export type Paint = string | { line: string; width: number; fill?: string };

export interface Pose {
  x?: Motion;
  y?: Motion;
  /** 1 is the size as drawn. */
  size?: Motion;
  /** Degrees, clockwise. */
  turn?: Motion;
  opacity?: Motion;
}

const fixed = (k: unknown) => ({ a: 0, k });

/** The player draws only whole frames, so each frame gets its own value and nothing is interpolated. */
function track({ ip, op }: Reel, motions: Motion[], factor = 1) {
  const at = (time: number) => motions.map((motion) => factor * (typeof motion === 'number' ? motion : motion(time)));
  if (motions.every((motion) => typeof motion === 'number')) return fixed(motions.length > 1 ? at(0) : at(0)[0]);
  return { a: 1, k: Array.from({ length: op - ip + 1 }, (_, n) => ({ t: ip + n, s: at(n / (op - ip)), h: 1 })) };
}

const transform = (reel: Reel, { x = 0, y = 0, size = 1, turn = 0, opacity = 1 }: Pose) => ({
  a: fixed([0, 0]),
  p: track(reel, [x, y]),
  s: track(reel, [size, size], 100),
  r: track(reel, [turn]),
  o: track(reel, [opacity], 100),
});

/** Later parts are drawn over earlier ones. */
export const group =
  (pose: Pose, ...parts: Drawing[]): Drawing =>
  (reel) => ({ ty: 'gr', it: [...parts.map((part) => part(reel)).reverse(), { ty: 'tr', ...transform(reel, pose) }] });

function painted(outlines: object[], paint: Paint): Drawing {
  const colour = (hex: string) => ({
    c: fixed([...[1, 3, 5].map((at) => parseInt(hex.slice(at, at + 2), 16) / 255), 1]),
    o: fixed(100),
  });
  const fill = typeof paint === 'string' ? paint : paint.fill;
  const styles: object[] = fill ? [{ ty: 'fl', ...colour(fill) }] : [];
  if (typeof paint !== 'string') styles.push({ ty: 'st', ...colour(paint.line), w: fixed(paint.width), lc: 2, lj: 2 });
  return (reel) => ({ ty: 'gr', it: [...outlines, ...styles, { ty: 'tr', ...transform(reel, {}) }] });
}

export const line = (colour: string, width: number): Paint => ({ line: colour, width });

export const rounded = (colour: string, width: number): Paint => ({ line: colour, width, fill: colour });

export const oval = (x: number, y: number, width: number, height: number, paint: Paint): Drawing =>
  painted([{ ty: 'el', p: fixed([x, y]), s: fixed([width, height]) }], paint);

export const disc = (x: number, y: number, radius: number, paint: Paint): Drawing =>
  oval(x, y, 2 * radius, 2 * radius, paint);

/** `x` and `y` are the centre of the box. */
export const box = (x: number, y: number, width: number, height: number, corner: number, paint: Paint): Drawing =>
  painted([{ ty: 'rc', p: fixed([x, y]), s: fixed([width, height]), r: fixed(corner) }], paint);

function outline(text: string): object {
  const [v, i, o]: number[][][] = [[], [], []];
  for (const [, command, numbers] of text.matchAll(/([MLC])([^A-Z]*)/g)) {
    const [a, b, c, d, x, y] = numbers.trim().split(/\s+/).map(Number);
    if (command === 'C') o[o.length - 1] = [a - v.at(-1)![0], b - v.at(-1)![1]];
    v.push(command === 'C' ? [x, y] : [a, b]);
    i.push(command === 'C' ? [c - x, d - y] : [0, 0]);
    o.push([0, 0]);
  }
  return { ty: 'sh', ks: fixed({ v, i, o, c: text.includes('Z') }) };
}

/** `text` is an SVG path with the commands M, L, C and Z. Each command takes only one step. */
export const path = (text: string, paint: Paint): Drawing => painted(text.split(/(?=M)/).map(outline), paint);

export function star(points: number, outer: number, inner: number, paint: Paint): Drawing {
  const corners = Array.from({ length: 2 * points }, (_, n) => {
    const [angle, radius] = [(n * Math.PI) / points, n % 2 ? inner : outer];
    return `${radius * Math.sin(angle)} ${-radius * Math.cos(angle)}`;
  });
  return path(`M${corners.join('L')}Z`, paint);
}

export const times = (count: number, draw: (n: number) => Drawing): Drawing[] =>
  Array.from({ length: count }, (_, n) => draw(n));

/** Draws copies in a circle around the origin, each turned by its angle. */
export const around = (count: number, draw: (n: number) => Drawing): Drawing[] =>
  times(count, (n) => group({ turn: (360 * n) / count }, draw(n)));

/** Swings around a middle value and ends where it began, so that a loop has no jump. */
export const sway =
  (middle: number, reach: number, phase = 0, rounds = 1) =>
  (time: number): number =>
    middle + reach * Math.sin(2 * Math.PI * (rounds * time + phase));

/** Moves smoothly through these values, each at its frame, in an animation with `frames` frames. */
export const keys =
  (frames: number, ...stops: [frame: number, value: number][]) =>
  (time: number): number => {
    const next = stops.findIndex(([frame]) => frame > time * frames);
    // `next` is 0 before the first stop and -1 after the last one, and `at` returns that very stop.
    if (next <= 0) return stops.at(next)![1];
    const [[from, a], [to, b]] = [stops[next - 1], stops[next]];
    return a + ((b - a) * (1 - Math.cos((Math.PI * (time * frames - from)) / (to - from)))) / 2;
  };

/** The origin is the middle of the picture. */
export function animation(reel: Reel, ...parts: Drawing[]): object {
  const shapes = [group({ x: reel.w / 2, y: reel.h / 2 }, ...parts)(reel)];
  const layer = { ty: 4, ind: 1, ip: reel.ip, op: reel.op, st: 0, sr: 1, ks: transform(reel, {}), shapes };
  // The player changes the outlines in place, so an outline that is used twice has to be copied.
  return JSON.parse(JSON.stringify({ v: '5.7.7', ...reel, assets: [], layers: [layer] })) as object;
}
