import { inspect } from 'node:util';
import { Emitter } from './events';

/** What goes wrong in the host without anybody who waits for it. */
export const faults = new Emitter<{ fault: [text: string] }>();

/** Tells a fault to whoever started the client, and to its log. */
export function complain(what: string, reason?: unknown): void {
  const text = reason === undefined ? what : `${what}: ${inspect(reason)}`;
  console.error(text);
  faults.emit('fault', text);
}

/** A page hears of a failure as an error, whatever was thrown. */
export function asError(reason: unknown): Error {
  if (reason instanceof Error) return reason;
  const isRecord = typeof reason === 'object' && reason !== null;
  const text = isRecord && 'message' in reason ? reason.message : reason;
  return new Error(typeof text === 'string' ? text : inspect(text));
}
