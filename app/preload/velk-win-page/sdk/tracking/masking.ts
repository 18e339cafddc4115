// Keeps numbers that identify a person out of the records.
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

/** @offered */
export function desensitizeCol(value: unknown): unknown {
  const text = textOf(value);
  return PHONE.test(text) || MAIL.test(text) || isIdentityCard(text) ? MASK : value;
}

/** Scrambles a phone number so that only the log service can read it. Returns any other value unchanged. */
export function encryptCol<Value>(value: Value): Value | string {
  const text = textOf(value);
  if (!PHONE.test(text)) return value;
  const { exponent, modulus, digits } = settings.scrambling;
  const power = (character: string): string =>
    String(BigInt(character.charCodeAt(0)) ** BigInt(exponent) % BigInt(modulus));
  return [...text].map((character) => power(character).replace(/\d/g, (digit) => digits[Number(digit)])).join('_');
}

const hidden = <Value>(value: Value): Value | string => (isIdentityCard(textOf(value)) ? MASK : encryptCol(value));

/** Matches numbers on their own or after the country code, but not inside a digest or after a decimal point. */
const LONG_NUMBER = /(?<=(?<![a-z\d]|\d\.)(?:86)?)(?:\d{17}[\dx]|\d{15}|\d{11})(?![a-z\d])/gi;

const inText = (text: string): string => text.replace(LONG_NUMBER, hidden);

/** Hides numbers in records, lists, sentences, and texts that contain JSON. */
export function recEncode(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(recEncode);
  if (isRecord(value))
    return Object.fromEntries(Object.entries(value).map(([key, one]) => [inText(key), recEncode(one)]));
  const whole = hidden(value);
  if (typeof value !== 'string' || whole !== value) return whole;
  const inner = /^\s*[{[]/.test(value) ? parsed(value) : undefined;
  if (inner === undefined) return inText(value);
  const encoded = JSON.stringify(recEncode(inner));
  // Parsing rounds very long numbers, so the original text is kept if the JSON holds nothing to hide.
  return encoded === JSON.stringify(inner) ? inText(value) : encoded;
}
