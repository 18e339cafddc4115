import { expect, test, vi } from 'vitest';
import { browserWith } from '@test/support/browser';
import { startClient } from '@test/support/client';
import { hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { Pupil } from './classes';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

type Place = [x: number, y: number, width: number, height: number];

interface Desk {
  display: Parameters<typeof openDisplay>[0];
  /** How much larger than usual the person wants everything to be. */
  scale: number;
  home: Place;
  /** A class and a player that fill the screen. */
  room: Place;
  player: Place;
  /** The player after the screen has become smaller, and when it does not fill that screen. */
  shrunk: Place;
  small: Place;
}

const desks: [name: string, desk: Desk][] = [
  [
    'on the small screen of a school laptop',
    {
      display: { size: '1366x768', panel: true },
      scale: 1.5,
      home: [0, 0, 911, 492],
      room: [0, 0, 911, 512],
      player: [0, 0, 911, 492],
      shrunk: [0, 0, 683, 380],
      small: [0, 0, 674, 372],
    },
  ],
  [
    'without a window manager',
    {
      display: { size: '1280x800', manager: false },
      scale: 1,
      home: [105, 60, 1070, 680],
      // The browser's border lies outside of the screen.
      room: [-4, -4, 1280, 800],
      player: [-4, -4, 1280, 800],
      shrunk: [-4, -4, 1024, 600],
      // The browser does not let a window be exactly as large as the screen.
      small: [0, 0, 1015, 591],
    },
  ],
];

test.skipIf(!hasDisplay).each(desks)('%s, home window, class and player fit the screen', async (_, desk) => {
  const display = await openDisplay(desk.display);
  const env = { CLIENT_BROWSER: await browserWith(`--force-device-scale-factor=${desk.scale}`) };
  const pupil = await Pupil.at(school, await startClient({ school, display: display.name, env }));
  const { client, home } = pupil;
  // With a scale such as 1.5, the browser rounds the same size sometimes up and sometimes down.
  const slack = desk.scale % 1 === 0 ? 0 : 1;
  const expectPlace = (page: number, place: Place): Promise<void> => {
    const look = async (): Promise<Place> => {
      const now = (await client.run(page, '[screenX, screenY, innerWidth, innerHeight]')) as Place;
      return now.every((one, index) => Math.abs(one - place[index]) <= slack) ? place : now;
    };
    return expect.poll(look).toEqual(place);
  };
  await expectPlace(home.pageId, desk.home);

  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const room = await pupil.inRoom(1);
  await expectPlace(room.pageId, desk.room);
  await pupil.leave(room);
  await pupil.atHome();
  await expectPlace(home.pageId, desk.home);

  school.answer('/math-live/player', { body: '<!doctype html><title>Player</title><p>Fractions' });
  await pupil.enter(school.url('course', '/math-live/player'));
  const player = await client.waitFor(async () =>
    (await client.windows()).find(({ title, visible }) => title === 'Player' && visible),
  );
  await expectPlace(player.pageId, desk.player);
  display.resize('1024x600');
  await expectPlace(player.pageId, desk.shrunk);
  await client.run(player.pageId, `KCefClient.invokeMethod('Max')`);
  await expectPlace(player.pageId, desk.small);
});
