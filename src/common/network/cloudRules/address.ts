import { DoubleCloudLog } from '@/logger';
import { getDomain } from '@/utils';

/**
 * The address as it is parsed; a doubled slash at the beginning of its path becomes one. Nothing for an empty address,
 * an error for one that does not parse.
 */
export function checkHost(url: string): string | undefined {
  if (!url) {
    DoubleCloudLog.info('checkHost 地址为空');
    return undefined;
  }
  const { href, origin, pathname, search, hash } = new URL(url);
  if (!/^https?:/.test(url)) return href;
  return origin + pathname.replace(/^\/\//, '/') + search + hash;
}

/** Whether an address may have a doubled slash besides the one behind its scheme. */
export const hasDoubledSlash = (url: string): boolean => url.includes('http') && url.split('//').length > 2;

/** The address on another host. The host's name is left alone where it occurs in the scheme. */
export function replaceDomain(url: string, domain: string): string {
  const host = getDomain(url);
  const at = host ? url.indexOf(host, url.indexOf('//') + 2) : -1;
  return (at < 0 ? url : url.slice(0, at) + domain.trim() + url.slice(at + host.length)).trim();
}
