/** The longest text that is kept whole, in letters. Reading a longer body would hold up all pages. */
const MOST_LETTERS = 2 ** 20;
/** How much is kept of the end of a longer text. Everything that follows the body of a request fits in. */
const END_LETTERS = 2 ** 16;

const REQUEST = '{"method":"Fetch.requestPaused"';
// Quotes inside a value are escaped, so these can only be names of members.
const [BODY, AFTER_BODY] = [',"postData":"', ',"initialPriority":"'];

/**
 * Puts a text together that the browser sends in pieces. The browser sends the whole body of a page's request, even
 * twice, and for a large upload that is more than a string can hold. Nobody here reads bodies, so long ones are left
 * out.
 */
export class Gathering {
  private pieces: string[] = [];
  private length = 0;
  /** The text before a body that is left out; null for a text that stays whole. */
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

  /** Returns the whole text. The next piece begins another one. */
  take(): string {
    const { pieces, head } = this;
    const text = pieces.length === 1 ? pieces[0] : pieces.join('');
    this.pieces = [];
    this.length = 0;
    this.head = undefined;
    return typeof head === 'string' ? head + text.slice(text.lastIndexOf(AFTER_BODY)) : text;
  }
}
