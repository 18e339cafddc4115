import { serviceHosts } from '@/apis';
import { CORE_DOMAIN } from './coreConfig';
import { runtimeConfig } from './runtimeConfig';

const nameOf = (host: string): string => host.toLowerCase().replace(/:\d+$/, '');

const origins = [runtimeConfig.appHost, ...CORE_DOMAIN].filter((address) => URL.canParse(address));

/** Host names of the school, without ports; "*.school.test" stands for every host below school.test. */
export const schoolHosts: readonly string[] = [
  ...new Set(
    [
      ...origins.map((address) => new URL(address).host),
      ...Object.values(serviceHosts),
      ...(runtimeConfig.schoolHosts ?? []),
    ].map(nameOf),
  ),
];

/** Whether a host, with or without a port, is the school's: only there the login goes, and only from there it comes. */
export function isSchoolHost(host: string): boolean {
  const name = nameOf(host);
  return schoolHosts.some((known) => (known.startsWith('*.') ? name.endsWith(known.slice(1)) : name === known));
}
