import type { HostPage, Sender } from '@/shell';

/**
 * Frames that get all messages to their page, by their documents. Frames of other sites run in processes of their own,
 * and the top frame cannot pass messages on to them.
 */
const listening = new WeakMap<HostPage, Map<string, Sender>>();

export function addFrame(sender: Sender): void {
  const { page, frame } = sender;
  const frames = listening.get(page) ?? new Map<string, Sender>();
  listening.set(page, frames.set(frame.document, sender));
  sender.onGone(() => frames.delete(frame.document));
}

/** Sends to the top frame and to every frame that listens. */
export function tellWholePage(page: HostPage, channel: string, ...args: unknown[]): void {
  page.send(channel, ...args);
  for (const frame of listening.get(page)?.values() ?? []) frame.reply(channel, ...args);
}
