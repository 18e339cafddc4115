// Pages use this file as well, so it needs nothing but the language.

/** Private addresses as they stand in a URL, which turns every other spelling of a number into this one. */
const own = /^(0|10|127|169\.254|172\.(1[6-9]|2\d|3[01])|192\.168)\./;
/** The last group contains IPv4 addresses. */
const ownV6 = /^(::1?$|f[cd]..:|fe[89ab].:|::ffff:)/;

/** Whether a host's name, as it stands in a URL, means this machine itself. */
export const isThisMachine = (name: string): boolean => /^(localhost|\[?::1\]?|127(\.\d{1,3}){3})$/.test(name);

/** The same for a whole address. */
export const isOnThisMachine = (address: string): boolean =>
  URL.canParse(address) && isThisMachine(new URL(address).hostname);

/** Whether two addresses name the same machine. Its services may have ports of their own. */
export const isSameMachine = (one: string, other: string): boolean =>
  URL.canParse(one) && URL.canParse(other) && new URL(one).hostname === new URL(other).hostname;

/** Whether an address names this machine or another one in its network. */
export function isNearby(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const name = new URL(address).hostname.replace(/^\[|\]$|\.$/g, '');
  if (name.includes(':')) return ownV6.test(name);
  if (/^[\d.]+$/.test(name)) return own.test(name);
  return /(^|\.)local(host)?$/.test(name) || !name.includes('.');
}
