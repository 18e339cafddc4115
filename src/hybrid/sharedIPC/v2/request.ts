import type { Check, Entry } from '../contract';

/** The standard answer to a request. */
export interface EV2Reply<Data = unknown> {
  /** Name of the request. */
  funcName: string;
  /** The argument as it came, or an empty record. */
  arg: unknown;
  /** 1: the error of `errMsg`; 2: a failure with a text of its own. */
  errNo: 0 | 1 | 2;
  /** "success", a text, or the error itself. */
  errMsg: unknown;
  data?: Data;
}

/** A request of the second generation. */
export interface RequestV2 extends Entry {
  /** Checks what a page sends. Without it the client expects nothing. */
  readonly argument?: Check<unknown>;
  /** What the page gets; a plain `EV2Reply` without it. */
  readonly answer?: Check<unknown>;
  /** The standard answer gives the argument back, unless this is false. */
  readonly echo?: false;
  /** Pages have no method for it. */
  readonly hidden?: true;
}

export type RequestTable = Readonly<Record<string, RequestV2>>;

export type ArgumentOf<Row> = Row extends { argument: Check<infer Argument> } ? Argument : unknown;
export type AnswerOf<Row> = Row extends { answer: Check<infer Answer> } ? Answer : EV2Reply;

/** Describes a standard answer with this data. */
export const reply = <Data>(_value: unknown): _value is EV2Reply<Data> => true;

/**
 * A record. Its members are not looked at: the client looks things up by them and finds nothing under odd ones, or
 * hands them on.
 */
export const like = <Record extends object>(value: unknown): value is Record =>
  typeof value === 'object' && value !== null;
