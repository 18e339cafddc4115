import { closeSync, constants, fstatSync, mkdirSync, openSync, writeSync } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { mostWaiting, roll, usualRolling } from './logFile';

/** The lines of this many milliseconds are written together. A process that is killed loses them. */
const gathering = 50;
/** Milliseconds until a file that could not be written is tried again. */
const retryDelay = 1000;

const flags = constants.O_WRONLY | constants.O_CREAT;

/** Writes its lines in their order without holding up the main thread, and never fails. */
export class BackgroundFile {
  /** Text that is not known to be in the file. */
  private waiting = '';
  /**
   * The position of this text in the file, set once a write has begun. When the process ends or a write fails, nobody
   * knows how much is already in the file. The next write puts the same bytes at the same position, so that no line is
   * doubled.
   */
  private start?: number;
  private timer?: NodeJS.Timeout;
  private work: Promise<void> = Promise.resolve();
  private isEnding = false;

  constructor(
    readonly path: string,
    private readonly rolling = usualRolling,
  ) {}

  /** Creates the file. */
  open(): void {
    this.writeNow();
  }

  append(text: string): void {
    this.waiting += text;
    if (this.isEnding) this.writeNow();
    else this.flushIn(gathering);
  }

  /** Resolves when all lines so far are in the file, or cannot be written. */
  flush(): Promise<void> {
    clearTimeout(this.timer);
    this.timer = undefined;
    return (this.work = this.work.then(() => this.write()));
  }

  /** Call this when the process ends. It writes what is left before it returns, and later lines are written at once. */
  end(): void {
    this.isEnding = true;
    if (this.waiting) this.writeNow();
  }

  private flushIn(delay: number): void {
    this.timer ??= setTimeout(() => void this.flush(), delay).unref();
  }

  /** If the file has become shorter, it has been replaced, and the text goes to its end. */
  private placeIn(size: number): number {
    return (this.start = Math.min(this.start ?? size, size));
  }

  private async write(): Promise<void> {
    if (!this.waiting) return;
    let file: FileHandle | undefined;
    try {
      // If a part of the waiting text may be in the file already, the rest must go there, too.
      if (this.start === undefined) roll(this.path, this.rolling);
      file = await open(this.path, flags).catch(async () => {
        await mkdir(dirname(this.path), { recursive: true });
        return open(this.path, flags);
      });
      const start = this.placeIn((await file.stat()).size);
      const text = this.waiting;
      const bytes = Buffer.from(text);
      for (let done = 0; done < bytes.length;) {
        done += (await file.write(bytes, done, bytes.length - done, start + done)).bytesWritten;
      }
      this.written(text);
    } catch {
      // The fault cannot be logged, because the line would go to the same file.
      if (this.waiting.length > mostWaiting) this.written(this.waiting.slice(0, -mostWaiting));
      this.flushIn(retryDelay);
    }
    await file?.close().catch(() => {});
  }

  private writeNow(): void {
    try {
      mkdirSync(dirname(this.path), { recursive: true });
      const file = openSync(this.path, flags);
      try {
        const start = this.placeIn(fstatSync(file).size);
        const bytes = Buffer.from(this.waiting);
        for (let done = 0; done < bytes.length;)
          done += writeSync(file, bytes, done, bytes.length - done, start + done);
        this.written(this.waiting);
      } finally {
        closeSync(file);
      }
    } catch {
      // The text is written with the next line, if there is one.
    }
  }

  private written(text: string): void {
    this.waiting = this.waiting.slice(text.length);
    this.start = undefined;
  }
}
