// What the puzzle's script and its service agree on.

export const PUZZLE_PATH = '/captcha/puzzle';

export const PICTURE = { width: 320, height: 180 };
/** The side of the square around the piece. */
export const PIECE = 56;

export interface Puzzle {
  id: string;
  /** The piece moves along this height. */
  top: number;
  picture: string;
  piece: string;
}
