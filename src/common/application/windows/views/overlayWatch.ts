// An overlay view takes every click, so the client itself looks whether its page is still able to close it.
import type { HostPage } from '@/shell';

/** An overlay's page that takes longer has missed its moment. */
const LOAD_MS = 15_000;

/** Tells of an overlay view whose page has crashed, hangs, does not load, or has lost the opener that it needs. */
export function whenOverlayFails(page: HostPage, opener: HostPage | undefined, failed: (reason: string) => void): void {
  const late = setTimeout(() => failed('load-timeout'), LOAD_MS).unref();
  for (const event of ['load-finished', 'destroyed'] as const) page.once(event, () => clearTimeout(late));
  page.on('load-failed', ({ isMainFrame }) => isMainFrame && failed('load-failed'));
  page.on('unresponsive', () => {
    // The browser gives later overlays of the same origin the same process: they would hang with it.
    page.endProcess();
    failed('unresponsive');
  });
  page.on('gone', () => failed('gone'));
  if (!opener) return;
  for (const event of ['new-document', 'gone', 'destroyed'] as const) {
    const stop = opener.on(event, () => failed(`opener ${event}`));
    page.once('destroyed', stop);
  }
}
