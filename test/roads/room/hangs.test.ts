/*
 * Blocks pages on purpose and checks how the client reacts: a hanging home page is reported to the
 * school, and a hanging overlay disappears from its room. The last part is the counterpart, where
 * an overlay loads while the whole browser is stalled and must still appear.
 */
import { expect, test, vi } from 'vitest';
import { patience, Pupil } from './classes';
import { schoolOfFile } from '@test/support/home';
import { browserStalls } from '@test/support/sleep';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

test('a page that hangs is reported to the school, and an overlay that hangs is removed, but not one that loads slowly', async () => {
  const pupil = await Pupil.start(school);
  const { client, home } = pupil;
  // A busy loop blocks the page's thread. The call fails if the page is removed meanwhile, and
  // that error is ignored.
  const hang = (page: number, ms: number): Promise<unknown> =>
    client.run(page, `for (const end = Date.now() + ${ms}; Date.now() < end; );`).catch(() => undefined);
  const hung = hang(home.pageId, 14_000);
  await school.waitFor(({ body }) => String(body).includes('OV_E50_25_1'), patience);
  // The home page has to be free again before it can lead into a class.
  await hung;

  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const room = await pupil.inRoom(1);
  // The overlay has its own origin, or the room would hang as well.
  school.answer('/overlay', { body: '<h1>Overlay</h1>' });
  const lay = async (name: string): Promise<number> => {
    const bounding = '{ x: 0, y: 0, width: 300, height: 200 }';
    const view = `{ name: '${name}', type: 'UIBV', url: '${school.url('www', '/overlay')}', bounding: ${bounding} }`;
    await pupil.ask(room, `bvManager.createBrowserView(${view})`);
    const { pageId } = await client.waitFor(async () => (await pupil.rooms())[0].views[0]);
    const isShown = 'document.body.innerText === "Overlay"';
    await client.waitFor(() => client.do('run', { page: pageId, code: isShown }, patience), patience);
    return pageId;
  };
  // Ten minutes outlast the test's own limit, so the overlay can only vanish because the client
  // removes it.
  void hang(await lay('first'), 600_000);
  await expect.poll(async () => (await pupil.rooms())[0].views, { timeout: patience }).toEqual([]);

  // While the next one loads, another program keeps the computer busy.
  school.requests.length = 0;
  school.answer('/overlay', { body: '<h1>Overlay</h1>', delayMs: 1000 });
  // The stall begins once the overlay has been requested. Its answer takes another second, so the
  // page is still loading then.
  const stalled = school.waitFor('/overlay', patience).then(() => browserStalls(client, 17_000));
  await Promise.all([lay('second'), stalled]);
});
