import { serviceHosts } from '@/apis';
import { isEntitled } from '@/shell/inBrowser/protocol';
import { CORE_DOMAIN } from './coreConfig';
import { runtimeConfig } from './runtimeConfig';

/** Only what is written with "http://" counts over http, and then with its port. */
function entryOf(name: string): string[] {
  const address = /^https?:/i.test(name) ? name : `https://${name}`;
  if (!URL.canParse(address)) return [];
  const { protocol, host, hostname } = new URL(address);
  return [protocol === 'http:' ? `http://${host}` : hostname];
}

const names = [
  runtimeConfig.appHost,
  ...CORE_DOMAIN,
  ...Object.values(serviceHosts),
  ...(runtimeConfig.schoolHosts ?? []),
];

/** The school's origins, as the web-view host takes them: "*.school.test" stands for every host below school.test. */
export const schoolHosts: readonly string[] = [...new Set(names.flatMap(entryOf))];

/** Whether an address is the school's: only there the login goes, and only from there it comes. */
export const isSchool = (address: string | URL): boolean => isEntitled(String(address), schoolHosts);

/** Whether any host of the school gets the cookies of a domain. One that begins with a dot stands for all hosts below. */
export const isCookieDomain = (domain: string): boolean =>
  isSchool(`https://${domain.replace(/^\./, '')}`) ||
  (domain.startsWith('.') && schoolHosts.some((host) => host.endsWith(domain)));

/** Plain http leads to a school host over https: old links go on working, and nobody between can answer them. */
export function securely(address: string): string {
  if (!/^http:/i.test(address) || !URL.canParse(address) || isSchool(address)) return address;
  const secure = new URL(address).href.replace('http:', 'https:');
  return isSchool(secure) ? secure : address;
}
