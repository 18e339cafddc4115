// The document of the client's windows is installed in the profile as an app, and that gives it its origin. All cookies
// and all page storage belong to this origin. If the browser has lost the app, it comes back under the same one.
import { randomBytes } from 'node:crypto';
import { readFileSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { complain } from '../faults';
import { writeWholeSync } from '../system/disk';
import { launch } from './launch';
import { HANGS_AFTER_MS } from './patience';
import { Pipe } from './pipe';
import { appsIn } from './profile';
import { SHELL_HOST } from './shellServer';
import type { LaunchOptions } from './switches';

export interface Identity {
  origin: string;
  /** Stands for the name and icon of the installed app. */
  stamp?: string;
  /** The version of the browser that could not change name and icon. */
  notUpdatedBy?: string;
  /** The browser opens no window of the app. */
  isLost?: true;
  /** The app was taken for lost, but the browser still had it. */
  wasThere?: true;
}

const noteIn = (profile: string): string => join(profile, 'identity.json');

/** Whether the app has been removed. The profile has no other app, so an empty folder for apps means that. */
function isRemoved(profile: string): boolean {
  try {
    return readdirSync(appsIn(profile)).length === 0;
  } catch {
    return false;
  }
}

/** Returns null for a profile that has never had the app. */
export function knownIdentity(profile: string): Identity | null {
  try {
    const identity = JSON.parse(readFileSync(noteIn(profile), 'utf8')) as Identity;
    return isRemoved(profile) ? { ...identity, isLost: true } : identity;
  } catch {
    return null;
  }
}

export const keepIdentity = (profile: string, identity: Identity): void =>
  writeWholeSync(noteIn(profile), JSON.stringify(identity));

/** After this the next start installs the app again. */
export function loseIdentity(profile: string): void {
  const identity = knownIdentity(profile);
  if (identity) keepIdentity(profile, { ...identity, isLost: true });
}

/** The browser has opened a window. If it opens none another time, the app gets a second chance again. */
export function trustIdentity(profile: string): void {
  const identity = knownIdentity(profile);
  if (identity?.wasThere) keepIdentity(profile, { ...identity, wasThere: undefined });
}

const LETTERS = 'abcdefghijklmnopqrstuvwxyz234567';
/** The last bytes of the address say that a server has the app, and not a signed file. */
const ON_SERVER = [0, 0, 2];

/** An app's address has 35 bytes, and each letter stands for five of their bits. */
export function newOrigin(): string {
  const bits = [...randomBytes(32), ...ON_SERVER].map((byte) => byte.toString(2).padStart(8, '0')).join('');
  return `isolated-app://${bits.replace(/.{5}/g, (five) => LETTERS[parseInt(five, 2)])}`;
}

/** Fails if the browser refuses the app. */
function installAs(pipe: Pipe, origin: string): Promise<'installed' | 'late'> {
  const late = pause(HANGS_AFTER_MS, 'late' as const, { ref: false });
  const from = { manifestId: `${origin}/`, installUrlOrBundleUrl: `http://${SHELL_HOST}/` };
  return Promise.race([pipe.send('PWA.install', from).then(() => 'installed' as const), late]);
}

/** Installs the app, if possible under its former origin, and returns what is known of it now. */
export async function installApp(
  pipe: Pipe,
  profile: string,
  known: Identity | null,
  fresh: Identity,
): Promise<Identity> {
  if (known) {
    const { origin } = known;
    const answer = await installAs(pipe, origin).catch(() => 'refused' as const);
    if (answer === 'installed') return { ...fresh, origin };
    // A slow browser tells nothing about the app, and may still open its window.
    if (answer === 'late') return { ...known, isLost: undefined };
    // The browser refuses an app that it still has. It may only have been too slow for a window. Under a new origin, all
    // that pages have stored would be gone. So only an app that opens no window again is replaced.
    if (!known.wasThere && !isRemoved(profile)) return { ...known, isLost: undefined, wasThere: true };
  }
  if ((await installAs(pipe, fresh.origin)) === 'installed') return fresh;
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

/** Even a busy machine needs less. */
const UPDATED_WITHIN_MS = 30_000;

/**
 * Makes the browser read name and icon of the installed app again. That is done by another browser process without a
 * display. On a display the page for it would open as a browser window.
 */
async function readAgain(options: LaunchOptions): Promise<void> {
  const pipe = new Pipe();
  const browser = launch(pipe, { ...options, settings: { ...options.settings, headless: true } });
  const late = pause(UPDATED_WITHIN_MS, undefined, { ref: false }).then(() => {
    throw new Error('the browser does not answer');
  });
  try {
    await Promise.race([pressUpdate(pipe).then(() => browser.close()), late]);
  } catch (error) {
    // While it updates an app, a browser does not close. Its profile stays sound if it is killed then.
    await browser.kill();
    throw error;
  }
}

async function pressUpdate(pipe: Pipe): Promise<void> {
  const { targetId } = await pipe.send('Target.createTarget', { url: 'chrome://iwa-dev/', newWindow: true });
  const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
  while (!pipe.closed) {
    const asked = pipe.send('Runtime.evaluate', { expression: UPDATE, awaitPromise: true }, sessionId);
    const outcome: unknown = (await asked.catch(() => null))?.result.value;
    if (typeof outcome === 'string') throw new Error(outcome);
    if (outcome) return;
    await pause(10);
  }
  throw new Error('the browser has ended');
}

/**
 * Gives the installed app its present name and icon. The client also works with the former ones, and older browsers do not
 * have the page that is needed. So after a failure, only another version of the browser tries again.
 */
export async function updateApp(identity: Identity, stamp: string, options: LaunchOptions): Promise<void> {
  const { profile, browser } = options;
  if (identity.stamp === stamp || identity.notUpdatedBy === browser.version) return;
  try {
    await readAgain(options);
    keepIdentity(profile, { origin: identity.origin, stamp });
  } catch (error) {
    complain(`The windows keep their former name and icon: ${(error as Error).message}`);
    keepIdentity(profile, { ...identity, notUpdatedBy: browser.version });
  }
}
