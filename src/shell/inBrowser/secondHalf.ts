// Children double-click everything. If the first half closes a window, the second one would hit whatever the next window
// has in that place. The browser takes it for a new click there, because it counts the clicks of each window anew.
import type { PageMessenger } from '../types';
import { DOUBLE_CLICK_MS, IS_SECOND_HALF, PRESSED } from './protocol';

const EVENTS = ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const;

/** Tells the client of each press, and drops one that began in another window. */
export function dropSecondHalves(client: PageMessenger): void {
  /** When this document came into sight. Only right after that it can get a click that was meant for another window. */
  let seenAt = 0;
  let isDropped = false;
  const seen = (): void => void (seenAt = performance.now());
  addEventListener('visibilitychange', seen);
  // On some desktops, a hidden window only lies behind the others.
  addEventListener('focus', seen);

  const take = (event: MouseEvent): void => {
    // The keyboard and scripts click without a press.
    if (!event.isTrusted || (event.type === 'click' && event.detail === 0)) return;
    if (event.type === 'pointerdown') {
      const press = [event.screenX, event.screenY, performance.timeOrigin + event.timeStamp];
      const isNew = event.timeStamp - seenAt < DOUBLE_CLICK_MS;
      isDropped = isNew && client.callSync(IS_SECOND_HALF, ...press) === true;
      if (!isDropped) client.send(PRESSED, ...press);
    }
    if (!isDropped) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const name of EVENTS) addEventListener(name, take, true);
}
