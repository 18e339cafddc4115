// The rows for the requests of the second generation. They run one after the other in the same room.
import { expect } from 'vitest';
import type { School } from '@school/server';
import type { RequestNameV2 } from '@/hybrid/sharedIPC/v2/requests';
import type { Room } from '../../room/openRoom';

export interface Around extends Room {
  school: School;
  /** The latest answer to each request with valid arguments. */
  answers: Partial<Record<RequestNameV2, unknown>>;
}

/** What the page gets. Errors are compared by their text, maps as lists of entries, and bytes as "bytes". */
export type Outcome = { standard: object } | { raw: unknown } | { fails: RegExp };

export interface Call {
  /** The argument, or a function that makes it. */
  send?: object | string | number | ((around: Around) => unknown);
  gets: Outcome;
}

export interface Row extends Call {
  /** What a number as the argument leads to: it is "refused", has the "same" answer, or another. "none" skips this. */
  wrong: 'refused' | 'same' | 'none' | Call;
  /** The name of the calling view, if the room's own page would be closed before the answer. */
  fromView?: string;
  logs?: string | RegExp;
  isLeftOut?: boolean;
  shows?: (around: Around) => unknown;
}

export type Rows = Partial<Record<RequestNameV2, Row>>;

/** The standard reply, which contains the argument, with these fields changed. */
export const ok = (standard: object = {}): Outcome => ({ standard });
/** The same with an empty object as the argument. */
export const quiet = (standard: object = {}): Outcome => ok({ arg: {}, ...standard });
export const raw = (value: unknown): Outcome => ({ raw: value });
export const nothing = raw(undefined);
export const fails = (reason: RegExp): Outcome => ({ fails: reason });

export const aNumber: unknown = expect.any(Number);
export const aText: unknown = expect.any(String);
export const having = (fields: object): unknown => expect.objectContaining(fields);
export const matching = (pattern: RegExp): unknown => expect.stringMatching(pattern);
export const among = (...items: unknown[]): unknown => expect.arrayContaining(items);
