// Chinese brackets are as wide as a character, but half of that is empty. In titles they are drawn narrow.

/** A piece of text, or a bracket that is drawn by its classes. */
export type TitlePart = { text: string; classes?: undefined } | { text?: undefined; classes: string[] };

type Bracket = [glyph: string, pitch: string];

const squareLeft: Bracket = ['square-brackets-left', 'squareLeftPitch'];
const squareRight: Bracket = ['square-brackets-right', 'squareRightPitch'];

const brackets = new Map<string, Bracket>([
  ['【', squareLeft],
  ['&#xe900;', squareLeft],
  ['】', squareRight],
  ['&#xe901;', squareRight],
  ['《', ['book-mark-left', 'bookmarkLeftPitch']],
  ['》', ['book-mark-right', 'bookmarkRightPitch']],
  ['「', ['left-hook-bracket', 'hookLeftPitch']],
  ['」', ['right-hook-bracket', 'hookRightPitch']],
]);

const ANY_BRACKET = new RegExp(`(${[...brackets.keys()].join('|')})`);
const NEEDS_ROOM = /[\u4e00-\u9fa5\d]$/;

export function symbolToUnicode(name: string): TitlePart[] {
  const pieces = name.replaceAll('（', '(').replaceAll('）', ')').split(ANY_BRACKET).filter(Boolean);
  return pieces.map((text, n) => {
    const [glyph, pitch] = brackets.get(text) ?? [];
    if (!pitch) return { text };
    return { classes: [`orvo-sell-fonts_${glyph}`, ...(NEEDS_ROOM.test(pieces[n - 1] ?? '') ? [pitch] : [])] };
  });
}
