import { Transform, type TransformCallback } from 'node:stream';

const INTERVAL = 1000;

export interface Progress {
  /** Bytes that are expected. */
  total: number;
  /** Bytes since the last report. */
  delta: number;
  transferred: number;
  percent: number;
  bytesPerSecond: number;
}

/** Passes everything on and reports how far it is: once a second at most, and at the end. */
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

  /** Answers the error of a callback that fails: it ends the stream. */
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
