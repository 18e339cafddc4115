// What the puzzle's script and its service agree on.

export const PUZZLE_PATH = '/captcha/puzzle';

export const PICTURE = { width: 320, height: 180 };
/** The side of the square around the piece. */
export const PIECE = 56;

export interface Puzzle {
  id: string;
  /** The distance between the picture's top and the piece. */
  top: number;
  picture: string;
  piece: string;
}
