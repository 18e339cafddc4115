import type { HostPage, Sender } from '@/shell';

/**
 * Frames inside pages that want to hear what is for their whole page, by their documents. Frames of other sites live in
 * processes of their own, where the page's top frame cannot pass anything on.
 */
const listening = new WeakMap<HostPage, Map<string, Sender>>();

export function addFrame(sender: Sender): void {
  const { page, frame } = sender;
  const frames = listening.get(page) ?? new Map<string, Sender>();
  listening.set(page, frames.set(frame.document, sender));
  sender.onGone(() => frames.delete(frame.document));
}

/** To the top frame and to every frame that listens. */
export function tellWholePage(page: HostPage, channel: string, ...args: unknown[]): void {
  page.send(channel, ...args);
  for (const frame of listening.get(page)?.values() ?? []) frame.reply(channel, ...args);
}
