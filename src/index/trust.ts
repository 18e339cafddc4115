import { isIPv4 } from 'node:net';
import { parsePlace, routeTo } from '@/common/network/transport/route';
import { runtimeConfig } from '@/config/runtimeConfig';
import { schoolHosts } from '@/config/schoolHosts';

const isThisMachine = (host: string): boolean =>
  host === 'localhost' || host === '::1' || (isIPv4(host) && host.startsWith('127.'));

/** No rule for a single port names it. */
const ANY_PORT = 0;

/** Where an entry of the school's hosts is reached. One that counts over https does so at every port. */
function placeOf(entry: string): string {
  const isPlain = entry.startsWith('http://');
  const { hostname, port } = new URL(isPlain ? entry : `https://${entry}`);
  return routeTo(hostname.replace(/^\[|\]$/g, ''), isPlain ? Number(port) || 80 : ANY_PORT).host;
}

/**
 * The browser forgives every chain that merely holds a trusted certificate, and certificates are public: whoever answers
 * for a host of the school would be the school. So nobody outside of this machine may be asked for one.
 */
export function checkTrust(): void {
  const { trust = [], resolve = {} } = runtimeConfig;
  if (trust.length === 0) return;
  const outside =
    Object.keys(resolve).find((name) => !isThisMachine(parsePlace(resolve[name], 443).host)) ??
    schoolHosts.find((entry) => !isThisMachine(placeOf(entry)));
  if (outside === undefined) return;
  throw new Error(
    `"trust" serves a school on this machine only, and "${outside}" leads elsewhere: install the school's authority in the system instead`,
  );
}
