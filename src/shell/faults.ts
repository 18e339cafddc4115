import { inspect } from 'node:util';
import { Emitter } from './events';

/** Reports faults in the host that no caller would hear of. */
export const faults = new Emitter<{ fault: [text: string] }>();

/** Writes a fault to the error output and to the client's log. */
export function complain(what: string, reason?: unknown): void {
  const text = reason === undefined ? what : `${what}: ${inspect(reason)}`;
  console.error(text);
  faults.emit('fault', text);
}

/** Turns whatever was thrown into an error, since pages expect one. */
export function asError(reason: unknown): Error {
  if (reason instanceof Error) return reason;
  const isRecord = typeof reason === 'object' && reason !== null;
  const text = isRecord && 'message' in reason ? reason.message : reason;
  return new Error(typeof text === 'string' ? text : inspect(text));
}
