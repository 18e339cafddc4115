import { expect, test, vi } from 'vitest';
import { patience, Pupil } from './classes';
import { schoolOfFile } from '@test/support/home';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

test('a page that hangs is reported to the school, and a hanging overlay does not affect later ones', async () => {
  const pupil = await Pupil.start(school);
  const { client, home } = pupil;
  const hang = (page: number, ms: number): Promise<unknown> =>
    client.run(page, `for (const end = Date.now() + ${ms}; Date.now() < end; );`).catch(() => undefined);
  const hung = hang(home.pageId, 14_000);
  await school.waitFor(({ body }) => String(body).includes('OV_E50_25_1'), patience);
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
    await client.waitFor(() => client.run(pageId, 'document.body.innerText === "Overlay"'));
    return pageId;
  };
  void hang(await lay('first'), 600_000);
  await expect.poll(async () => (await pupil.rooms())[0].views, { timeout: patience }).toEqual([]);
  await lay('second');
});
