// The document of the client's windows is installed in the profile as an app. The origin that it gets then is its
// identity: all cookies and page storage hang on it, so the app is installed anew only when the browser has lost it.
import { readFileSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { removalSync, writeWholeSync } from '../system/disk';
import { launch, type LaunchOptions } from './launch';
import { Pipe } from './pipe';

export interface Identity {
  origin: string;
  /** Of the name and icon that the installed app has. */
  stamp?: string;
}

const noteIn = (profile: string): string => join(profile, 'identity.json');

/** The profile holds no other app: when the browser keeps an empty folder for them, this one has been removed. */
function isRemoved(profile: string): boolean {
  try {
    return readdirSync(join(profile, 'Default', 'Web Applications', 'Manifest Resources')).length === 0;
  } catch {
    return false;
  }
}

/** Null for a profile without the app. */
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

/** The next start installs the app anew. */
export const forgetIdentity = (profile: string): void => rmSync(noteIn(profile), removalSync);

async function createHidden(pipe: Pipe, url: string, headless: boolean): Promise<string> {
  // Without a display the browser knows no hidden pages, and needs none.
  if (headless) return (await pipe.send('Target.createTarget', { url, newWindow: true })).targetId;
  const until = Date.now() + 5000;
  for (;;) {
    try {
      return (await pipe.send('Target.createTarget', { url, hidden: true })).targetId;
    } catch (error) {
      // Right after its start it does not grant them yet.
      if (Date.now() > until) throw error;
      await pause(15);
    }
  }
}

/** Works in one of the browser's own pages, and closes it. */
async function inOwnPage<T>(pipe: Pipe, targetId: string, work: (session: string) => Promise<T>): Promise<T> {
  try {
    return await work((await pipe.send('Target.attachToTarget', { targetId, flatten: true })).sessionId);
  } finally {
    pipe.tell('Target.closeTarget', { targetId });
  }
}

/** The origin of the app that is being installed. The browser's own page on installed apps tells it. */
export async function readOrigin(pipe: Pipe, headless: boolean): Promise<string> {
  const targetId = await createHidden(pipe, 'chrome://web-app-internals/', headless);
  return inOwnPage(pipe, targetId, (session) => findOrigin(pipe, session));
}

async function findOrigin(pipe: Pipe, sessionId: string, limitMs = 30_000): Promise<string> {
  const until = Date.now() + limitMs;
  const expression = 'document.querySelector("web-app-internals-app")?.shadowRoot?.textContent ?? ""';
  while (Date.now() < until) {
    const answer = await pipe
      .send('Runtime.evaluate', { expression, returnByValue: true }, sessionId)
      .catch(() => null);
    const text = String(answer?.result.value ?? '');
    const origin = /"manifest_id": "(isolated-app:\/\/[a-z0-9]+)/.exec(text)?.[1];
    if (origin) return origin;
    // A page that is filled already was read before the installation ended.
    if (text.length > 200) await pipe.send('Page.reload', {}, sessionId).catch(() => null);
    await pause(10);
  }
  throw new Error('The browser did not take the document of the client’s windows.');
}

const UPDATE_LIMIT_MS = 15_000;

/** Presses "update" in the browser's page on apps of this kind. False: page or app are not there yet; a text: why not. */
const UPDATE = `(async () => {
  if (location.protocol === 'about:' || document.readyState !== 'complete') return false;
  const { handler } = document.querySelector('iwa-dev-app').browserProxy_;
  const { apps } = await handler.getInstalledAppsInfo();
  for (const { appId } of apps) await handler.updateDevProxyInstalledApp(appId);
  return apps.length > 0;
})().catch((error) => error.message)`;

/**
 * Has the browser read name and icon of the installed app again. In a run of its own, without a display: there its page
 * would stand on the screen as a whole browser window, since a hidden page is granted only beside another one.
 */
export async function updateApp(options: LaunchOptions): Promise<void> {
  const pipe = new Pipe();
  const browser = launch(pipe, { ...options, settings: { ...options.settings, headless: true } });
  try {
    await pressUpdate(pipe);
  } finally {
    await browser.close();
  }
}

async function pressUpdate(pipe: Pipe): Promise<void> {
  const targetId = await createHidden(pipe, 'chrome://iwa-dev/', true);
  await inOwnPage(pipe, targetId, async (session) => {
    const late = pause(UPDATE_LIMIT_MS, 'late' as const, { ref: false });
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
