import type { CookieToSet, SameSite } from '../types';

const sameSites: readonly SameSite[] = ['Strict', 'Lax', 'None'];

/** What the attribute says; nothing for a word that browsers do not know. */
export const sameSiteOf = (text = ''): SameSite | undefined =>
  sameSites.find((one) => one.toLowerCase() === text.toLowerCase());

/** What stands behind the cookie itself, by names in small letters. */
export const attributesOf = (parts: readonly string[]): Map<string, string> =>
  new Map(
    parts.map((text): [string, string] => {
      const [name, ...value] = text.split('=');
      return [name.trim().toLowerCase(), value.join('=').trim()];
    }),
  );

/** A cookie as the server at that address sets it. One that the server takes back has ended already. */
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
    // To the browser a domain without a dot is one host alone.
    ...(domain && { domain: `.${domain.replace(/^\./, '')}` }),
    // Without a path of its own it is for the folder that has answered.
    path: path.startsWith('/') ? path : new URL(url).pathname.replace(/(?!^)\/[^/]*$|[^/]+$/, ''),
    secure: given.has('secure'),
    httpOnly: given.has('httponly'),
    ...(sameSite && { sameSite }),
    // The browser takes 0 for no end at all.
    ...(!Number.isNaN(expires) && { expires: Math.max(1, expires) }),
  };
}
