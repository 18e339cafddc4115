import { securely } from '@/config';
import { checkHost, hasDoubledSlash } from './cloudRules/address';
import { doubleCloudCore } from './cloudRules/core';

/** Where a request of the client's own is sent: to the host that the cloud rules name, else to the address as it is. */
export function addressFor(url: string): string {
  const address = (hasDoubledSlash(url) && checkHost(url)) || url;
  return securely(doubleCloudCore._replaceRules(address) ?? address);
}
