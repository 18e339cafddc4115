import type { HostPage } from '@/shell';

/** What follows the path of a local page. Web addresses contain it themselves. */
export interface LoadOptions {
  search?: string;
  hash?: string;
}

/** Returns whether this is a web address, and not a path or the address of a file. */
export const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url);

/** Opens a web address, the address of a file, or a local path. */
export const open = async (page: HostPage, url: string, options?: LoadOptions): Promise<void> =>
  beginToOpen(page, url, options);

/** Does the same for callers that do not wait for the load. Throws at once for a file that pages may not read. */
export function beginToOpen(page: HostPage, url: string, { search = '', hash = '' }: LoadOptions = {}): Promise<void> {
  if (isWebAddress(url)) return page.load(url);
  return page.loadFile(url, { search: hash ? `${search}#${hash.replace(/^#/, '')}` : search });
}
