// What pages may ask of the client, and what they hear of it, stands in tables: one for each generation of the page API.
// A generation has up to three: requests, one-way messages whose answers come back on a channel, and events of its bus.
// Page objects, the handlers' types, the checks and the tests are made from them.
import type { Check, Checked } from './checks';

/** Built-in pages, course-ware that the client has unpacked, and pages of the school's hosts. No others are heard. */
export type PageKind = 'builtin' | 'courseware' | 'school';
export const anyPage: readonly PageKind[] = ['builtin', 'courseware', 'school'];

export type Checks = readonly Check<unknown>[];

/** What every row of a table says. */
export interface Entry {
  /** Checks of the arguments, in their order; further arguments are let through. */
  readonly args: Checks;
  /** Who may call. */
  readonly from: readonly PageKind[];
}

/** The arguments that the checks have let through. */
export type Arguments<Args extends Checks> = { [Index in keyof Args]: Checked<Args[Index]> };

/** What a page gets that may not call, or that called wrongly. */
export interface Refusal {
  errNo: 1;
  errMsg: string;
}
