import { once } from 'lodash-es';
import { LCSManagerLog, redact } from '@/logger';
import { messageOf } from '@/utils/errors';

/** The client's lines: those of the category LCSManager that begin with "base". */
export const log = {
  info: (...args: unknown[]): void => LCSManagerLog.info('base', ...args),
  error: (...args: unknown[]): void => LCSManagerLog.error('base', ...args),
};

const SHOWN = 500;

/** The beginning of a text of any size. It is masked before the last cut: half a secret would not be recognised. */
export function excerpt(text: string): string {
  if (text.length <= SHOWN) return text;
  return `${redact(text.slice(0, 10 * SHOWN)).slice(0, SHOWN)}… (${text.length} characters)`;
}

export const reasonOf = (error: unknown): string => excerpt(messageOf(error));

export type Complain = (reason: string, text?: string) => void;

/** Logs its first call only: a frame can hold any number of items that cannot be read. */
export const complaint = (label: string): Complain =>
  once((reason: string, text: string = '') => LCSManagerLog.error(label, excerpt(reason), excerpt(text)));

/** The token rides in the query. */
export const withoutQuery = (url = ''): string => url.split('?', 1)[0];
