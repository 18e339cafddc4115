import type { School } from '@school/server';
import { type Client, type ClientOptions, startClient } from '@test/support/client';
import { homeWindow } from '@test/support/home';

/** A machine with a lot to do takes its time for a room. */
const patience = 60_000;

/** A room that shows nothing ends in the error box. In a corner, where it is in no test's picture. */
const word = '<span style="position:fixed;right:0;bottom:0">.</span>';

export interface Room {
  client: Client;
  /** Number of the window. */
  window: number;
  /** Number of its own page. */
  page: number;
  /** Runs code in the room's own page. */
  run: (code: string) => Promise<unknown>;
  /** Creates a view over the page's API; answers its page's number when that has loaded. */
  view: (options: { name: string; [more: string]: unknown }) => Promise<number>;
}

/** The pupil enters a class whose pages, the views' included, have this body. */
export async function openRoom(
  school: School,
  body = '',
  options: Pick<ClientOptions, 'dataDir' | 'display'> = {},
): Promise<Room> {
  school.answer('/room', { body: `<!doctype html><title>Room</title>${body}${word}` });
  const client = await startClient({ school, ...options });
  const home = await homeWindow(client);
  const enter = JSON.stringify({ enter: school.url('course', '/room') });
  await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const { id, pageId } = await client.waitFor(
    async () => (await client.windows()).find(({ title, url }) => title === 'Room' && url.includes('/room')),
    patience,
  );
  const run = (code: string): Promise<unknown> => client.run(pageId, code);

  const view: Room['view'] = async (options) => {
    const url = school.url('course', '/room');
    const made = `ZI2Dodeve.bvManager.createBrowserView(${JSON.stringify({ url, ...options })})`;
    const bvId = (await run(`${made}.then(({ data }) => data.bvId)`)) as number;
    const isNamed = `window.ZI2Dodeve?.__browserViewName__ === ${JSON.stringify(options.name)}`;
    await client.waitFor(() => client.run(bvId, isNamed), patience);
    return bvId;
  };
  return { client, window: id, page: pageId, run, view };
}
