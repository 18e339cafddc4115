// Which documents may call the client. All messages of pages pass through here before anything is done for them.
import { sep } from 'node:path';
import { STATIC_PATH } from '@/config/paths';
import { isPageOfSchool } from '@/config/schoolHosts';
import { IpcLog } from '@/logger';
import { host, type HostMessages, type Sender, type Unsubscribe } from '@/shell';

/**
 * Built-in pages, course-ware that the client has unpacked, and pages of the school's hosts. No others are heard. The
 * host knows the first two by their origin alone, as its kind "own".
 */
export type PageKind = 'builtin' | 'courseware' | 'school';

/** What kind of page asks, as the browser knows it; null for one that has no business here. */
export function kindOf({ frame, mayCall }: Sender): PageKind | null {
  if (!mayCall) return null;
  if (host.session.isLocal(`${frame.origin}/`)) {
    const file = host.session.filePath(frame.url);
    return file?.startsWith(STATIC_PATH + sep) ? 'builtin' : 'courseware';
  }
  return isPageOfSchool(frame.origin) ? 'school' : null;
}

const MINUTE_MS = 60_000;
const MOST_IN_A_MINUTE = 500;

/** The refusals that this minute's lines tell of. */
const logged = new Set<string>();

/** Logs the same refusal only once in a minute, so that a page that calls again and again cannot fill the log. */
export function logRefusal(what: string, ...details: unknown[]): void {
  if (logged.has(what) || logged.size === MOST_IN_A_MINUTE) return;
  if (logged.size === 0) setTimeout(() => logged.clear(), MINUTE_MS).unref();
  logged.add(what);
  IpcLog.warn(what, ...details);
}

/** Whether this page may call. `from` names the kinds of pages that may; all of them if absent. A refusal is logged. */
export function mayCall(name: string, sender: Sender, { from }: { readonly from?: readonly PageKind[] } = {}): boolean {
  const kind = kindOf(sender);
  if (kind && (!from || from.includes(kind))) return true;
  logRefusal(`${name}: refused`, sender.frame.origin);
  return false;
}

/** Hears a one-way message that has no row in the contract of the page API. */
export const hear = (
  channel: string,
  listener: (sender: Sender, ...args: unknown[]) => void,
  messages: Pick<HostMessages, 'on'> = host.messages,
): Unsubscribe =>
  messages.on(channel, (sender, ...args) => {
    if (mayCall(channel, sender)) listener(sender, ...args);
  });
