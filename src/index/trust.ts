import { isIPv4 } from 'node:net';
import { parsePlace, routeTo } from '@/common/network/transport/route';
import type { RuntimeConfig } from '@/config/runtimeTypes';

const isThisMachine = (host: string): boolean =>
  host === 'localhost' || host === '::1' || (isIPv4(host) && host.startsWith('127.'));

/** Where a host of the school is reached; "*.school.test" stands for all below it. */
function placeOf(name: string): string {
  const { hostname } = new URL(/^https?:/i.test(name) ? name : `https://${name}`);
  return routeTo(hostname.replace(/^\[|\]$/g, ''), 443).host;
}

/**
 * The browser forgives every chain that merely holds a trusted certificate, and certificates are public: whoever answers
 * for a host of the school would be the school. So nobody outside of this machine may be asked for one.
 */
export function checkTrust(config: RuntimeConfig): void {
  if (!config.trust?.length) return;
  const { appHost, coreDomain = [], schoolHosts = [], serviceHosts = {}, resolve = {} } = config;
  const names = [appHost, ...coreDomain, ...schoolHosts, ...Object.values(serviceHosts)];
  const outside =
    Object.keys(resolve).find((name) => !isThisMachine(parsePlace(resolve[name], 443).host)) ??
    names.find((name) => !isThisMachine(placeOf(name)));
  if (outside === undefined) return;
  throw new Error(
    `"trust" serves a school on this machine only, and "${outside}" leads elsewhere: install the school's authority in the system instead`,
  );
}
