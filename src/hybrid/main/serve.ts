// Opens channels of the contract. What the contract refuses reaches no handler.
import { logRefusal, mayCall } from '@/common/application/mayCall';
import { host, type HostMessages, type Sender } from '@/shell';
import type { Arguments, Checks, Message } from '../sharedIPC/contract';
import type { PrivateChannel, PrivateHandlers } from '../sharedIPC/privateChannels';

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
