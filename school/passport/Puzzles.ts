// The puzzle captcha: a picture with a gap, and a ticket for pupils who drag the piece into it.
import { randomBytes, randomInt } from 'node:crypto';
import { PIECE, PICTURE, type Puzzle } from '../pages/captcha/wire';
import { Tickets } from './Tickets';

/** How many pixels the piece may be away from the gap. */
const LEEWAY = 7;

const outline = 'M2 12h13a8 8 0 1 1 12 0h13v13a8 8 0 1 1 0 12v13H2V37a8 8 0 1 0 0-12z';

const tree = (x: number, y: number, colour: string): string =>
  `<path d="M${x} ${y}v34" stroke="#8a5a2b" stroke-width="6"/><circle cx="${x}" cy="${y}" r="19" fill="${colour}"/>
  <g fill="#e8604c"><circle cx="${x - 8}" cy="${y - 3}" r="3"/><circle cx="${x + 7}" cy="${y + 6}" r="3"/></g>`;

const meadow = `<path d="M0 0h320v180H0z" fill="#bfe6f5"/><circle cx="268" cy="38" r="24" fill="#ffca62"/>
  <path d="M40 48a13 13 0 0 1 16-14 18 18 0 0 1 34 2 10 10 0 0 1 8 12zM166 34a10 10 0 0 1 12-10 14 14 0 0 1 27 2 7 7 0 0 1 6 8z" fill="#fff"/>
  <path d="M0 112q70-52 150-8t170-18v94H0z" fill="#9fd0c1"/><path d="M0 146q100-38 190-10t130-8v52H0z" fill="#4db08f"/>
  <path d="M168 98h50v40h-50z" fill="#fff5dd"/><path d="m160 100 33-29 33 29z" fill="#e8604c"/>
  <path d="M186 114h14v24h-14z" fill="#8a5a2b"/>${tree(58, 106, '#17886e')}${tree(126, 100, '#6bbf59')}${tree(266, 108, '#17886e')}`;

function drawing(box: number[], content: string): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${box.join(' ')}">${content}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}

export class Puzzles {
  /** The position of the latest puzzle's gap, for tests, which cannot see the picture. */
  lastGap = 0;
  private readonly gaps = new Tickets<number>();
  private readonly passes = new Tickets<string>();

  pose(): Puzzle {
    const [left, top] = [randomInt(110, PICTURE.width - PIECE - 10), randomInt(55, PICTURE.height - PIECE - 15)];
    const shape = `<path d="${outline}" transform="translate(${left} ${top})"`;
    const edge = 'stroke="#fff" stroke-width="2"';
    const piece = `<clipPath id="c">${shape}/></clipPath><g clip-path="url(#c)">${meadow}</g>${shape} fill="none" ${edge}/>`;
    this.lastGap = left;
    return {
      id: this.gaps.issue(left),
      top,
      picture: drawing([0, 0, PICTURE.width, PICTURE.height], `${meadow}${shape} fill="#16302ab0" ${edge}/>`),
      piece: drawing([left, top, PIECE, PIECE], piece),
    };
  }

  /** Each puzzle has one try. */
  solve(id: string, left: number): { ticket: string; randstr: string } | undefined {
    const gap = this.gaps.take(id);
    if (gap === undefined || !(Math.abs(gap - left) <= LEEWAY)) return undefined;
    const randstr = `@${randomBytes(3).toString('base64')}`;
    return { ticket: this.passes.issue(randstr), randstr };
  }

  redeem(ticket?: string, randstr?: string): boolean {
    return !!randstr && this.passes.take(ticket) === randstr;
  }
}
