import type { Sender } from '@/shell';

/**
 * Returns a function that sends reports to a page as long as it exists. For work that is useful even without the page,
 * such as a download into the cache: afterwards the work keeps nothing of the page in memory.
 */
export function streamTo(sender: Sender, channel: string): (report: unknown) => void {
  let listener: Sender | undefined = sender;
  sender.onGone(() => (listener = undefined));
  return (report) => listener?.reply(channel, report);
}
