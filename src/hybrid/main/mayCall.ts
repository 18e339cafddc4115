import { host, type Sender } from '@/shell';
import { IpcLog } from '@/logger';
import type { Arguments, Checks, Entry, Message } from '../sharedIPC/contract';
import { kindOf } from './callers';

/** Whether the contract lets this page call; a refusal is logged. */
export function mayCall(name: string, sender: Sender, { from }: Entry): boolean {
  const kind = kindOf(sender);
  if (kind && (!from || from.includes(kind))) return true;
  IpcLog.warn(`${name}: refused`, sender.frame.origin);
  return false;
}

/** Whether the arguments are as the contract says; a refusal is logged, without them. */
export function areGood(name: string, args: readonly unknown[], checks: Checks): boolean {
  if (checks.every((check, index) => check(args[index]))) return true;
  IpcLog.warn(`${name}: wrong arguments`);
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
