// What the client makes of a browser that does not start.
import { isInUse } from './earlier';
import { BrowserNeeded, NoBrowser, noteRefusal } from './find';
import type { LastBrowser } from './lastBrowser';
import type { Browser } from './launch';

/** Notes why the browser at `path` has ended before its first answer, and returns the error for the person. */
export async function judgeEnd(
  browser: Browser,
  path: string,
  last: LastBrowser,
  profile: string,
  hasProfile: boolean,
): Promise<NoBrowser> {
  const faults = await browser.lastFaults();
  if (browser.isRefusing()) return noteRefusal(last, 'RemoteDebuggingAllowed');
  // Somebody has opened the profile without the client.
  if (isInUse(profile))
    return new NoBrowser('A browser uses the data of the client: close all windows of that browser.');
  // Otherwise somebody who installs another browser would get this one again and again. A browser that has made the
  // profile keeps it: this start may have failed for want of a display, and another browser could lose the logins.
  if (!hasProfile) last.judge('fails');
  // The usual reason is that there is no display.
  const fault = browser.isSilent() ? 'gives no answer' : 'has ended as it started';
  return faults
    ? new NoBrowser(`"${path}" ${fault}: ${faults}`)
    : new BrowserNeeded(`"${path}" ${fault}: install another Chromium.`);
}

/** Notes that the browser at `path` does not install the client's document, and returns the error for the person. */
export function judgeInstallation({ message }: Error, path: string, last: LastBrowser): NoBrowser {
  last.judge('fails');
  return new BrowserNeeded(`"${path}" cannot show the client (${message}). Install another Chromium.`);
}
