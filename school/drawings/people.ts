// Portraits, which are drawn from a table of looks.
import { area, box, colours, disc, ground, line, svg } from './shapes';

/**
 * Both front shapes reach from x 27 to x 69 at the temples, one unit beyond the face on either
 * side, so that no skin shows beside them.
 */
const parted = 'M27 44C22 10 74 10 69 44 64 38 58 34 55 28 48 36 36 36 27 44';
const fringe = 'M27 45C21 9 75 9 69 45 67 40 66 37 64 34Q48 38 32 34C30 37 29 40 27 45';

/** The hair behind the head, and the hair in front of it. */
const hairs = {
  short: ['', parted],
  bob: ['M22 62C14 2 82 2 74 62Q48 72 22 62', fringe],
  long: ['M18 80C14-4 82-4 78 80z', parted],
  bun: ['M48 5a10 10 0 1 0 .1 0', parted],
  bunches: ['M21 22a10 11 0 1 0 .1 0M75 22a10 11 0 1 0 .1 0', fringe],
};

interface Look {
  hair: keyof typeof hairs;
  behind: string;
  shirt: string;
  dye?: string;
  glasses?: boolean;
}

function portrait({ hair, behind, shirt, dye = '#3b2f2f', glasses }: Look): string {
  const [back, front] = hairs[hair];
  // Later parts cover earlier ones. The neck lies on the shirt, the face hides the inner halves of
  // the ears and the top of the neck, and the front hair must follow the face to be seen. The
  // glasses are one line: two circles round the eyes at x 40 and 56, joined by a bridge of 4. Each
  // arc ends 0.1 from its start, because SVG draws nothing for an arc that ends where it starts.
  const parts = [
    ground(behind),
    area(back, dye),
    area('M16 96C16 64 80 64 80 96z', shirt),
    box(42, 58, 12, 19, 6, '#f3c3a0'),
    disc(28, 47, 4, '#f3c3a0') + disc(68, 47, 4, '#f3c3a0'),
    box(28, 22, 40, 45, 20, '#ffdcbf'),
    area(front, dye),
    disc(35, 54, 3.6, '#ffbfae') + disc(61, 54, 3.6, '#ffbfae'),
    disc(40, 47, 2.1, colours.ink) + disc(56, 47, 2.1, colours.ink),
    line('M43 56q5 5 10 0', '#c4574b', 2),
    glasses ? line('M46 47a6 6 0 1 0 0 .1h4a6 6 0 1 0 0-.1', colours.ink, 1.4) : '',
  ];
  return svg(96, 96, parts.join(''));
}

export const portraits = {
  lin: portrait({ hair: 'bob', behind: colours.mint, shirt: colours.green, glasses: true }),
  su: portrait({ hair: 'long', behind: colours.rose, shirt: colours.coral }),
  amy: portrait({ hair: 'bun', behind: colours.lilac, shirt: colours.violet, dye: '#b9742f' }),
  he: portrait({ hair: 'short', behind: colours.sky, shirt: colours.blue, glasses: true }),
  tang: portrait({ hair: 'bun', behind: colours.cream, shirt: colours.orange }),
  pupil: portrait({ hair: 'bunches', behind: colours.cream, shirt: colours.leaf }),
  boy: portrait({ hair: 'short', behind: colours.mint, shirt: colours.sun }),
  girl: portrait({ hair: 'bob', behind: colours.sky, shirt: colours.coral, dye: '#5a3d2b' }),
};
