import type { PageMessenger } from '../sharedIPC/messenger';
import { PageObjectChannel } from '../sharedIPC/pageObject';

let hears = window.top === window;

/** From now on this frame hears what the client says to the whole page; the top frame always does. */
export function hearWholePage(client: PageMessenger): void {
  if (hears) return;
  hears = true;
  client.send(PageObjectChannel.FRAME_LISTENS);
}
