// What the client's own requests to the school have in common: where they go, and how they say who asks.
import { isSchool, securely } from '@/config/schoolHosts';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { checkHost, doubleCloudCore, hasDoubledSlash } from './cloudRules/core';

/** Name of a header, or of a query parameter, that tells the school's servers which client a request comes from. */
export const SOURCE_KEY = 'na__krv_source__';

export const sourceValue: string = runtimeConfig.appId;

/** Returns the login's cookie text for an address of the school, and nothing for any other. */
export const loginCookieFor = (url: URL): string | undefined =>
  (isSchool(url) && memoryData.get(MemoryKey.cookie)) || undefined;

/** Returns the address on the host that the cloud rules name. Without a rule, the address stays as it is. */
export function addressFor(url: string): string {
  const address = (hasDoubledSlash(url) && checkHost(url)) || url;
  return securely(doubleCloudCore._replaceRules(address) ?? address);
}
