// What the set-up at start fills in. The loggers are imported by nearly every module, the configuration's own among
// them, so they import neither the configuration nor the set-up.
import type { Line, LogBook } from './logBook';
import type { LineLevel } from './levels';
import { messageText } from './message';

interface LogState {
  /** Absent before the set-up. */
  book?: LogBook;
  /** Every line of the pages' consoles is written, debugging lines too. */
  allPageLines: boolean;
}

export const logState: LogState = { allPageLines: false };

/** Lines of the first moments of a run; the set-up writes them to the files. */
const early: Line[] = [];
const mostEarly = 1000;

export function writeLine(category: string, level: LineLevel, args: readonly unknown[]): void {
  if (logState.book && !logState.book.passes(level)) return;
  const line = { time: Date.now(), category, level, message: messageText(args) };
  if (logState.book) logState.book.write(line);
  else if (early.length < mostEarly) early.push(line);
}

export function useBook(book: LogBook): void {
  logState.book = book;
  for (const line of early.splice(0)) book.write(line);
}

/** Ends when the lines so far are in their files. For whoever reads these while the client runs. */
export const flushLogs = async (): Promise<void> => logState.book?.flush();
