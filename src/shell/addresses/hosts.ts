// Pages use this file as well, so it needs nothing but the language.

/** Host name of the client's own pages. It exists in no network. */
export const LOCAL_HOST = 'client.invalid';

const PLAIN = 'http://';

const isNamed = (host: string, entry: string): boolean =>
  entry.startsWith('*.') ? host.endsWith(entry.slice(1)) : host === entry;

/**
 * Whether the origin of an address is in the list. An entry is a host in small letters, "school.test", or
 * "*.school.test" for all names below it. It covers https at every port. Anybody in the pupil's network can answer for
 * a plain http address, so an http origin counts only if an entry names it with its scheme and port,
 * "http://localhost:3000". All code that asks whether an address belongs to the school decides by this function, in
 * pages too.
 */
export function isEntitled(address: string, hosts: readonly string[]): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, host, hostname } = new URL(address);
  if (protocol === 'https:') return hosts.some((entry) => isNamed(hostname, entry));
  if (protocol !== 'http:') return false;
  return hosts.some((entry) => entry.startsWith(PLAIN) && isNamed(host, entry.slice(PLAIN.length)));
}
