/* eslint-disable no-console -- this is the place that stands between the process console and the log files */
import { inspect } from 'node:util';
import { isLineLevel } from './levels';
import { redactAll } from './message';
import { writeLine } from './state';

// The process console as it was before the hook.
export const consoleAction = console.log.bind(console);
export const consoleErrAction = console.error.bind(console);
export const consoleWarnAction = console.warn.bind(console);

declare global {
  interface Console {
    /** Prints to the standard output, whatever the arguments look like. */
    mainLog?: typeof console.log;
  }
}

/** Removes secrets as in the log files, because whoever started the client may keep the output. */
const shown = (args: readonly unknown[]): unknown[] =>
  redactAll(args.map((value) => (value instanceof Error ? inspect(value) : value)));

/** After this, a call (category, level, ...) writes a log line. Every other call prints as before. */
export function hookConsole(): void {
  console.mainLog = consoleAction;
  console.log = (...args: unknown[]) => {
    const [category, level, ...rest] = args;
    if (typeof category === 'string' && isLineLevel(level)) writeLine(category, level, rest);
    else if (args.length > 0) consoleAction(...shown(args));
  };
  console.error = (...args: unknown[]) => {
    if (args.length > 0) consoleErrAction(...shown(args));
  };
  console.warn = (...args: unknown[]) => {
    if (args.length > 0) consoleWarnAction(...shown(args));
  };
}
