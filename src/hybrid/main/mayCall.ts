import { sep } from 'node:path';
import { STATIC_PATH } from '@/config/paths';
import { isPageOfSchool } from '@/config/schoolHosts';
import { host, type HostMessages, type Sender } from '@/shell';
import { IpcLog } from '@/logger';
import type { Arguments, Checks, Entry, Message, PageKind } from '../sharedIPC/contract';
import type { PrivateChannel, PrivateHandlers } from '../sharedIPC/privateChannels';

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

/** Whether the contract lets this page call; a refusal is logged. */
export function mayCall(name: string, sender: Sender, { from }: Entry): boolean {
  const kind = kindOf(sender);
  if (kind && (!from || from.includes(kind))) return true;
  logRefusal(`${name}: refused`, sender.frame.origin);
  return false;
}

/** Whether the arguments are as the contract says; a refusal is logged, without them. */
export function areGood(name: string, args: readonly unknown[], checks: Checks): boolean {
  if (checks.every((check, index) => check(args[index]))) return true;
  logRefusal(`${name}: wrong arguments`);
  return false;
}

/** Hears a one-way message of the contract. */
export function onMessage<Args extends Checks>(
  channel: string,
  entry: Message & { readonly args: Args },
  listener: (sender: Sender, ...args: Arguments<Args>) => void,
): void {
  host.messages.on(channel, (sender, ...args) => {
    if (mayCall(channel, sender, entry) && areGood(channel, args, entry.args))
      listener(sender, ...(args as Arguments<Args>));
  });
}

type Handler = (sender: Sender, ...args: unknown[]) => unknown;

/** Opens the private channels of a table. What the contract refuses is not done, and fails for a page that waits. */
export function servePrivate<Channels extends Readonly<Record<string, PrivateChannel>>>(
  channels: Channels,
  handlers: PrivateHandlers<Sender, Channels>,
  messages: HostMessages = host.messages,
): void {
  for (const [name, handler] of Object.entries<Handler>(handlers as Record<string, Handler>)) {
    const channel: PrivateChannel = channels[name];
    const { told, asked, sync } = channel;
    const fault = (sender: Sender, args: unknown[]): string | undefined => {
      if (!mayCall(name, sender, channel)) return 'refused';
      return areGood(name, args, told ?? asked ?? sync ?? []) ? undefined : 'wrong arguments';
    };
    const answer: Handler = (sender, ...args) => {
      const reason = fault(sender, args);
      if (reason) throw new Error(`${name}: ${reason}`);
      return handler(sender, ...args);
    };
    if (sync) messages.handleSync(name, answer);
    else if (asked) messages.handle(name, answer);
    else messages.on(name, (sender, ...args) => void (fault(sender, args) ?? handler(sender, ...args)));
  }
}
