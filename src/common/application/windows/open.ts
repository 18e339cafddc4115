import type { HostPage } from '@/shell';

/** What follows the path of a local page; addresses of the web hold it themselves. */
export interface LoadOptions {
  search?: string;
  hash?: string;
}

/** An address of the web, as against a path or a file's address. */
export const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url);

/** Opens an address of the web, a file's address or a local path. */
export const open = async (page: HostPage, url: string, options?: LoadOptions): Promise<void> =>
  beginToOpen(page, url, options);

/** The same for callers that do not wait for the load: a file that pages may not read throws at once. */
export function beginToOpen(page: HostPage, url: string, { search = '', hash = '' }: LoadOptions = {}): Promise<void> {
  if (isWebAddress(url)) return page.load(url);
  return page.loadFile(url, { search: hash ? `${search}#${hash.replace(/^#/, '')}` : search });
}
