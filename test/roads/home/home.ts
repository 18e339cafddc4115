import { join } from 'node:path';
import type { Client } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';

/** A start is a matter of a second or two, unless the machine has a lot to do. */
export const patience = 60_000;

/** Below it lies what the client keeps for the pupil. */
export const ownFolder = ({ dataDir }: Pick<Client, 'dataDir'>): string => join(dataDir, 'appData/korvani');
export const localFolder = (client: Pick<Client, 'dataDir'>): string => join(ownFolder(client), 'DivoDadeviv');

/** The home window, shown, with a page whose address has this part. */
export const homeWindow = (client: Client, part = '/home'): Promise<WindowInfo> =>
  client.waitFor(
    async () => (await client.windows()).find(({ url, visible, title }) => visible && title && url.includes(part)),
    patience,
  );

/** Calls the client from a page, and gives the payload of the reply. */
export async function ask(client: Client, page: number, reply: string, ...call: unknown[]): Promise<unknown> {
  const answer = `new Promise((done) => {
    const hear = (payload) => {
      KCefClient.removeEventListener('${reply}', hear);
      done(payload);
    };
    KCefClient.addEventListener('${reply}', hear);
    KCefClient.invokeMethod(...${JSON.stringify(call)});
  })`;
  return client.run(page, answer);
}
