import { isEntitled } from '@/shell/addresses/hosts';

/** Whether an address is on one of these domains or their subdomains. Pages decide this as the client does. */
export const isOnDomain = (address: string, domains: readonly string[]): boolean =>
  isEntitled(
    address,
    domains.flatMap((domain) => [domain, `*.${domain}`]),
  );
