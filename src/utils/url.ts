/** Host name of an address, with the port when it has one of its own; "" when the address does not parse. */
export function getDomain(url: string): string {
  return URL.canParse(url) ? new URL(url).host : '';
}

/** What lies between "//" and the next "/", or what follows that "/". */
export function urlFormat(url: string, before: boolean): string {
  const [, domain = '', rest = ''] = /\/\/([^/]*)(?:\/(.*))?/s.exec(url) ?? [];
  return before ? domain : rest;
}

/** The first value of a query parameter; 0 when it is absent or empty. Fails for an address that does not parse. */
export function getSearchParams(url: string, key: string): string | 0 {
  return new URL(url).searchParams.get(key) || 0;
}

/** The value of a query parameter, also in addresses that are no complete URL; a fragment is not cut off. */
export function getUrlparams(url: string, key: string): string | null {
  const [, query] = url.split('?');
  const start = `${key}=`;
  const part = query?.split('&').find((text) => text.startsWith(start));
  return part === undefined ? null : decodeURIComponent(part.slice(start.length));
}

export function fixPathSuffixBackslash(path: string): string {
  return !path || path.endsWith('/') ? path : `${path}/`;
}

export function fillFileProtocol(path: string): string {
  return !path || path.startsWith('file:///') ? path : `file://${path}`;
}
