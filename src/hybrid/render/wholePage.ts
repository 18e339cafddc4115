import type { PrivateMessenger } from '../sharedIPC/privateChannels';

let hears = window.top === window;

/**
 * The number with which a frame begins to count its questions. The frames of a page hear each other's answers, so they
 * must not use the same numbers.
 */
export const firstKey = hears ? 0 : Math.floor(Math.random() * 2 ** 40);

/** Makes this frame hear what the client sends to the whole page. The top frame always hears it. */
export function hearWholePage(client: PrivateMessenger): void {
  if (hears) return;
  hears = true;
  client.send('pageObject/frameListens');
}
