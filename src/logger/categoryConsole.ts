import { LogLevel } from '@/enum/logger';
import type { LineLevel } from './levels';
import { redactAll } from './message';
import { logState, writeLine } from './state';

/**
 * The logger of one module. Its lines go through the process console, which the set-up turns into log lines. The client
 * itself uses `debug`, `info`, `warn` and `error`. @offered: the others.
 */
export class CategoryConsole {
  constructor(readonly module: string) {}

  trace(...args: unknown[]): void {
    this.print(LogLevel.TRACE, args);
  }

  debug(...args: unknown[]): void {
    this.print(LogLevel.DEBUG, args);
  }

  log(...args: unknown[]): void {
    this.print(LogLevel.INFO, args);
  }

  info(...args: unknown[]): void {
    this.print(LogLevel.INFO, args);
  }

  warn(...args: unknown[]): void {
    this.print(LogLevel.WARN, args);
  }

  error(...args: unknown[]): void {
    this.print(LogLevel.ERROR, args);
  }

  fatal(...args: unknown[]): void {
    this.print(LogLevel.FATAL, args);
  }

  mark(...args: unknown[]): void {
    this.print(LogLevel.MARK, args);
  }

  private print(level: LineLevel, args: unknown[]): void {
    const isSetUp = logState.book !== undefined;
    if (!isSetUp) writeLine(this.module, level, args);
    // eslint-disable-next-line no-console -- the hook of the set-up listens to exactly this function
    console.log(this.module, level, ...(isSetUp ? args : redactAll(args)));
  }
}

export const category = (name: string): CategoryConsole => new CategoryConsole(name);
