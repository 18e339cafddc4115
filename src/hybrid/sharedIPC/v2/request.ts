import type { Check, Entry } from '../contract';

/** The standard answer to a request. */
export interface EV2Reply<Data = unknown> {
  /** Name of the request. */
  funcName: string;
  /** The argument as it came, or an empty record. */
  arg: unknown;
  /** 0: success. 1: `errMsg` is the error. 2: a failure with a text of its own. */
  errNo: 0 | 1 | 2;
  /** "success", a text, or the error itself. */
  errMsg: unknown;
  data?: Data;
}

/** A request of the second generation. */
export interface RequestV2 extends Entry {
  /** Checks what a page sends. If absent, the request has no argument. */
  readonly argument?: Check<unknown>;
  /** What the page gets. If absent, a plain `EV2Reply`. */
  readonly answer?: Check<unknown>;
  /** If this is false, the standard answer does not contain the argument. */
  readonly echo?: false;
  /** The `data` of a failure, for pages that do not look at the number. */
  readonly failed?: unknown;
  /** Pages have no method for it. */
  readonly hidden?: true;
}

export type RequestTable = Readonly<Record<string, RequestV2>>;

export type ArgumentOf<Row> = Row extends { argument: Check<infer Argument> } ? Argument : unknown;
export type AnswerOf<Row> = Row extends { answer: Check<infer Answer> } ? Answer : EV2Reply;

/** Describes a standard answer with this data. */
export const reply = <Data>(_value: unknown): _value is EV2Reply<Data> => true;

/**
 * Accepts any record, without a look at its members. The client only looks things up by them, and then finds nothing if
 * they are wrong, or passes them on.
 */
export const like = <Record extends object>(value: unknown): value is Record =>
  typeof value === 'object' && value !== null;
