import { once } from 'lodash-es';
import { LCSManagerLog, redact } from '@/logger';
import { messageOf } from '@/utils/errors';

/**
 * Writes log lines of the category LCSManager. They begin with the name of the part that writes them.
 * @offered: all but `info` and `error`.
 */
export class BaseConsole {
  constructor(private readonly part: string) {}

  trace = (...args: unknown[]): void => LCSManagerLog.trace(this.part, ...args);
  debug = (...args: unknown[]): void => LCSManagerLog.debug(this.part, ...args);
  info = (...args: unknown[]): void => LCSManagerLog.info(this.part, ...args);
  error = (...args: unknown[]): void => LCSManagerLog.error(this.part, ...args);
  fatal = (...args: unknown[]): void => LCSManagerLog.fatal(this.part, ...args);
  mark = (...args: unknown[]): void => LCSManagerLog.mark(this.part, ...args);
}

export const log = new BaseConsole('base');

const SHOWN = 500;

/** Returns the beginning of a text. Secrets are masked before the cut, because half a secret is not recognised. */
export function excerpt(text: string): string {
  if (text.length <= SHOWN) return text;
  return `${redact(text.slice(0, 10 * SHOWN)).slice(0, SHOWN)}… (${text.length} characters)`;
}

export const reasonOf = (error: unknown): string => excerpt(messageOf(error));

export type Complain = (reason: string, text?: string) => void;

/** Returns a function that logs only its first call, because a frame may hold many items that cannot be read. */
export const complaint = (label: string): Complain =>
  once((reason: string, text: string = '') => LCSManagerLog.error(label, excerpt(reason), excerpt(text)));

/** For log lines: the query holds the token. */
export const withoutQuery = (url = ''): string => url.split('?', 1)[0];
