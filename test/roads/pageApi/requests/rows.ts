// One row for each request of the second generation. They run in their order, in one room.
import { expect } from 'vitest';
import type { School } from '@school/server';
import type { RequestNameV2 } from '@/hybrid/sharedIPC/v2/requests';
import type { Room } from '../../room/openRoom';

export interface Around extends Room {
  school: School;
  /** The latest answer to each request with good arguments. */
  answers: Partial<Record<RequestNameV2, unknown>>;
}

/** What the page gets. In it an error is its text, a map the list of its entries, and bytes are "bytes". */
export type Outcome = { standard: object } | { bare: unknown } | { fails: RegExp };

export interface Call {
  /** The argument, or a function that makes it. */
  send?: object | string | number | ((around: Around) => unknown);
  gets: Outcome;
}

export interface Row extends Call {
  /** With a number for its argument it is "refused", or it answers the "same". "none": it can be asked only once. */
  wrong: 'refused' | 'same' | 'none' | Call;
  /** Name of the view that calls, where the room's own page would not live to hear the answer. */
  fromView?: string;
  logs?: string | RegExp;
  isLeftOut?: boolean;
  shows?: (around: Around) => unknown;
}

export type Rows = Partial<Record<RequestNameV2, Row>>;

/** The standard reply, which gives the argument back, with these fields over it. */
export const ok = (standard: object = {}): Outcome => ({ standard });
/** The same with an empty record in the argument's place. */
export const quiet = (standard: object = {}): Outcome => ok({ arg: {}, ...standard });
export const bare = (value: unknown): Outcome => ({ bare: value });
export const nothing = bare(undefined);
export const fails = (reason: RegExp): Outcome => ({ fails: reason });

export const aNumber: unknown = expect.any(Number);
export const aText: unknown = expect.any(String);
export const having = (fields: object): unknown => expect.objectContaining(fields);
export const matching = (pattern: RegExp): unknown => expect.stringMatching(pattern);
export const among = (...items: unknown[]): unknown => expect.arrayContaining(items);
