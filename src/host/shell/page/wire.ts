// Values on their way between a page and the client: all that JSON has, and undefined, dates, maps, bytes, errors.
import { parse, stringify } from 'devalue';

const plain = (value: object): boolean => {
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype || Object.getPrototypeOf(prototype) === null;
};

const builtIn =
  /^\[object (Array|Date|Map|Set|RegExp|BigInt|Number|String|Boolean|ArrayBuffer|\w+Array|URL\w*|Temporal\.\w+)\]$/;

const toText = (bytes: Uint8Array): string => {
  let text = '';
  for (let from = 0; from < bytes.length; from += 0x8000)
    text += String.fromCharCode(...bytes.subarray(from, from + 0x8000));
  return btoa(text);
};

const toBytes = (text: string): Uint8Array => Uint8Array.from(atob(text), (letter) => letter.charCodeAt(0));

const reducers = {
  Bytes: (value: unknown) => value instanceof Uint8Array && [toText(value)],
  Error: (value: unknown) => value instanceof Error && [value.name, value.message],
  // An object of a class arrives as the record of its own members, as a copy would.
  Record: (value: unknown) =>
    typeof value === 'object' &&
    value !== null &&
    !plain(value) &&
    !builtIn.test(Object.prototype.toString.call(value)) && { ...value },
};

const revivers = {
  Bytes: ([text]: [string]) => toBytes(text),
  Error: ([name, message]: [string, string]) => Object.assign(new Error(message), { name }),
  Record: (value: object) => value,
};

/** Throws when the value holds a function. */
export const pack = (value: unknown): string => stringify(value, reducers);
export const unpack = (text: string): unknown => parse(text, revivers);
