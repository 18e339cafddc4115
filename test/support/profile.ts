// A browser takes a second or two to set up a new profile. Tests start with a copy of one that has been used once.
import { cp, mkdir, rename, rm } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { browserVersion, findBrowser } from '@/shell/browser/find';
import { BrowserHost } from '@/shell/host';

const root = resolve('.local/test-profile');

function template(): string {
  const note = join(root, 'engine.json');
  return join(root, browserVersion(findBrowser(process.env.CLIENT_BROWSER), note));
}

/** Before the first road. */
export async function setup(): Promise<void> {
  await mkdir(root, { recursive: true });
  const kept = template();
  if (existsSync(kept)) return;
  const fresh = `${kept}.${process.pid}`;
  const host = new BrowserHost();
  await host.prepare({ name: 'profile', headless: true, dataDir: fresh, browser: process.env.CLIENT_BROWSER });
  await host.start();
  await host.closeBrowser();
  await rename(join(fresh, 'appData/profile/browser'), kept);
  await rm(fresh, { recursive: true, force: true });
}

/** Gives a client that has not started yet the used profile. */
export async function seedProfile(dataDir: string, name: string): Promise<void> {
  const target = join(dataDir, 'appData', name, 'browser');
  // A lock names the process that used the profile; it is no part of it.
  const filter = (path: string): boolean => !basename(path).startsWith('Singleton');
  if (!existsSync(target)) await cp(template(), target, { recursive: true, filter });
}
