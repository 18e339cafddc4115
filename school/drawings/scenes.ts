// The banners of the first page, and the covers of the pupils' works.
import * as draw from './shapes';

const { area, at, box, cloud, colours, disc, fish, flower, ground, line, planet, rocket, smile, sparkle, tree, words } =
  draw;

const stars = (fill: string, ...places: [x: number, y: number, scale: number][]): string =>
  places.map(([x, y, scale]) => at(x, y, scale, sparkle(fill))).join('');

function banner(scene: string[], ink: string, title: string, subtitle: string, call: string): string {
  // The button runs from x 56 to 168, so its label is centred on 112. A title of 9 characters at
  // size 31 ends near 56 + 279 = 335, just before the disc behind the mooncake, which begins at
  // 456 - 96 = 360. A longer title would run into the scene.
  const text = [
    words(56, 92, 31, ink, title, 'font-weight="700"'),
    words(57, 124, 16, ink, subtitle, 'opacity=".85"'),
    box(56, 146, 112, 34, 17, colours.sun),
    words(112, 168, 15, '#4a3505', call, 'text-anchor="middle" font-weight="700"'),
  ];
  return draw.svg(600, 240, [...scene, ...text].join(''));
}

const quarter = area('M0 0V-62A62 62 0 0 1 62 0z', '#eda24a') + line('M9-48A49 49 0 0 1 48-9', colours.cream, 4);
/**
 * Three turned copies leave the upper right corner open. The fourth, unturned, belongs there but
 * is moved out by 12 each way, like a piece pulled from the cake. The turns fit together because
 * the tip of `quarter` is at 0, 0.
 */
const mooncake = [90, 180, 270].map((turn) => at(0, 0, 1, quarter, turn)).join('') + at(12, -12, 1, quarter);

/**
 * The lines of text are on the left page only, as the tree takes the right one. The fold is at x
 * 0, so a banner can tilt the book about its middle.
 */
const book = [
  area('M-92-34H92V52H12Q0 60-12 52H-92z', colours.coral),
  area('M0-36Q-40-56-84-44V44Q-40 32 0 50 40 32 84 44V-44Q40-56 0-36', '#fff'),
  line('M0-34V48M-68-20q26-6 52 4M-68 0q26-6 52 4M-68 20q16-4 32-1', '#f3d9c4', 4),
  at(42, -6, 0.85, tree),
].join('');

export const banners = {
  fractions: banner(
    [
      ground(colours.green),
      area('M0 240V214Q150 180 320 214T600 190V240z', '#12715b'),
      disc(456, 122, 96, '#2f9a80') + disc(456, 122, 78, colours.cream),
      at(454, 124, 1, mooncake + at(0, 22, 1.5, smile)),
      words(548, 62, 34, colours.sun, '¼', 'font-weight="700"'),
      stars(colours.sun, [352, 36, 1], [560, 190, 0.8], [318, 176, 0.6]),
    ],
    '#fff',
    '分数，原来这么好玩',
    '跟林老师一起，从分月饼开始',
    '去看看',
  ),
  space: banner(
    [
      ground(colours.night),
      disc(480, 330, 170, '#34447c'),
      at(450, 116, 1.55, rocket, 32),
      at(548, 178, 1, planet(colours.violet)) + at(352, 190, 0.6, planet(colours.orange)),
      stars('#fff', [360, 44, 0.8], [560, 48, 1], [250, 200, 0.5], [30, 34, 0.5], [210, 28, 0.4]),
    ],
    '#fff',
    '小小创作家招募中',
    '把你的奇思妙想，送上太空',
    '我要参加',
  ),
  reading: banner(
    [
      ground(colours.cream),
      disc(530, 54, 30, colours.sun) + at(530, 54, 1, smile),
      at(370, 52, 1, cloud),
      area('M0 240V220Q200 196 340 200T600 170V240z', '#bfe3c9'),
      at(440, 152, 1, book, -5),
      at(566, 178, 0.8, flower(colours.coral)) + at(310, 196, 0.6, flower(colours.violet)),
    ],
    '#6b4312',
    '每天读一个童话',
    '二十一天，养成阅读好习惯',
    '开始阅读',
  ),
};

