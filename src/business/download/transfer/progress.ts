export interface TransferProgress {
  /** In percent; 0 while the size is unknown. */
  progress: number;
  /** In bytes per second. */
  speed: number;
  downloaded: number;
  /** 0 if the server names no size. */
  total: number;
}

const SPEED_PERIOD_MS = 1000;

/** Counts the bytes of one body. */
export class Meter {
  private speed: number | undefined;
  private period;
  private toldAt = -Infinity;

  constructor(
    private readonly total: number,
    private readonly everyMs: number,
    /** Begins with the number of bytes that an earlier response has brought. */
    public downloaded: number,
  ) {
    this.period = { since: performance.now(), downloaded };
  }

  /** Returns the progress if a new report is due, and always after the last byte. */
  add(bytes: number): TransferProgress | undefined {
    const now = performance.now();
    const downloaded = (this.downloaded += bytes);
    const { total, period } = this;
    const speedSoFar = Math.round(((downloaded - period.downloaded) * 1000) / Math.max(now - period.since, 1));
    if (now - period.since >= SPEED_PERIOD_MS) {
      this.speed = speedSoFar;
      this.period = { since: now, downloaded };
    }
    if (now - this.toldAt < this.everyMs && downloaded !== total) return undefined;
    this.toldAt = now;
    return { progress: total ? (downloaded / total) * 100 : 0, speed: this.speed ?? speedSoFar, downloaded, total };
  }
}
