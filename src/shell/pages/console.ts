/*
 * Turns console calls and exceptions reported by the browser into lines of one shape, with the
 * protocol's zero-based line numbers counted from one.
 */
import type { Protocol } from 'devtools-protocol';
import type { ConsoleLine } from '../types';

/**
 * Types not listed here, such as "log", become "info" in `consoleLine`.
 */
const levels: Partial<Record<Protocol.Runtime.ConsoleAPICalledEventType, ConsoleLine['level']>> = {
  debug: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
};

const textOf = (value: Protocol.Runtime.RemoteObject): string => {
  if (value.type === 'string') return String(value.value);
  if (value.unserializableValue !== undefined) return value.unserializableValue;
  if (value.preview) {
    const { properties, subtype } = value.preview;
    // An array's property names are its indexes, so they are dropped: "[1, 2]", but "{a: 1}".
    const members = properties.map(({ name, value: text }) => (subtype === 'array' ? text : `${name}: ${text}`));
    return subtype === 'array' ? `[${members.join(', ')}]` : `{${members.join(', ')}}`;
  }
  // For `undefined`, `JSON.stringify` returns undefined too, so the type's name is the text.
  return value.description ?? JSON.stringify(value.value) ?? value.type;
};

export function consoleLine({ type, args, stackTrace }: Protocol.Runtime.ConsoleAPICalledEvent): ConsoleLine {
  // Without a frame the line becomes -1 + 1 = 0, which no real line has.
  const frame = stackTrace?.callFrames[0];
  return {
    level: levels[type] ?? 'info',
    message: args.map(textOf).join(' '),
    source: frame?.url ?? '',
    line: (frame?.lineNumber ?? -1) + 1,
  };
}

export function exceptionLine(details: Protocol.Runtime.ExceptionDetails): ConsoleLine {
  return {
    level: 'error',
    message: `${details.text} ${details.exception?.description ?? ''}`.trim(),
    source: details.url ?? '',
    line: details.lineNumber + 1,
  };
}
