import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

export interface Rolling {
  /** A file that has reached this size in bytes is put aside before the next line. */
  size: number;
  /** Earlier files kept beside it: ".1", the latest, to the last. */
  files: number;
}

/** Text that waits for a file which cannot be written at the moment; the oldest goes first. */
export const mostWaiting = 1_000_000;

/** Appends at once and never fails: what cannot be written now goes with the next line. */
export class LogFile {
  private waiting = '';

  constructor(
    readonly path: string,
    private readonly rolling?: Rolling,
  ) {}

  /** Makes the file. */
  open(): void {
    this.append('');
  }

  append(text: string): void {
    this.waiting += text;
    try {
      this.roll();
      this.write();
      this.waiting = '';
    } catch {
      // A log that reported its own fault would write to itself.
      if (this.waiting.length > mostWaiting) this.waiting = this.waiting.slice(-mostWaiting);
    }
  }

  private write(): void {
    try {
      appendFileSync(this.path, this.waiting);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      mkdirSync(dirname(this.path), { recursive: true });
      appendFileSync(this.path, this.waiting);
    }
  }

  private roll(): void {
    if (!this.rolling) return;
    const { size, files } = this.rolling;
    if ((statSync(this.path, { throwIfNoEntry: false })?.size ?? 0) < size) return;
    for (let number = files - 1; number >= 0; number--) {
      const earlier = number === 0 ? this.path : `${this.path}.${number}`;
      if (statSync(earlier, { throwIfNoEntry: false })) renameSync(earlier, `${this.path}.${number + 1}`);
    }
  }
}
