import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

export interface Rolling {
  /** A file that has reached this size in bytes is put aside before the next line. */
  size: number;
  /** How many earlier files are kept beside it. Their names end with ".1" for the latest, ".2" and so on. */
  files: number;
}

/** One run can write this much to each of its logs, so that no page or service can fill the disk with them. */
export const usualRolling: Rolling = { size: 10 * 1024 * 1024, files: 5 };

/** Puts a full file aside. The next line goes to a new file. */
export function roll(path: string, { size, files }: Rolling): void {
  if ((statSync(path, { throwIfNoEntry: false })?.size ?? 0) < size) return;
  for (let number = files - 1; number >= 0; number--) {
    const earlier = number === 0 ? path : `${path}.${number}`;
    if (statSync(earlier, { throwIfNoEntry: false })) renameSync(earlier, `${path}.${number + 1}`);
  }
}

/** How much text may wait while a file cannot be written. Beyond this, the oldest text is dropped. */
export const mostWaiting = 1_000_000;

/** Appends at once and never fails. What cannot be written now is written with the next line. */
export class LogFile {
  private waiting = '';

  constructor(
    readonly path: string,
    private readonly rolling = usualRolling,
  ) {}

  /** Creates the file. */
  open(): void {
    this.append('');
  }

  append(text: string): void {
    this.waiting += text;
    try {
      roll(this.path, this.rolling);
      this.write();
      this.waiting = '';
    } catch {
      // The fault cannot be logged, because the line would go to the same file.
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
}
