import type { PrivateMessenger } from '../sharedIPC/privateChannels';

let hears = window.top === window;

/**
 * From where a frame counts what it asks. The frames of a page share its number and hear each other's answers, which must
 * not bear the same count.
 */
export const firstKey = hears ? 0 : Math.floor(Math.random() * 2 ** 40);

/** From now on this frame hears what the client says to the whole page; the top frame always does. */
export function hearWholePage(client: PrivateMessenger): void {
  if (hears) return;
  hears = true;
  client.send('pageObject/frameListens');
}
