import { isEntitled } from '@/shell/inBrowser/protocol';

/** Whether an address lies on one of these domains, or below one. Pages judge it as the client does. */
export const isOnDomain = (address: string, domains: readonly string[]): boolean =>
  isEntitled(
    address,
    domains.flatMap((domain) => [domain, `*.${domain}`]),
  );
