// The colours and shapes of the school's drawings.
export const colours = {
  green: '#17886e',
  leaf: '#5cb88f',
  mint: '#d9f0e6',
  sun: '#ffca62',
  cream: '#fff3d9',
  orange: '#fe861e',
  coral: '#f4796b',
  rose: '#ffe3de',
  blue: '#4f9fe0',
  sky: '#d8edfb',
  violet: '#8272d9',
  lilac: '#e8e3fb',
  night: '#26335f',
  ink: '#22303c',
};

/**
 * The round caps and joins set here are inherited by the shapes inside, so `line` need not name
 * them.
 */
export const svg = (width: number, height: number, content: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"
    font-family="'Noto Sans CJK SC','Microsoft YaHei','PingFang SC',sans-serif"
    stroke-linecap="round" stroke-linejoin="round">${content}</svg>`;

/**
 * The percentages follow the size of the whole picture, so one call fits every size. Inside `at`
 * it would be moved and scaled too.
 */
export const ground = (fill: string): string => `<rect width="100%" height="100%" fill="${fill}"/>`;

/**
 * SVG applies the last transform first: the content is turned about its own 0, 0, then scaled,
 * then moved. So the scale does not shift the place, but it does change stroke widths: 2 becomes 3
 * at scale 1.5.
 */
export const at = (x: number, y: number, scale: number, content: string, turn = 0): string =>
  `<g transform="translate(${x} ${y}) scale(${scale}) rotate(${turn})">${content}</g>`;

export const disc = (x: number, y: number, radius: number, fill: string): string =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`;

export const box = (x: number, y: number, width: number, height: number, round: number, fill: string): string =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${round}" fill="${fill}"/>`;

export const area = (path: string, fill: string): string => `<path d="${path}" fill="${fill}"/>`;

/**
 * Without the fill of none, SVG would fill even an open path with black.
 */
export const line = (path: string, stroke: string, width: number): string =>
  `<path d="${path}" fill="none" stroke="${stroke}" stroke-width="${width}"/>`;

/**
 * `y` is the baseline. The text goes in as markup, so an ampersand or a less-than sign in it has
 * to be written as an entity.
 */
export const words = (x: number, y: number, size: number, fill: string, text: string, more = ''): string =>
  `<text x="${x}" y="${y}" font-size="${size}" fill="${fill}" ${more}>${text}</text>`;

// The centre of each figure below is at 0, 0.

export const cloud = area('M-30 12a12 12 0 0 1 2-24 19 19 0 0 1 36-4 14 14 0 1 1 14 28z', '#fff');

export const sparkle = (fill: string): string => area('M0-10Q2-2 10 0 2 2 0 10-2 2-10 0-2-2 0-10', fill);

export const smile =
  disc(-9, -3, 2.6, colours.ink) + disc(9, -3, 2.6, colours.ink) + line('M-5 5q5 5 10 0', colours.ink, 2);

export const tree = box(-3, 0, 6, 30, 3, '#a9764b') + disc(0, -10, 20, colours.green) + disc(-7, -16, 6, colours.leaf);

export const rocket = [
  area('M-9 28 0 56 9 28z', colours.sun),
  area('M-14 6-30 36-10 28H10L30 36 14 6z', colours.coral),
  area('M0-50Q28-20 14 30H-14Q-28-20 0-50', '#fff'),
  area('M0-50Q11-38 15-26H-15Q-11-38 0-50', colours.coral),
  disc(0, -6, 10, colours.sky) + disc(0, -6, 7, colours.blue),
].join('');

/**
 * The ring is one open line that starts and ends at the rim of the disc, so the stretch behind the
 * planet is left out.
 */
export const planet = (fill: string): string =>
  disc(0, 0, 22, fill) + line('M-22 1C-58 24 20 20 36-8 38-14 28-14 20-11', colours.cream, 3);

export const fish = (fill: string): string =>
  area('M-28 0Q-4-28 24-3L40-15V15L24 3Q-4 28-28 0', fill) +
  line('M-2-11q6 11 0 22M10-8q4 8 0 16', '#fff', 3) +
  disc(-16, -2, 2.6, colours.ink);

/**
 * The stem comes first, so that the petals cover its top. The point 0, 0 is the middle of the
 * blossom, and the stem ends 50 below it.
 */
export const flower = (fill: string): string =>
  line('M0 0V50M0 36q12-2 15-13', colours.green, 3) +
  [0, 72, 144, 216, 288].map((turn) => at(0, 0, 1, disc(0, -11, 8, fill), turn)).join('') +
  disc(0, 0, 6, colours.sun);
