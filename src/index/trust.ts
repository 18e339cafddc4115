import { parsePlace, routeTo } from '@/common/network/transport/route';
import { runtimeConfig } from '@/config/runtimeConfig';
import { schoolHosts } from '@/config/schoolHosts';
import { isThisMachine } from '@/shell/addresses/nearby';

/** Only rules that hold for every port apply to this one. */
const ANY_PORT = 0;

/** Returns the host to which an entry of the school's hosts leads. An https entry counts at every port. */
function placeOf(entry: string): string {
  const isPlain = entry.startsWith('http://');
  const { hostname, port } = new URL(isPlain ? entry : `https://${entry}`);
  return routeTo(hostname.replace(/^\[|\]$/g, ''), isPlain ? Number(port) || 80 : ANY_PORT).host;
}

/**
 * The browser accepts every chain that merely contains a certificate of `trust`, and certificates are public. Anybody
 * who answers for a host of the school could therefore pass as the school, so all its hosts must be on this machine.
 */
export function checkTrust(): void {
  const { trust = [], resolve = {} } = runtimeConfig;
  if (trust.length === 0) return;
  const outside =
    Object.keys(resolve).find((name) => !isThisMachine(parsePlace(resolve[name], 443).host)) ??
    schoolHosts.find((entry) => !isThisMachine(placeOf(entry)));
  if (outside === undefined) return;
  throw new Error(
    `"trust" serves a school on this machine only, and "${outside}" leads elsewhere: install the school's authority in the system instead, or lead that host here with "resolve"`,
  );
}
