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
  /** Free of secrets and never huge, because it comes from `messageText`. */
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
  /** In development runs, prints the lines of the simple log too. */
  print?: (line: string) => void;
}

const httpCategories = ['HTTP', 'DoubleCloud'];

function userId(): string {
  const uid = memoryData.get(MemoryKey.UID);
  return uid && uid !== '0' ? String(uid) : '__';
}

let second = 0;
let stamp = '';

/** Keeps the last stamp, because there are thousands of lines, and most come within the same second. */
function stampOf(time: number): string {
  const itsSecond = Math.floor(time / 1000);
  if (itsSecond !== second) [second, stamp] = [itsSecond, dateFormat(time)];
  return stamp;
}

/** Decides which line goes to which of the run's files, and how it looks there. */
export class LogBook {
  constructor(private readonly options: LogBookOptions) {}

  /** Creates the run's files, so that even a run without lines leaves files behind. */
  open(): void {
    const { simple, http, fe } = this.options.files;
    for (const file of [simple, http, fe]) file.open();
  }

  async flush(): Promise<void> {
    const { simple, http } = this.options.files;
    await Promise.all([simple.flush(), http.flush()]);
  }

  /** Call this when the process ends. After it, nothing is written in the background any more. */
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
