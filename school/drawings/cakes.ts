// Fractions as cakes, each named after its own: "3-4".
import { svg } from './shapes';

function cake(taken: number, parts: number): string {
  const rim = (piece: number): string => {
    // Piece 0 begins at the top, and sine for x with minus cosine for y makes the turn clockwise:
    // of 4 pieces, the second begins at 96 50, at the right.
    const turn = (2 * Math.PI * piece) / parts;
    return `${50 + 46 * Math.sin(turn)} ${50 - 46 * Math.cos(turn)}`;
  };
  const pieces = Array.from(
    { length: parts },
    (_, n) => `<path d="M50 50L${rim(n)}A46 46 0 0 1 ${rim(n + 1)}Z" fill="${n < taken ? '#ffca62' : '#fff7e3'}"/>`,
  );
  return svg(100, 100, `<g stroke="#c98a2b" stroke-width="1.6">${pieces.join('')}</g>`);
}

export const cakes = { '1-3': cake(1, 3), '3-4': cake(3, 4), '3-8': cake(3, 8), '5-8': cake(5, 8) };
