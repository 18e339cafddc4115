import { cp } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { HostWindow } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import { openHost } from '@test/support/host';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 120_000 });

async function openWindow(host: BrowserHost): Promise<HostWindow> {
  const window = host.windows.create({ page: { hosts: ['www.school.test'] } });
  await window.page.load('https://www.school.test/');
  return window;
}

test('the latest cookies are on the disk before the browser is asked to end', async () => {
  const [dataDir, later] = [await testFolder(), await testFolder()];
  const host = await openHost({}, { dataDir });
  const window = await openWindow(host);
  await window.page.run(`document.cookie = 'kept=1; max-age=3600'`);
  const [url, wide] = ['https://www.school.test/', { name: 'wide', value: '1' }];
  await host.session.cookies.set({ ...wide, url, domain: '.school.test' });
  expect(await host.session.cookies.get({ url, name: 'wide' })).toMatchObject([wide]);
  await host.session.cookies.remove(url, 'wide');
  window.close();
  await vi.waitUntil(() => host['frames'].ahead(), { timeout: 60_000 });
  // On a slow disk the browser ends before it has written anything.
  const browser = host['browser']!;
  browser.close = async () => void (await browser.kill());
  await host.closeBrowser();

  const filter = (path: string): boolean => !basename(path).startsWith('Singleton');
  const [profile, copy] = [dataDir, later].map((folder) => join(folder, 'appData/test/browser'));
  await cp(profile, copy, { recursive: true, filter });
  const next = await openWindow(await openHost({}, { dataDir: later }));
  expect(await next.page.run('document.cookie')).toBe('kept=1');
});
