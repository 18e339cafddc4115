import type { HostPage } from '@/host/shell';

/** An address of the web, as against a path or a file's address. */
export const isWebAddress = (url: string): boolean => /^https?:\/\//i.test(url);

/** Opens an address of the web, a file's address or a local path. */
export async function open(page: HostPage, url: string): Promise<void> {
  await (isWebAddress(url) ? page.load(url) : page.loadFile(url));
}
