// What the client's own requests to the school have in common: where they go, and how they say who asks.
import { isSchool, securely } from '@/config/schoolHosts';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host } from '@/shell';
import { inTurn } from '@/utils/inTurn';
import { checkHost, doubleCloudCore, hasDoubledSlash } from './cloudRules/core';
import { LOGIN_COOKIE } from './transport/login';

/** Name of a header, or of a query parameter, that tells the school's servers which client a request comes from. */
export const SOURCE_KEY = 'na__krv_source__';

export const sourceValue: string = runtimeConfig.appId;

/**
 * Returns the login's cookie text for an address of the school, and nothing for any other. If an answer to a page has
 * just changed the login, this waits until the browser has told the new one.
 */
export async function loginCookieFor(url: URL): Promise<string | undefined> {
  if (!isSchool(url)) return undefined;
  if (host.session.cookies.isReady()) await inTurn(LOGIN_COOKIE, async () => {});
  return memoryData.get(MemoryKey.cookie) || undefined;
}

/** Returns the address on the host that the cloud rules name. Without a rule, the address stays as it is. */
export function addressFor(url: string): string {
  const address = (hasDoubledSlash(url) && checkHost(url)) || url;
  return securely(doubleCloudCore._replaceRules(address) ?? address);
}
