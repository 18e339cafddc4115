import { trackLogInfo } from '../detail/actions';
import type { LogInfo } from '../detail/records';

const wholeSeconds = (time = 0): number => (Number.isFinite(time) ? Math.trunc(time) : 0);

/** `record` is a tracking event as JSON text, from the page's address. If it cannot be read, nothing is sent. */
export function trackWatched(record: unknown, position?: number, duration?: number): void {
  if (typeof record !== 'string') return;
  let logInfo: LogInfo | null;
  try {
    logInfo = JSON.parse(record) as LogInfo | null;
  } catch (error) {
    return console.warn('lmStatloginfo', error);
  }
  trackLogInfo(logInfo, { duration: wholeSeconds(position), 'duration-total': wholeSeconds(duration) });
}
