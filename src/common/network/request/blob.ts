// @offered: this file.
const isParts = (value: unknown): value is ArrayLike<unknown> =>
  typeof value === 'object' && value !== null && !(value instanceof Date) && !(value instanceof RegExp);

function bytesOf(part: unknown): Buffer {
  if (part instanceof BlobImpl) return part.content;
  // The copy keeps later writes to the ArrayBuffer out of the blob.
  if (part instanceof ArrayBuffer) return Buffer.from(part.slice(0));
  // A view may cover only part of its buffer, hence offset and length. The memory stays shared
  // with it.
  if (ArrayBuffer.isView(part)) return Buffer.from(part.buffer, part.byteOffset, part.byteLength);
  // Anything else becomes UTF-8 text: the number 12 gives the two bytes of "12".
  return Buffer.from(String(part));
}

/** Limits a position to the given size. A negative position counts from the end. */
const clamp = (position: number, size: number): number =>
  position < 0 ? Math.max(size + position, 0) : Math.min(position, size);

export class BlobImpl {
  /** Printable ASCII in lower case, or empty. */
  readonly type: string;
  content: Buffer;
  isClosed = false;

  constructor(parts: ArrayLike<unknown> = [], { type = '' }: { type?: string } = {}) {
    if (!isParts(parts)) throw new TypeError('Blob parts must be objects that are not Dates or RegExps');
    const pieces = Array.from(parts, bytesOf);
    // A single piece is taken over without a copy, which is how `slice` comes to share bytes.
    // Several pieces are copied into a new buffer.
    this.content = pieces.length === 1 ? pieces[0] : Buffer.concat(pieces);
    this.type = /^[ -~]*$/.test(type) ? type.toLowerCase() : '';
  }

  get size(): number {
    return this.content.length;
  }

  /** Shares its bytes with this blob. */
  slice(start = 0, end = this.size, type = this.type): BlobImpl {
    const from = clamp(start, this.size);
    // With a size of 10, slice(-3, -1) covers bytes 7 and 8. An end before the start, as in
    // slice(8, 2), is raised to 8 and gives an empty blob.
    const slice = new BlobImpl([this.content.subarray(from, Math.max(clamp(end, this.size), from))], { type });
    // Copies the state of this moment. Closing one of the two later does not close the other.
    slice.isClosed = this.isClosed;
    return slice;
  }

  close(): void {
    this.isClosed = true;
  }

  toString(): string {
    return '[object Blob]';
  }
}
