import type { CookieToSet, SameSite } from '../types';

/** Returns the pairs of names and values that a request carries, such as "a=1". */
export const pairsOf = (cookie = ''): string[] => cookie.split(/;\s*/).filter(Boolean);
export const nameOf = (pair: string): string => pair.split('=', 1)[0];

const sameSites: readonly SameSite[] = ['Strict', 'Lax', 'None'];

/** Returns the attribute's value, or undefined for a word that browsers do not know. */
export const sameSiteOf = (text = ''): SameSite | undefined =>
  sameSites.find((one) => one.toLowerCase() === text.toLowerCase());

/** Returns the attributes behind the cookie itself, by their names in small letters. */
export const attributesOf = (parts: readonly string[]): Map<string, string> =>
  new Map(
    parts.map((text): [string, string] => {
      const [name, ...value] = text.split('=');
      return [name.trim().toLowerCase(), value.join('=').trim()];
    }),
  );

/** Reads a cookie that the server at this address sets. A cookie that it deletes has expired already. */
export function parseSetCookie(url: string, line: string): CookieToSet {
  const [pair, ...attributes] = line.split(';').map((part) => part.trim());
  const at = pair.indexOf('=');
  const given = attributesOf(attributes);
  const [age, end] = [given.get('max-age'), given.get('expires')];
  const expires = age === undefined ? Date.parse(end ?? '') / 1000 : Date.now() / 1000 + Number(age);
  const sameSite = sameSiteOf(given.get('samesite'));
  const [domain, path = ''] = [given.get('domain'), given.get('path')];
  return {
    url,
    name: at < 0 ? '' : pair.slice(0, at).trim(),
    value: pair.slice(at + 1).trim(),
    // Without the dot the browser would take the domain for a single host.
    ...(domain && { domain: `.${domain.replace(/^\./, '')}` }),
    // Without a path the cookie belongs to the folder of the address that has answered.
    path: path.startsWith('/') ? path : new URL(url).pathname.replace(/(?!^)\/[^/]*$|[^/]+$/, ''),
    secure: given.has('secure'),
    httpOnly: given.has('httponly'),
    ...(sameSite && { sameSite }),
    // To the browser 0 means that the cookie never expires.
    ...(!Number.isNaN(expires) && { expires: Math.max(1, expires) }),
  };
}
