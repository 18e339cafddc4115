// The documents of windows judge by it, too: it needs nothing but the language.

/** As addresses write them: a browser turns every other spelling of a number into these. */
const own = /^(0|10|127|169\.254|172\.(1[6-9]|2\d|3[01])|192\.168)\./;
/** The last ones hold an address of the older kind. */
const ownV6 = /^(::1?$|f[cd]..:|fe[89ab].:|::ffff:)/;

/** Whether an address names this machine or one of the network around it. */
export function isNearby(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const name = new URL(address).hostname.replace(/^\[|\]$|\.$/g, '');
  if (name.includes(':')) return ownV6.test(name);
  if (/^[\d.]+$/.test(name)) return own.test(name);
  return /(^|\.)local(host)?$/.test(name) || !name.includes('.');
}
