// Small pictures for a line of text.
import { area, box, colours, disc, line, svg, words } from './shapes';

/**
 * The group's opacity pales only the box, so the text keeps its full ink on a light ground of the
 * same colour.
 */
export const tag = (text: string, ink: string): string =>
  svg(
    36,
    18,
    `<g opacity=".14">${box(0, 0, 36, 18, 5, ink)}</g>${words(18, 13.5, 12, ink, text, 'text-anchor="middle"')}`,
  );

export const icons = {
  blocks: svg(
    24,
    24,
    area('M3 4h4l2 2h3l2-2h7v7h-7l-2 2H9l-2-2H3z', colours.orange) +
      area('M3 13h3.5l2 2h4l2-2H18v7h-4l-2 2H9l-2-2H3z', colours.sun),
  ),
  code: svg(24, 24, disc(12, 12, 11, colours.blue) + line('M9.5 8.5 6 12l3.5 3.5M14.5 8.5 18 12l-3.5 3.5', '#fff', 2)),
};

function cake(taken: number, parts: number): string {
  const rim = (piece: number): string => {
    const turn = (2 * Math.PI * piece) / parts;
    return `${50 + 46 * Math.sin(turn)} ${50 - 46 * Math.cos(turn)}`;
  };
  // The arc flag 0 picks the shorter way round the rim, which suits pieces of up to half a cake,
  // so `parts` has to be 2 or more. For 5-8, pieces 0 to 4 get the strong colour and 5 to 7 the
  // pale one.
  const pieces = Array.from(
    { length: parts },
    (_, n) => `<path d="M50 50L${rim(n)}A46 46 0 0 1 ${rim(n + 1)}Z" fill="${n < taken ? '#ffca62' : '#fff7e3'}"/>`,
  );
  return svg(100, 100, `<g stroke="#c98a2b" stroke-width="1.6">${pieces.join('')}</g>`);
}

/** Fractions as cakes. Each is named after its fraction: "3-4". */
export const cakes = { '1-3': cake(1, 3), '3-4': cake(3, 4), '3-8': cake(3, 8), '5-8': cake(5, 8) };