const cover = (...parts: string[]): string => draw.svg(240, 150, parts.join(''));
/**
 * It must be drawn before the figures that stand on it, or it would hide their feet.
 */
const meadow = area('M0 150V118Q70 96 140 116T240 108V150z', colours.leaf);

const cat = [
  area('M-30-8-28-42-6-26H6L28-42 30-8z', colours.orange),
  box(-33, -28, 66, 54, 27, colours.orange),
  at(0, 0, 1.3, smile),
  line('M-24 4h-18M-24 11l-16 5M24 4h18M24 11l16 5', '#fff', 2),
].join('');

/**
 * The cover puts the robot at y 80, and its body reaches 78 below that, to 158, so the picture's
 * edge at 150 cuts it off.
 */
const robot = [
  line('M0-30v-14M-28 44l-18-14M28 44l18-14', colours.night, 4) + disc(0, -46, 6, colours.coral),
  box(-26, 28, 52, 50, 10, colours.blue) + disc(0, 46, 7, colours.sun),
  box(-36, -30, 72, 54, 16, colours.violet) + box(-27, -21, 54, 36, 11, '#fff'),
  at(0, -3, 1.2, smile),
].join('');

/**
 * Start and radius change together, so that all arcs share the centre x 120: the outer one starts
 * at 44 with radius 76, the inner one at 80 with radius 40. The radii shrink by 12, the width of a
 * stroke, so the bands touch without gaps.
 */
const rainbow = [colours.coral, colours.sun, colours.leaf, colours.blue]
  .map((fill, n) => line(`M${44 + n * 12} 116a${76 - n * 12} ${76 - n * 12} 0 0 1 ${152 - n * 24} 0`, fill, 12))
  .join('');

/**
 * Twelve steps of 30 degrees fill the circle. As 12 is a multiple of the three colours, the last
 * petal also differs from the first, and no two neighbours are alike.
 */
const petals = Array.from({ length: 12 }, (_, n) =>
  at(120, 75, 1, line('M0 0Q30-30 0-60-30-30 0 0', [colours.sun, colours.coral, colours.leaf][n % 3], 2), n * 30),
).join('');

/**
 * `ground` fills the whole picture, so it has to come first. A trunk ends at y + 30 * scale, which
 * puts the three trees of the forest on nearly one level: 122, 125 and 125.
 */
export const covers = {
  voyage: cover(
    ground(colours.night),
    at(116, 76, 0.95, rocket, 40) + at(182, 114, 0.75, planet(colours.orange)),
    stars('#fff', [40, 110, 0.6], [200, 30, 0.8], [70, 48, 0.4]),
  ),
  sea: cover(
    ground('#8fd3f0'),
    area('M0 150V134Q80 118 150 134T240 128V150z', colours.cream),
    line('M30 140q-12-18 0-34t0-30M212 138q12-14 0-28t0-20', colours.green, 6),
    at(112, 68, 1.2, fish(colours.orange)) + at(170, 108, 0.55, fish(colours.violet)),
    disc(66, 50, 5, '#fff') + disc(74, 34, 3, '#fff'),
  ),
  cat: cover(ground(colours.cream), meadow, at(112, 92, 1, cat), at(190, 60, 0.55, fish(colours.blue), -25)),
  pattern: cover(ground('#16302a'), petals),
  garden: cover(
    ground(colours.sky),
    disc(204, 34, 18, colours.sun) + meadow,
    at(64, 82, 1, flower(colours.coral)) + at(120, 66, 1.25, flower('#fff')) + at(174, 86, 0.9, flower(colours.violet)),
  ),
  robot: cover(ground(colours.lilac), at(120, 80, 1, robot), stars('#fff', [46, 96, 1.2], [196, 44, 1.4])),
  rainbow: cover(ground(colours.rose), rainbow, at(62, 116, 1.2, cloud), at(184, 116, 1.2, cloud)),
  forest: cover(
    ground(colours.mint),
    at(190, 36, 0.8, cloud) + meadow,
    at(54, 92, 1, tree) + at(120, 80, 1.5, tree) + at(188, 98, 0.9, tree),
  ),
};
