import type { Client } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';

/** A start is a matter of a second or two, unless the machine has a lot to do. */
const patience = 60_000;

/** The home window, once its page is there. From the moment it is made the client hears what pages ask. */
export const homeWindow = (client: Client): Promise<WindowInfo> =>
  client.waitFor(
    async () => (await client.windows()).find(({ url, title }) => title && url.includes('/home')),
    patience,
  );

/** A further window of the first generation. */
export async function openWindow(client: Client, url: string): Promise<WindowInfo> {
  await homeWindow(client);
  return client.do('open', { url }, patience);
}
