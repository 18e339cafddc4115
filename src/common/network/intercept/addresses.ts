import { getDomain } from '@/utils/url';
import { SOURCE_KEY, sourceValue } from '../toSchool';

/** Pages write this into an address if the school's main host has what they ask for. */
export const TO_APP_HOST = '*needredirect*';

/** Returns the same path and query on the school's main host, or nothing for an address without the mark. */
export function appHostAddress(url: string, appHost: string): string | undefined {
  if (!url.includes(TO_APP_HOST)) return undefined;
  const { pathname, search, hash } = new URL(url.replace(TO_APP_HOST, ''));
  return new URL(appHost).origin + pathname.replace(/^\/+/, '/') + search + hash;
}

const sourceInQuery = new RegExp(`[?&]${SOURCE_KEY}=([^&#]*)`);

/** Returns the traffic source that an address already names. */
export const sourceOf = (url: string): string | undefined => sourceInQuery.exec(url)?.[1];

export function withSource(url: string): string {
  const at = url.indexOf('#');
  const [address, fragment] = at < 0 ? [url, ''] : [url.slice(0, at), url.slice(at)];
  return `${address}${address.includes('?') ? '&' : '?'}${SOURCE_KEY}=${sourceValue}${fragment}`;
}

/** Returns the address as the browser writes it, since a redirected request comes back in this form. */
export const asRequested = (url: string): string => (getDomain(url) ? new URL(url).href : url);

/** Whether the path has a file extension other than that of a page. */
export function isFile(url: string): boolean {
  const [, rest = ''] = url.split('?', 1)[0].split('//');
  const path = rest.slice(rest.indexOf('/') + 1);
  return path.includes('.') && !path.includes('.html');
}
