import { serviceHosts } from '@/apis';
import { isEntitled } from '@/shell/addresses/hosts';
import { isOnThisMachine } from '@/shell/addresses/nearby';
import { CORE_DOMAIN } from './coreConfig';
import { runtimeConfig } from './runtimeConfig';

/** A host counts over plain http only if its setting begins with "http://", and then only at that port. */
function entryOf(name: string): string[] {
  const address = /^https?:/i.test(name) ? name : `https://${name}`;
  if (!URL.canParse(address)) return [];
  const { protocol, host, hostname } = new URL(address);
  return [protocol === 'http:' ? `http://${host}` : hostname];
}

const hostsOf = (names: readonly string[]): readonly string[] => [...new Set(names.flatMap(entryOf))];

/**
 * The hosts that serve the school's pages, in the web-view host's format: "*.school.test" stands for every host below
 * school.test. Other services of the school may keep what pupils upload, and an uploaded drawing can contain scripts.
 */
export const pageHosts = hostsOf([
  runtimeConfig.appHost,
  ...CORE_DOMAIN,
  ...[serviceHosts.main, serviceHosts.teaching, serviceHosts.teaching2],
  ...(runtimeConfig.schoolHosts ?? []),
]);

/** All hosts of the school, in the same format. */
export const schoolHosts = hostsOf([...pageHosts, ...Object.values(serviceHosts)]);

/**
 * Whether an address belongs to the school. The login is sent only to such addresses, and accepted only from them. This
 * does not mean that a document from there may call the client: see `isPageOfSchool`.
 */
export const isSchool = (address: string | URL): boolean => isEntitled(String(address), schoolHosts);

/** Whether a document from this address is a page of the school, and not just a file that one of its services keeps. */
export const isPageOfSchool = (address: string | URL): boolean => isEntitled(String(address), pageHosts);

/**
 * Whether an http address may be used as it is. Anybody in the pupil's network can answer for one, unless it leads to
 * this machine. The runtime file accepts that risk for the origins that it names with "http://".
 */
export const mayBePlain = (address: string): boolean => isOnThisMachine(address) || isSchool(address);

/** Whether any host of the school gets cookies of this domain. A dot in front stands for all hosts below the domain. */
export const isCookieDomain = (domain: string): boolean =>
  isSchool(`https://${domain.replace(/^\./, '')}`) ||
  (domain.startsWith('.') && schoolHosts.some((host) => host.endsWith(domain)));

/** Turns an http address of the school into https, so that old links still work, but nobody on the way can answer. */
export function securely(address: string): string {
  if (!/^http:/i.test(address) || !URL.canParse(address) || isSchool(address)) return address;
  const secure = new URL(address).href.replace('http:', 'https:');
  return isSchool(secure) ? secure : address;
}

/**
 * Returns where to fetch what becomes a page or a program. On plain http, anybody in the pupil's network could replace
 * it, whoever's host it is. So this throws unless https is possible, or `mayBePlain` allows the address.
 */
export function addressOfCode(address: string): URL {
  const url = new URL(securely(address));
  if (url.protocol !== 'https:' && !mayBePlain(url.href)) throw new Error(`Not over https: ${url.href}`);
  return url;
}
