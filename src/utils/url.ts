/** Returns the host of an address, with its port if there is one, or "" when the address cannot be parsed. */
export function getDomain(url: string): string {
  return URL.canParse(url) ? new URL(url).host : '';
}

/** Returns the first value of a query parameter, or 0 if it is absent or empty. Throws if the address is none. */
export function getSearchParams(url: string, key: string): string | 0 {
  return new URL(url).searchParams.get(key) || 0;
}

/**
 * Returns the value of a query parameter. The address may be incomplete; a fragment counts as part of the value. In a
 * page the address can be left out, and the page's own is read.
 */
export function getUrlparams(url: string | undefined, key: string): string | null {
  const [, query] = (url ?? location.href).split('?');
  const start = `${key}=`;
  const part = query?.split('&').find((text) => text.startsWith(start));
  return part === undefined ? null : decodeURIComponent(part.slice(start.length));
}

// @offered: all that follows.

/** Returns the part between "//" and the next "/", or with `before` false the part after that "/". */
export function urlFormat(url: string, before: boolean): string {
  const [, domain = '', rest = ''] = /\/\/([^/]*)(?:\/(.*))?/s.exec(url) ?? [];
  return before ? domain : rest;
}

export function fixPathSuffixBackslash(path: string): string {
  return !path || path.endsWith('/') ? path : `${path}/`;
}

export function fillFileProtocol(path: string): string {
  return !path || path.startsWith('file:///') ? path : `file://${path}`;
}
