// A browser takes a second or two to set up a new profile. Tests start with a copy of one that has been used once.
import { createHash } from 'node:crypto';
import { cpSync, existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { release, type } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { SYS_INFO_DATA } from '@/common/system/os/record';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { findBrowser } from '@/shell/browser/find';
import { lookOf } from '@/shell/browser/shellServer';
import { settings } from '@school/runtime';

/** Runs with different browsers can go on at the same time. */
const root = resolve('.local/test-profile', encodeURIComponent(process.env.CLIENT_BROWSER ?? ''));

/** How the demo school's client looks. A host that looks different has to update the profile when it starts. */
export const look = {
  title: settings.appTitle,
  icon: resolve('app/static', settings.icon),
  ground: settings.appLaunchColor,
};

/** This file keeps the browser's version, since asking the browser is slow. */
export const noteFile = join(root, 'engine.json');

/** The used profile. Its name changes with all that goes into it: browser, title, icon, and the code that makes it. */
function template(): string {
  const digest = createHash('sha256').update(lookOf({ name: 'profile', ...look }).stamp);
  const sources = readdirSync('src/shell/browser').map((name) => `src/shell/browser/${name}`);
  for (const file of ['src/shell/host.ts', ...sources]) digest.update(readFileSync(file));
  const { version } = findBrowser(process.env.CLIENT_BROWSER, noteFile);
  return join(root, `${version}-${digest.digest('hex').slice(0, 12)}`);
}

/** Makes the used profile, if there is none yet. Runs once before all roads. */
export async function setup(): Promise<void> {
  await mkdir(root, { recursive: true });
  const kept = template();
  if (existsSync(kept)) return;
  const fresh = `${kept}.${process.pid}`;
  // Loaded only here, since all roads need the rest of this file.
  const { BrowserHost } = await import('@/shell/host');
  const host = new BrowserHost();
  await host.prepare({
    name: 'profile',
    ...look,
    headless: true,
    dataDir: fresh,
    browser: process.env.CLIENT_BROWSER,
  });
  await host.start();
  await host.closeBrowser();
  await rename(join(fresh, 'appData/profile/browser'), kept).catch((error: unknown) => {
    // Another run may have made one at the same moment.
    if (!existsSync(kept)) throw error;
  });
  await rm(fresh, { recursive: true, force: true });
}

/** Copies the used profile and the browser's version for a client that has never been started. */
export function seedProfile(dataDir: string, name: string): void {
  const target = join(dataDir, 'appData', name);
  if (existsSync(join(target, 'browser'))) return;
  // Leaves out the locks, which name the process that has used the profile.
  const filter = (path: string): boolean => !basename(path).startsWith('Singleton');
  // `cp` of "node:fs/promises" takes five times as long.
  cpSync(template(), join(target, 'browser'), { recursive: true, filter });
  cpSync(noteFile, join(target, basename(noteFile)));
}

/**
 * Gives a client without a store one that knows the machine's hardware. At its first start, the client would ask for
 * it, which takes more of the processor than the rest of its code.
 */
export function seedStore(dataDir: string, runtime: RuntimeConfig): void {
  const { appName, appId, appOs, appVersion, appVersionCode } = runtime;
  const store = join(dataDir, 'appData', appName, 'config.json');
  if (existsSync(store)) return;
  const systemVersion = `${type()}${release()}`;
  const record = {
    ...SYS_INFO_DATA(),
    appName,
    appId,
    appOs,
    versionCode: appVersionCode,
    versionName: appVersion,
    VersionName: appVersion,
    systemVersion,
    systemVersionCode: release(),
    SystemInfo: { systemVersion },
    GpuInfo: 'none',
    deviceModle: 'none',
  };
  writeFileSync(store, JSON.stringify({ IS_SYS_INFO: record }));
}
