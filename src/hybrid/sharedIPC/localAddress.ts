import { LOCAL_HOST } from '@/shell/addresses/hosts';

/** Where pages find the files of this machine. */
export const LOCAL_ORIGIN = `https://${LOCAL_HOST}`;

const isWindowsPath = (path: string): boolean => /^[a-z]:[\\/]|^\\\\/i.test(path);

/**
 * Turns an absolute path or a "file:" address, which pages cannot open, into an address that they can load. Everything
 * else stays as it is. The client answers only for the folders that it serves.
 */
export function localAddress(source: string): string {
  if (/^file:/i.test(source)) {
    const { host, pathname, search, hash } = new URL(source);
    return `${LOCAL_ORIGIN}${host && `//${host}`}${pathname}${search}${hash}`;
  }
  const path = isWindowsPath(source) ? source.replaceAll('\\', '/') : source;
  // Two slashes begin an address without a scheme.
  if (!isWindowsPath(source) && !/^\/(?!\/)/.test(source)) return source;
  return `${LOCAL_ORIGIN}/${path.replace(/^\//, '').split('/').map(encodeURIComponent).join('/')}`;
}
