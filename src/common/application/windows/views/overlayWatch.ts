// An overlay view takes every click, so the client itself looks whether its page is still able to close it.
import type { HostPage } from '@/shell';

/** An overlay's page that takes longer has missed its moment. */
const LOAD_SECONDS = 15;
const ANSWER_SECONDS = 8;

/**
 * The browser tells of no hang in a page that is driven from outside, so the page is asked again and again. Seconds are
 * counted, not measured: a machine that has slept has not waited.
 */
function whenSilent(page: HostPage, failed: (reason: string) => void): void {
  let hasLoaded = false;
  let waited = 0;
  function answered(): void {
    hasLoaded = true;
    waited = 0;
  }
  const timer = setInterval(() => {
    if (page.isDestroyed()) return clearInterval(timer);
    // It runs once the page has loaded. A refusal comes from a page that is changing its document, or has ended.
    if (waited++ === 0) page.run('0').then(answered, answered);
    if (waited >= (hasLoaded ? ANSWER_SECONDS : LOAD_SECONDS)) failed(hasLoaded ? 'unresponsive' : 'load-timeout');
  }, 1000).unref();
  page.on('load-finished', answered);
}

/** Tells of an overlay view whose page has crashed, hangs, does not load, or has lost the opener that it needs. */
export function whenOverlayFails(page: HostPage, opener: HostPage | undefined, failed: (reason: string) => void): void {
  whenSilent(page, failed);
  page.on('load-failed', ({ isMainFrame }) => isMainFrame && failed('load-failed'));
  page.on('gone', () => failed('gone'));
  if (!opener) return;
  for (const event of ['new-document', 'gone', 'destroyed'] as const) {
    const stop = opener.on(event, () => failed(`opener ${event}`));
    page.once('destroyed', stop);
  }
}
