// The web-view host without the rest of the client, in the test's own process, with a real browser.
import { onTestFinished } from 'vitest';
import type { HostSettings } from '@/shell';
import { BrowserHost } from '@/shell/host';
import { look, seedProfile } from './profile';
import { pageFaults, testFolder } from './tracks';

/** The content of pages by their addresses. All others are empty. */
export type Pages = Record<string, string>;

export async function openHost(pages: Pages = {}, settings: Partial<HostSettings> = {}): Promise<BrowserHost> {
  const host = new BrowserHost();
  onTestFinished(() => host.closeBrowser());
  // Tests may close all windows without ending the host.
  host.app.on('window-all-closed', () => {});
  host.remote.onFault((fault) => pageFaults.push(fault));
  const dataDir = settings.dataDir ?? (await testFolder());
  seedProfile(dataDir, 'test');
  const isFirst = await host.prepare({
    name: 'test',
    ...look,
    headless: true,
    browser: process.env.CLIENT_BROWSER,
    ...settings,
    dataDir,
  });
  if (!isFirst) throw new Error('another host has the folder');
  host.session.onRequest(({ url }) => ({
    respond: { status: 200, headers: { 'content-type': 'text/html; charset=utf-8' }, body: pages[url] ?? '' },
  }));
  await host.start();
  return host;
}

export const plain = (colour: string): string => `<!doctype html><body style="margin:0;background:${colour}">`;
