// Small pictures for a line of text.
import { area, box, colours, disc, line, svg, words } from './shapes';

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
