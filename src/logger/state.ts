// The state of the logs, which `setup.ts` fills in at the start. Nearly every module imports the loggers, and the
// configuration does so too. This is why the loggers must not import the configuration or the set-up.
import type { Line, LogBook } from './logBook';
import type { LineLevel } from './levels';
import { messageText } from './message';

interface LogState {
  /** Undefined before the set-up. */
  book?: LogBook;
  /** Whether all lines of the pages' consoles are written, even debugging lines. */
  allPageLines: boolean;
}

export const logState: LogState = { allPageLines: false };

/** Lines from the first moments of a run. The set-up writes them to the files. */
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

/** Resolves when all lines so far are in their files. Call this before you read the files. */
export const flushLogs = async (): Promise<void> => logState.book?.flush();
