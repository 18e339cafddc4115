/** Where pages find the files of this machine. */
export const LOCAL_ORIGIN = 'https://client.invalid';

const isWindowsPath = (path: string): boolean => /^[a-z]:[\\/]|^\\\\/i.test(path);

/**
 * The address under which a page loads a file, given as an absolute path or a "file:" address: pages can open neither.
 * Everything else stays as it is. The client answers only for the folders that it serves.
 */
export function localAddress(source: string): string {
  if (/^file:/i.test(source)) {
    const { host, pathname, search, hash } = new URL(source);
    return `${LOCAL_ORIGIN}${host && `//${host}`}${pathname}${search}${hash}`;
  }
  const path = isWindowsPath(source) ? source.replaceAll('\\', '/') : source;
  // With two slashes in front it is an address without its scheme.
  if (!isWindowsPath(source) && !/^\/(?!\/)/.test(source)) return source;
  return `${LOCAL_ORIGIN}/${path.replace(/^\//, '').split('/').map(encodeURIComponent).join('/')}`;
}
