// Keeps numbers that name a person out of the records.
import { settings } from './settings';
import { isRecord, parsed } from './types';

const MASK = '***';
const PHONE = /^1(?:3\d|4[579]|5[0-35-9]|66|7[35-8]|8\d|9[189])\d{8}$/;
const MAIL = /^[\w.-]+@[\w-]+(?:\.[\w-]+)+$/;
const WEIGHTS = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2];

const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';

function isBirthDate(digits: string): boolean {
  const [year, month, day] = [digits.slice(0, 4), digits.slice(4, 6), digits.slice(6)].map(Number);
  const date = new Date(year, month - 1, day);
  return year >= 1900 && date.getMonth() === month - 1 && date.getDate() === day && date.getTime() <= Date.now();
}

function isIdentityCard(text: string): boolean {
  // The short form has a year of two digits and no check character.
  if (/^\d{15}$/.test(text)) return isBirthDate(`19${text.slice(6, 12)}`);
  if (!/^\d{17}[\dX]$/i.test(text)) return false;
  const sum = WEIGHTS.reduce((total, weight, n) => total + weight * Number(text[n]), 0);
  return isBirthDate(text.slice(6, 14)) && '10X98765432'[sum % 11] === text[17].toUpperCase();
}

export function desensitizeCol(value: unknown): unknown {
  const text = textOf(value);
  return PHONE.test(text) || MAIL.test(text) || isIdentityCard(text) ? MASK : value;
}

/** A phone number in the form that only the log service reads; anything else as it is. */
export function encryptCol<Value>(value: Value): Value | string {
  const text = textOf(value);
  if (!PHONE.test(text)) return value;
  const { exponent, modulus, digits } = settings.scrambling;
  const power = (character: string): string =>
    String(BigInt(character.charCodeAt(0)) ** BigInt(exponent) % BigInt(modulus));
  return [...text].map((character) => power(character).replace(/\d/g, (digit) => digits[Number(digit)])).join('_');
}

/** Goes through records, lists, and texts that hold either as JSON. */
export function recEncode(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(recEncode);
  if (isRecord(value)) return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, recEncode(one)]));
  const text = textOf(value);
  const inner = /^[{[]/.test(text) ? parsed(text) : undefined;
  if (inner === undefined) return isIdentityCard(text) ? MASK : encryptCol(value);
  const encoded = JSON.stringify(recEncode(inner));
  // Written anew, long numbers would lose digits: a text with nothing to hide stays as it is.
  return encoded === JSON.stringify(inner) ? value : encoded;
}
