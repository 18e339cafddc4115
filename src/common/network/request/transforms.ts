// Streams through which a body passes on its way into a file. @offered: this file.
import { createHash, type BinaryToTextEncoding, type Hash } from 'node:crypto';
import { Transform, type TransformCallback } from 'node:stream';

export interface DigestOptions {
  expected: string;
  algorithm?: string;
  encoding?: BinaryToTextEncoding;
}

type ErrorCode = 'ERR_NOT_FINISHED' | 'ERR_CHECKSUM_MISMATCH';

const newError = (message: string, code: ErrorCode): Error & { code: ErrorCode } =>
  Object.assign(new Error(message), { code });

/** Passes everything on, and fails at the end unless the bytes have the expected digest. */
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
    this.actual = this.hash.digest(this.encoding);
    try {
      this.validate();
      done();
    } catch (error) {
      done(error as Error);
    }
  }

  validate(): void {
    if (this.actual === null) throw newError('Not finished yet', 'ERR_NOT_FINISHED');
    if (this.actual === this.expected) return;
    const message = `${this.algorithm} checksum mismatch, expected ${this.expected}, got ${this.actual}`;
    throw newError(message, 'ERR_CHECKSUM_MISMATCH');
  }
}

const INTERVAL = 1000;

export interface Progress {
  /** How many bytes are expected. */
  total: number;
  /** How many bytes have come since the last report. */
  delta: number;
  transferred: number;
  percent: number;
  bytesPerSecond: number;
}

/** Passes everything on, and reports how far it is: at most once a second, and at the end. */
export class ProgressCallbackTransform extends Transform {
  private readonly start = performance.now();
  private nextReport = this.start + INTERVAL;
  private transferred = 0;
  private delta = 0;

  constructor(
    private readonly total: number,
    private readonly onProgress: (progress: Progress) => void,
  ) {
    super();
  }

  override _transform(chunk: Buffer, _encoding: BufferEncoding, done: TransformCallback): void {
    this.transferred += chunk.length;
    this.delta += chunk.length;
    const now = performance.now();
    const isDue = this.total >= this.transferred && now >= this.nextReport;
    if (isDue) this.nextReport = now + INTERVAL;
    done(isDue ? this.report(this.total, this.transferred) : null, chunk);
  }

  override _flush(done: TransformCallback): void {
    const bytes = Math.max(this.total, this.transferred);
    done(this.report(bytes, bytes));
  }

  /** Returns the callback's error, if there is one. It ends the stream. */
  private report(total: number, transferred: number): Error | null {
    const seconds = (performance.now() - this.start) / 1000;
    const percent = total > 0 ? (transferred / total) * 100 : 100;
    const bytesPerSecond = Math.round(transferred / seconds);
    try {
      this.onProgress({ total, delta: this.delta, transferred, percent, bytesPerSecond });
    } catch (error) {
      return error as Error;
    }
    this.delta = 0;
    return null;
  }
}
