// Packs values for their way between page and client: all that JSON knows, undefined, dates, maps, bytes and errors.
import { parse, stringify } from 'devalue';
import { toBytes, toText } from './base64';

const plain = (value: object): boolean => {
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype || Object.getPrototypeOf(prototype) === null;
};

const builtIn =
  /^\[object (Array|Date|Map|Set|RegExp|BigInt|Number|String|Boolean|ArrayBuffer|\w+Array|URL\w*|Temporal\.\w+)\]$/;

const reducers = {
  Bytes: (value: unknown) => value instanceof Uint8Array && [toText(value)],
  Error: (value: unknown) => value instanceof Error && [value.name, value.message],
  // An object of a class arrives as a plain object with the same members, as `structuredClone` would copy it.
  Record: (value: unknown) =>
    typeof value === 'object' &&
    value !== null &&
    !plain(value) &&
    !builtIn.test(Object.prototype.toString.call(value)) && { ...value },
};

const revivers = {
  Bytes: ([text]: [string]) => toBytes(text),
  // Pages turn answers into JSON, which contains only enumerable members.
  Error: ([name, message]: [string, string]) =>
    Object.defineProperties(new Error(message), {
      name: { value: name, enumerable: true, writable: true, configurable: true },
      message: { value: message, enumerable: true, writable: true, configurable: true },
    }),
  Record: (value: object) => value,
};

/** Whether JSON can express the whole value. That holds for most messages, and JSON is many times faster. */
function isJson(value: unknown, seen: Set<object>): boolean {
  if (typeof value === 'string' || typeof value === 'boolean' || value === null) return true;
  if (typeof value === 'number') return Number.isFinite(value) && !Object.is(value, -0);
  // Some pages define `toJSON` for all lists.
  if (typeof value !== 'object' || seen.has(value) || 'toJSON' in value) return false;
  seen.add(value);
  if (Array.isArray(value)) {
    for (let index = 0; index < value.length; index++) if (!isJson(value[index], seen)) return false;
    return true;
  }
  if (!plain(value)) return false;
  for (const key of Object.keys(value)) if (!isJson((value as Record<string, unknown>)[key], seen)) return false;
  return true;
}

/** Marks a text that is plain JSON. No other packed text begins with this letter. */
const JSON_MARK = 'j';

/** Throws when the value holds a function. */
export const pack = (value: unknown): string =>
  isJson(value, new Set()) ? JSON_MARK + JSON.stringify(value) : stringify(value, reducers);
export const unpack = (text: string): unknown =>
  text.startsWith(JSON_MARK) ? JSON.parse(text.slice(1)) : parse(text, revivers);
