import { EOL } from 'node:os';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { dateFormat } from '@/utils/date';
import type { BackgroundFile } from './backgroundFile';
import type { LogFile } from './logFile';
import { passes, type LineLevel, type Threshold } from './levels';

export interface Line {
  time: number;
  category: string;
  level: LineLevel;
  /** Free of secrets and never huge: whoever makes a line passes its arguments through `messageText`. */
  message: string;
}

export interface LogFiles {
  simple: BackgroundFile;
  http: BackgroundFile;
  fe: LogFile;
}

export interface LogBookOptions {
  threshold: Threshold;
  files: LogFiles;
  /** Prints the simple log's lines too, in development runs. */
  print?: (line: string) => void;
}

const httpCategories = ['HTTP', 'DoubleCloud'];

function userId(): string {
  const uid = memoryData.get(MemoryKey.UID);
  return uid && uid !== '0' ? String(uid) : '__';
}

let second = 0;
let stamp = '';

/** Lines come by the thousand, and most within the same second. */
function stampOf(time: number): string {
  const itsSecond = Math.floor(time / 1000);
  if (itsSecond !== second) [second, stamp] = [itsSecond, dateFormat(time)];
  return stamp;
}

/** Decides which line goes to which of the run's files, and how it looks there. */
export class LogBook {
  constructor(private readonly options: LogBookOptions) {}

  /** Makes the run's files, so that a run without lines is seen too. */
  open(): void {
    const { simple, http, fe } = this.options.files;
    for (const file of [simple, http, fe]) file.open();
  }

  async flush(): Promise<void> {
    const { simple, http } = this.options.files;
    await Promise.all([simple.flush(), http.flush()]);
  }

  /** The process ends: nothing runs in the background any more. */
  end(): void {
    const { simple, http } = this.options.files;
    for (const file of [simple, http]) file.end();
  }

  passes(level: LineLevel): boolean {
    return passes(level, this.options.threshold);
  }

  write({ time, category, level, message }: Line): void {
    if (!this.passes(level)) return;
    const { files, print } = this.options;
    const start = `[${stampOf(time)}] [${level}][${category}]`;
    if (category === 'FE') {
      files.fe.append(`${start} - ${message}${EOL}`);
      return;
    }
    const line = `${start}[${userId()}] - ${message}`;
    if (httpCategories.includes(category)) {
      files.http.append(line + EOL);
    } else {
      files.simple.append(line + EOL);
      print?.(line);
    }
  }
}
