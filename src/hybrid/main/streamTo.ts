import type { Sender } from '@/shell';

/**
 * For work that is of use without the page that has asked for it, as a download is to the cache: the reports go to that
 * page while it is there, and then the work holds on to nothing of it.
 */
export function streamTo(sender: Sender, channel: string): (report: unknown) => void {
  let listener: Sender | undefined = sender;
  sender.onGone(() => (listener = undefined));
  return (report) => listener?.reply(channel, report);
}
