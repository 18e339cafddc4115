import { DOUBLE_CLICK_MS, IS_SECOND_HALF, PRESSED } from './inBrowser/protocol';
import type { Messages } from './messages';
import type { HostWindow } from './types';

/** How many pixels the two halves of a double click may lie apart. Fingers hit less exactly than a mouse. */
const REACH = 24;

/** Knows the last press in any window, so that the next window can tell whether a press is the rest of a double click. */
export function followPresses(messages: Messages): void {
  let last: { window: HostWindow; press: number[] } | undefined;
  messages.on(PRESSED, ({ window }, ...press) => (last = { window, press: press as number[] }));
  messages.handleSync(IS_SECOND_HALF, ({ window }, ...press) => {
    if (!last || last.window === window) return false;
    const [x, y, ms] = last.press.map((before, index) => Math.abs((press as number[])[index] - before));
    return x <= REACH && y <= REACH && ms <= DOUBLE_CLICK_MS;
  });
}
