// The text beside a login mostly names it, but a page may also log the value alone, or an error may quote it. So this
// file remembers the values that the client knows, and masks them everywhere.
import { escaped } from './pupilWords';

/** A login that nobody can guess is longer. Masking a word such as "deleted", or a date, would garble other lines. */
const SHORTEST = 12;
/** Late lines may contain a login that the school has renewed, or from which the pupil has signed out. */
const MOST_LOGINS = 10;

/** The last logins, the latest at the end, each with the pattern that finds it. */
const logins = new Map<string, RegExp>();

function decoded(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** Finds a text as it is, percent-encoded, and in JSON, also if it was encoded several times. */
const inAnyForm = (text: string): string =>
  [...text]
    .map((char) => {
      if (/\w/.test(char)) return char;
      const inJson = `u${char.charCodeAt(0).toString(16).padStart(4, '0')}`;
      const inAddress = Buffer.from(char).toString('hex').replace(/../g, '%(?:25){0,5}$&');
      return `(?:\\\\{0,31}(?:${escaped(char)}|${inJson})|${inAddress})`;
    })
    .join('');

/**
 * Returns how a text looks inside Base64. That depends on which byte of a group of three it begins at. The groups at its
 * ends are left out, since they also encode what stands beside it.
 */
const inBase64 = (text: string): string[] =>
  ['', '-', '--'].map((before) => {
    const code = Buffer.from(before + text).toString('base64');
    return code.slice(before ? 4 : 0, -4);
  });

/** Call this as soon as the client knows a login. `value` is that of the cookie. */
export function rememberLogin(value: string): void {
  const text = decoded(value);
  if (text.length < SHORTEST) return;
  const pattern = logins.get(value) ?? new RegExp([text, ...inBase64(value)].map(inAnyForm).join('|'), 'gi');
  logins.delete(value);
  logins.set(value, pattern);
  for (const oldest of logins.keys()) {
    if (logins.size <= MOST_LOGINS) break;
    logins.delete(oldest);
  }
}

export function maskLogins(text: string, mask: string): string {
  let result = text;
  for (const pattern of logins.values()) result = result.replace(pattern, mask);
  return result;
}
