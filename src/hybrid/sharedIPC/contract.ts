// The contract between pages and the client: a table of requests for each generation of the page API, and a table of
// private channels. A row gives the checks of what a page sends, and the types of its handler and of its page method.
import type { PageKind } from '@/common/application/mayCall';

export interface Entry {
  /** The kinds of pages that may call; all of them if absent. */
  readonly from?: readonly PageKind[];
}

export type Checks = readonly Check<unknown>[];

/**
 * A message with a channel of its own. The checks are in the order of its arguments; further arguments are let through.
 */
export interface Message extends Entry {
  readonly args: Checks;
}

/** The arguments that the checks have let through. */
export type Arguments<Args extends Checks> = { [Index in keyof Args]: Checked<Args[Index]> };

/** The answer to a page that may not call, or whose arguments are wrong. */
export interface Refusal {
  errNo: 1;
  errMsg: string;
}

// Checks of what pages send. A check also gives the handler the type of its argument.

/** Tells whether a value has this type. */
export type Check<T> = (value: unknown) => value is T;
export type Checked<C> = C extends Check<infer T> ? T : never;

/** For arguments that nobody reads, or whose handler accepts any value. */
export const anything = (_value: unknown): _value is unknown => true;
export const text = (value: unknown): value is string => typeof value === 'string';

/**
 * Only describes a type: `shape<Size>` says that the value is a `Size`. It is for the client's own answers, which
 * nobody checks.
 */
export const shape = <T>(_value: unknown): _value is T => true;

export const listOf =
  <T>(check: Check<T>): Check<T[]> =>
  (value): value is T[] =>
    Array.isArray(value) && value.every(check);

/** Checks that a value is an object with these members; it may have more. */
export const record =
  <Members extends Record<string, Check<unknown>>>(
    members: Members,
  ): Check<{ [Name in keyof Members]: Checked<Members[Name]> }> =>
  (value): value is { [Name in keyof Members]: Checked<Members[Name]> } =>
    typeof value === 'object' &&
    value !== null &&
    Object.entries(members).every(([name, check]) => check((value as Record<string, unknown>)[name]));
