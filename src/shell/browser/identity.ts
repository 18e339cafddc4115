// The document of the client's windows is installed in the profile as an app, and that gives it its origin. All cookies
// and all page storage belong to this origin, so the app is installed again only if the browser has lost it.
import { readFileSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { removalSync, writeWholeSync } from '../system/disk';
import { launch, type LaunchOptions } from './launch';
import { HANGS_AFTER_MS } from './patience';
import { Pipe } from './pipe';

export interface Identity {
  origin: string;
  /** Stands for the name and icon of the installed app. */
  stamp?: string;
}

const noteIn = (profile: string): string => join(profile, 'identity.json');

/** Whether the app has been removed. The profile has no other app, so an empty folder for apps means that. */
function isRemoved(profile: string): boolean {
  try {
    return readdirSync(join(profile, 'Default', 'Web Applications', 'Manifest Resources')).length === 0;
  } catch {
    return false;
  }
}

/** Returns null for a profile without the app. */
export function knownIdentity(profile: string): Identity | null {
  if (isRemoved(profile)) return null;
  try {
    return JSON.parse(readFileSync(noteIn(profile), 'utf8')) as Identity;
  } catch {
    return null;
  }
}

export const keepIdentity = (profile: string, identity: Identity): void =>
  writeWholeSync(noteIn(profile), JSON.stringify(identity));

/** After this the next start installs the app again. */
export const forgetIdentity = (profile: string): void => rmSync(noteIn(profile), removalSync);

async function createHidden(pipe: Pipe, url: string, headless: boolean): Promise<string> {
  // Without a display the browser has no hidden pages, and does not need them.
  if (headless) return (await pipe.send('Target.createTarget', { url, newWindow: true })).targetId;
  const until = performance.now() + HANGS_AFTER_MS;
  for (;;) {
    try {
      return (await pipe.send('Target.createTarget', { url, hidden: true })).targetId;
    } catch (error) {
      // Right after its start the browser does not allow hidden pages yet.
      if (performance.now() > until) throw error;
      await pause(15);
    }
  }
}

/** Runs `work` in one of the browser's own pages, and then closes that page. */
async function inOwnPage<T>(pipe: Pipe, targetId: string, work: (session: string) => Promise<T>): Promise<T> {
  try {
    return await work((await pipe.send('Target.attachToTarget', { targetId, flatten: true })).sessionId);
  } finally {
    pipe.tell('Target.closeTarget', { targetId });
  }
}

/** Reads the origin of the app that is being installed from the browser's own page about such apps. */
export async function readOrigin(pipe: Pipe, headless: boolean): Promise<string> {
  const targetId = await createHidden(pipe, 'chrome://web-app-internals/', headless);
  return inOwnPage(pipe, targetId, (session) => findOrigin(pipe, session));
}

async function findOrigin(pipe: Pipe, sessionId: string): Promise<string> {
  const until = performance.now() + HANGS_AFTER_MS;
  const expression = 'document.querySelector("web-app-internals-app")?.shadowRoot?.textContent ?? ""';
  while (performance.now() < until) {
    const answer = await pipe
      .send('Runtime.evaluate', { expression, returnByValue: true }, sessionId)
      .catch(() => null);
    const text = String(answer?.result.value ?? '');
    const origin = /"manifest_id": "(isolated-app:\/\/[a-z0-9]+)/.exec(text)?.[1];
    if (origin) return origin;
    // The page has its content already, but that is from before the installation ended.
    if (text.length > 200) await pipe.send('Page.reload', {}, sessionId).catch(() => null);
    await pause(10);
  }
  throw new Error('The browser did not take the document of the client’s windows.');
}

/** Presses "update" in the browser's page about such apps. Gives false until it can, and a text if it fails. */
const UPDATE = `(async () => {
  if (location.protocol === 'about:' || document.readyState !== 'complete') return false;
  const { handler } = document.querySelector('iwa-dev-app').browserProxy_;
  const { apps } = await handler.getInstalledAppsInfo();
  for (const { appId } of apps) await handler.updateDevProxyInstalledApp(appId);
  return apps.length > 0;
})().catch((error) => error.message)`;

/**
 * Makes the browser read name and icon of the installed app again. That is done by another browser process without a
 * display. On a display the page for it would open as a browser window, since the browser allows a hidden page only
 * beside another one.
 */
export async function updateApp(options: LaunchOptions): Promise<void> {
  const pipe = new Pipe();
  const browser = launch(pipe, { ...options, settings: { ...options.settings, headless: true } });
  try {
    await pressUpdate(pipe);
  } catch (error) {
    // While it updates an app, a browser does not close. Its profile stays sound if it is killed then.
    await browser.kill();
    throw error;
  }
  await browser.close();
}

async function pressUpdate(pipe: Pipe): Promise<void> {
  const targetId = await createHidden(pipe, 'chrome://iwa-dev/', true);
  await inOwnPage(pipe, targetId, async (session) => {
    const late = pause(HANGS_AFTER_MS, 'late' as const, { ref: false });
    for (;;) {
      const asked = pipe.send('Runtime.evaluate', { expression: UPDATE, awaitPromise: true }, session);
      const answer = await Promise.race([late, asked.catch(() => null)]);
      if (answer === 'late') throw new Error('the browser does not answer');
      const outcome: unknown = answer?.result.value;
      if (typeof outcome === 'string') throw new Error(outcome);
      if (outcome) return;
      await pause(10);
    }
  });
}
