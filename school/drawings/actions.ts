// The icons for the actions of a course.
import { at, box, colours, line, svg } from './shapes';

/** Outlines in a square of 24 by 24. */
const outlines = {
  camera: 'M5 6h9a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2M16 10.5 21 8v8l-5-2.5',
  play: 'M12 3a9 9 0 1 0 0 18 9 9 0 0 0 0-18M10 8.5l5.5 3.5-5.5 3.5z',
  chart: 'M4 4v16h16M9 16v-4M13.5 16V7M18 16v-6',
  talk: 'M6 4h12a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3h-6l-5 4v-4H6a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3M8.5 10.5q3.5 3 7 0',
  bell: 'M4 17h16q-2-2-2-7a6 6 0 0 0-12 0q0 5-2 7M10 20.5h4',
  list: 'M7 3h10a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2M9 8h6M9 12h6M9 16h3',
  folder: 'M5 5h4l2.5 3H19a2 2 0 0 1 2 2v7a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V7a2 2 0 0 1 2-2',
  arrow: 'M12 4v11M7.5 10.5 12 15l4.5-4.5M4 16v2a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-2',
  headset: 'M4 13a8 8 0 0 1 16 0v4q0 4-7 4M4 12v5h3v-5zM20 12v5h-3v-5z',
};

/**
 * The outline is drawn at its own size, so a stroke of 1.6 stays 1.6 units wide.
 */
const plain = (outline: string): string => svg(24, 24, line(outline, colours.ink, 1.6));

/**
 * Scaled by 1.2, the outline's square of 24 becomes 28.8, and (48 - 28.8) / 2 = 9.6 puts it in the
 * middle of the tile. The scale also widens the stroke, from 1.8 to 2.16. The tile comes first
 * because later shapes cover earlier ones.
 */
const onTile = (outline: string, ink: string, fill: string): string =>
  svg(48, 48, box(0, 0, 48, 48, 14, fill) + at(9.6, 9.6, 1.2, line(outline, ink, 1.8)));

/**
 * `device` and `service` share one outline, so a change to the headset shows in both.
 */
export const actions = {
  room: onTile(outlines.camera, colours.green, colours.mint),
  guide: onTile(outlines.play, colours.orange, colours.cream),
  device: onTile(outlines.headset, colours.violet, colours.lilac),
  report: onTile(outlines.chart, colours.blue, colours.sky),
  tutor: plain(outlines.talk),
  account: plain(outlines.bell),
  outline: plain(outlines.list),
  materials: plain(outlines.folder),
  downloads: plain(outlines.arrow),
  service: plain(outlines.headset),
};
