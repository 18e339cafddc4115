// The contract between pages and the client: a table of requests for each generation of the page API, and a table of
// private channels. A row gives the checks of what a page sends, and the types of its handler and of its page method.
import type { Check, Checked } from './checks';

/** Built-in pages, course-ware that the client has unpacked, and pages of the school's hosts. No others are heard. */
export type PageKind = 'builtin' | 'courseware' | 'school';

export interface Entry {
  /** Who may call, where not every page may. */
  readonly from?: readonly PageKind[];
}

export type Checks = readonly Check<unknown>[];

/**
 * What passes over a channel of its own, with the checks of its arguments in their order; further ones are let through.
 */
export interface Message extends Entry {
  readonly args: Checks;
}

/** The arguments that the checks have let through. */
export type Arguments<Args extends Checks> = { [Index in keyof Args]: Checked<Args[Index]> };

/** What a page gets that may not call, or that called wrongly. */
export interface Refusal {
  errNo: 1;
  errMsg: string;
}
