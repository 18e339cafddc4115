import type { School } from '@school/server';
import { type Client, type ClientOptions, startClient } from '@test/support/client';
import { homeWindow } from '@test/support/home';

/** A busy machine needs long to open a room. */
const patience = 60_000;

/** A room that stays empty ends with an error, so it shows this in a corner that no test looks at. */
const word = '<span style="position:fixed;right:0;bottom:0">.</span>';

export interface Room {
  client: Client;
  /** The number of the window. */
  window: number;
  /** The number of the window's own page. */
  page: number;
  /** Runs code in the room's own page. */
  run: (code: string) => Promise<unknown>;
  /** Creates a view through the page API. Returns the number of the view's page when that has loaded. */
  view: (options: { name: string; [more: string]: unknown }) => Promise<number>;
}

/** The pupil enters a class. All its pages, including those of views, have this body. */
export async function openRoom(
  school: School,
  body = '',
  { policy, ...options }: Pick<ClientOptions, 'dataDir' | 'display'> & { policy?: string } = {},
): Promise<Room> {
  const headers: Record<string, string> = policy ? { 'content-security-policy': policy } : {};
  school.answer('/room', { headers, body: `<!doctype html><title>Room</title>${body}${word}` });
  const client = await startClient({ school, ...options });
  const home = await homeWindow(client);
  const enter = JSON.stringify({ enter: school.url('course', '/room') });
  await client.run(home.pageId, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const { id, pageId } = await client.waitFor(async () => {
    const window = (await client.windows()).find(({ title, url }) => title === 'Room' && url.includes('/room'));
    // Rooms are maximised, but their pages start smaller.
    const isWhole = window && (await client.run(window.pageId, 'innerWidth === screen.availWidth'));
    return isWhole ? window : null;
  }, patience);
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
