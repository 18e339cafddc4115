/** Letters up to which a text is kept whole. Reading a longer body would hold all pages up. */
const MOST_LETTERS = 2 ** 20;
/** Enough for all that the browser says behind the body of a request. */
const END_LETTERS = 2 ** 16;

const REQUEST = '{"method":"Fetch.requestPaused"';
// Quotes inside of a value are escaped: these are the names of members wherever they occur.
const [BODY, AFTER_BODY] = [',"postData":"', ',"initialPriority":"'];

/**
 * Puts a text of the browser together. It tells a page's request with the whole body, twice over, and for a large upload
 * that is more than a text can hold. Nobody here reads bodies, so a long one is left out.
 */
export class Gathering {
  private pieces: string[] = [];
  private length = 0;
  /** What stands before a body that is left out; null for a text that stays whole. */
  private head: string | null | undefined;

  constructor(private readonly mostLetters = MOST_LETTERS) {}

  add(piece: string): void {
    this.pieces.push(piece);
    this.length += piece.length;
    if (this.length <= this.mostLetters || this.head === null) return;
    if (this.head === undefined) {
      const text = this.pieces.join('');
      const body = text.startsWith(REQUEST) ? text.indexOf(BODY) : -1;
      this.head = body < 0 ? null : text.slice(0, body);
      this.pieces = [text];
    }
    if (this.head !== null) this.keepEnd();
  }

  private keepEnd(): void {
    const { pieces } = this;
    let letters = 0;
    let first = pieces.length;
    while (first > 0 && letters < END_LETTERS) letters += pieces[--first].length;
    pieces.splice(0, first);
  }

  /** The whole text; the next one begins. */
  take(): string {
    const { pieces, head } = this;
    const text = pieces.length === 1 ? pieces[0] : pieces.join('');
    this.pieces = [];
    this.length = 0;
    this.head = undefined;
    return typeof head === 'string' ? head + text.slice(text.lastIndexOf(AFTER_BODY)) : text;
  }
}
