// Every log line, event record and uploaded copy passes through `redact`, which removes secrets.
import { MASK, redactText } from './redactText';
import { isSecretName, kindOfName, looksLikeCookie, nameMembers, valueMembers } from './secretNames';

export { MASK } from './redactText';

/** Without this limit, copying objects that refer to each other many times would never end. */
const mostRepeats = 100;

/** For callers that show only the beginning of a value. The rest is not read, because masking a megabyte takes long. */
export interface Cut {
  /** How many characters may still be read. */
  left: number;
  /** How many characters were left out, as far as they can be counted without reading them. */
  unread: number;
}

/** How many characters a value counts as if it is no text. */
const LETTERS_OF_VALUE = 10;

interface Walk {
  cut?: Cut;
  /** The objects that contain the present one. */
  above: Set<object>;
  seen: WeakSet<object>;
  repeats: number;
}

/** Switches and small codes stay readable under a secret name. */
function maskPlain(value: unknown): unknown {
  if (typeof value === 'string') return value === '' ? value : MASK;
  if (typeof value === 'bigint') return MASK;
  return typeof value === 'number' && Math.abs(value) >= 1000 ? MASK : value;
}

/** Ids of eleven digits look like phone numbers. Only their name shows that they are none. */
export const isNumbered = (name: string, value: unknown): boolean =>
  kindOfName(name) === 'number' && [value].flat().every((one) => typeof one === 'string' && /^\d{1,17}$/.test(one));

const isAbsent = (value: unknown): boolean => value === undefined || value === null || value === '';

/** Under a name that ends in "sign", a text is a signature, but an object holds the settings of a connection. */
const hidesContent = (name: string) => isSecretName(name) && !/sign$/i.test(name);

/** Stops when nothing more may be read: a film's bytes may come as a list of twenty million numbers. */
function copyWhileRead<Part, Copy>(parts: readonly Part[], { cut }: Walk, copyPart: (part: Part) => Copy): Copy[] {
  const copies: Copy[] = [];
  for (const part of parts) {
    if (cut && cut.left <= 0) {
      cut.unread += LETTERS_OF_VALUE * (parts.length - copies.length);
      break;
    }
    copies.push(copyPart(part));
  }
  return copies;
}

function membersOf(source: Record<string, unknown>, secret: boolean, walk: Walk): Record<string, unknown> {
  const names = Object.keys(source);
  const set = new Set(names);
  const isNamed = nameMembers.some((name) => typeof source[name] === 'string' && isSecretName(source[name]));
  const hidesValue = isNamed || (set.has('value') && looksLikeCookie(set));
  const copy = copyWhileRead(names, walk, (name): [string, unknown] => {
    const value = source[name];
    const isObject = typeof value === 'object' && value !== null;
    if (!secret && isNumbered(name, value)) return [name, value];
    if (kindOfName(name) === 'pupil' && !isObject) return [name, isAbsent(value) ? value : MASK];
    const hidden =
      secret ||
      (isObject ? hidesContent(name) : isSecretName(name)) ||
      (hidesValue && valueMembers.some((one) => one === name));
    return [name, copyOf(value, hidden, walk)];
  });
  return Object.fromEntries(copy);
}

function errorMembers(error: Error): Record<string, unknown> {
  const { name, message, stack } = error;
  return { ...error, name, message, stack };
}

const hasJsonForm = (value: object): value is { toJSON(): unknown } =>
  'toJSON' in value && typeof value.toJSON === 'function';

function copyOfObject(value: object, secret: boolean, walk: Walk): unknown {
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) return `<${value.byteLength} bytes>`;
  if ('pipe' in value && typeof value.pipe === 'function') return '<stream>';
  if (walk.above.has(value)) return '<circular>';
  if (walk.seen.has(value) && ++walk.repeats > mostRepeats) return '<repeated>';
  walk.seen.add(value);
  walk.above.add(value);
  try {
    if (Array.isArray(value)) return copyWhileRead(value, walk, (one) => copyOf(one, secret, walk));
    if (hasJsonForm(value)) return copyOf(value.toJSON(), secret, walk);
    const members = value instanceof Error ? errorMembers(value) : value;
    return membersOf(members as Record<string, unknown>, secret, walk);
  } finally {
    walk.above.delete(value);
  }
}

function maskText(text: string, cut?: Cut): string {
  if (!cut) return redactText(text);
  const read = text.slice(0, cut.left);
  cut.left -= read.length;
  cut.unread += text.length - read.length;
  return redactText(read);
}

function copyOf(value: unknown, secret: boolean, walk: Walk): unknown {
  const { cut } = walk;
  if (cut && typeof value !== 'string') {
    if (cut.left <= 0) {
      cut.unread += LETTERS_OF_VALUE;
      return null;
    }
    cut.left -= LETTERS_OF_VALUE;
  }
  if (typeof value === 'object' && value !== null) return copyOfObject(value, secret, walk);
  if (secret) return maskPlain(value);
  if (typeof value === 'string') return maskText(value, walk.cut);
  return typeof value === 'bigint' ? String(value) : value;
}

/**
 * Returns a copy without cookie values, tokens, signatures, keys, passwords, phone numbers and file contents.
 * Objects become plain data that can always be written as JSON. The value itself is never changed.
 */
export function redact(value: string, cut?: Cut): string;
export function redact(value: unknown, cut?: Cut): unknown;
export function redact(value: unknown, cut?: Cut): unknown {
  try {
    return copyOf(value, false, { cut, above: new Set(), seen: new WeakSet(), repeats: 0 });
  } catch (error) {
    // A getter or `toJSON` of the value has failed, or the value is nested too deeply.
    return `<unreadable: ${error instanceof Error ? error.message : 'unknown'}>`;
  }
}
