// The browser does not open addresses of unknown schemes in frames, fetches and modules. So each scheme of the client
// gets a reserved https name. Pages see "https://host.ashvane.invalid/path", the client sees "ashvane://host/path".

/** Returns the address under which a page reaches one of the client's schemes. */
export function pageAddress(url: string): string {
  const parts = /^([a-z][a-z0-9+.-]*):\/*([^/?#]*)(.*)$/i.exec(url);
  if (!parts) throw new Error(`no address: ${url}`);
  const [, scheme, host, rest] = parts;
  return `https://${host ? `${host}.` : ''}${scheme.toLowerCase()}.invalid${rest || '/'}`;
}

/** Returns the scheme's own address for what a page asked for. */
export function schemeAddress(url: string): string {
  // The name must end there, since anybody can have a host such as "ashvane.invalid.stranger.test".
  const parts = /^https:\/\/(?:([^/?#]*)\.)?([a-z0-9+-]+)\.invalid((?:[/?#].*)?)$/i.exec(url);
  return parts ? `${parts[2]}://${parts[1] ?? ''}${parts[3]}` : url;
}
