/*
 * Hashes a stream while its chunks pass through unchanged, and compares the digest when the input
 * ends. A mismatch therefore shows only after the data has gone on, so a reader must not rely on
 * it before the stream ends without an error.
 */
import { createHash, type BinaryToTextEncoding, type Hash } from 'node:crypto';
import { Transform, type TransformCallback } from 'node:stream';
import { newError } from './errors';

export interface DigestOptions {
  expected: string;
  algorithm?: string;
  encoding?: BinaryToTextEncoding;
}

/** Passes everything on and fails at the end unless the bytes have the expected digest. */
export class DigestTransform extends Transform {
  /** The digest, once the stream has ended. */
  actual: string | null = null;
  private readonly expected: string;
  private readonly algorithm: string;
  private readonly encoding: BinaryToTextEncoding;
  private readonly hash: Hash;

  constructor({ expected, algorithm = 'md5', encoding = 'base64' }: DigestOptions) {
    super();
    this.expected = expected;
    this.algorithm = algorithm;
    this.encoding = encoding;
    this.hash = createHash(algorithm);
  }

  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    this.hash.update(chunk);
    done(null, chunk);
  }

  override _flush(done: TransformCallback): void {
    // A Hash gives its digest only once, so the result is kept for `validate` to use again.
    this.actual = this.hash.digest(this.encoding);
    try {
      this.validate();
      done();
    } catch (error) {
      // Handing the error to the callback makes the stream fail instead of ending normally.
      done(error as Error);
    }
  }

  validate(): void {
    if (this.actual === null) throw newError('Not finished yet', 'ERR_NOT_FINISHED');
    // The text must match exactly: a hex digest in capitals fails, as does one in another
    // encoding.
    if (this.actual === this.expected) return;
    const message = `${this.algorithm} checksum mismatch, expected ${this.expected}, got ${this.actual}`;
    throw newError(message, 'ERR_CHECKSUM_MISMATCH');
  }
}
