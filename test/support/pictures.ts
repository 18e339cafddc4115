import { PNG } from 'pngjs';
import { expect } from 'vitest';

export type Picture = Pick<PNG, 'width' | 'height' | 'data'>;

export const decode = (png: Buffer): Picture => PNG.sync.read(png);

/** Colour at a point, "#rrggbb". */
export function pixel({ width, height, data }: Picture, x: number, y: number): string {
  if (x < 0 || y < 0 || x >= width || y >= height) {
    throw new Error(`(${x}, ${y}) lies outside of a picture of ${width} x ${height}`);
  }
  const at = (y * width + x) * 4;
  return `#${data.toString('hex', at, at + 3)}`;
}

/** Expects the three parts of a colour in a video, whose encoding changes colours a little. */
export const near = (colour: string): unknown[] =>
  [1, 3, 5].map((at): unknown =>
    expect.toSatisfy((value: number) => Math.abs(value - parseInt(colour.slice(at, at + 2), 16)) <= 10, colour),
  );

/** The share of pixels, from 0 to 1, in which at least one colour differs by more than the tolerance. */
export function difference(a: Picture, b: Picture, tolerance = 8): number {
  if (a.width !== b.width || a.height !== b.height) return 1;
  let differing = 0;
  for (let at = 0; at < a.data.length; at += 4) {
    if ([0, 1, 2].some((colour) => Math.abs(a.data[at + colour] - b.data[at + colour]) > tolerance)) differing++;
  }
  return differing / (a.width * a.height);
}
