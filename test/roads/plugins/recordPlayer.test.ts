/*
 * Follows one kept lesson through start, pause, seek and end, and compares the reported positions
 * second by second, so that a skipped or repeated one fails. `begin` and `say` send commands into
 * the page `page`, whose list `heard` gathers the answers; `hears` polls this list, and
 * `pictureAt` reads the position from the picture.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { downloadTask, recordings, streamUrl } from '@school/recordings';
import { openWindow, patience, schoolOfFile } from '@test/support/home';
import { Downloads, UID } from '../lessons/downloads';
import { PictureClock } from '../offline/pictureClock';
import { playerPage } from './playerPage';

// The start of a client and a download, on a busy machine.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 180_000 });

interface Heard {
  name: string;
  [detail: string]: unknown;
}

const school = await schoolOfFile();
let home: Downloads;
/** Of a minute. */
let kept: string;
let page: number;
let clock: PictureClock;

beforeAll(async () => {
  home = await Downloads.start(school);
  kept = (await home.download(downloadTask(recordings.mixedRoom, UID))).path;
  school.answer('/player', { body: playerPage() });
  page = (await openWindow(home.client, school.url('course', '/player'))).pageId;
  // Learning goes through `run`, so `page` has to be set before.
  clock = await PictureClock.learn(run, streamUrl('adding'));
});

const run = (code: string): Promise<unknown> => home.client.do('run', { page, code }, patience);
const heard = async (): Promise<Heard[]> => (await run('heard')) as Heard[];
const say = (method: string, parameters?: object, callback?: string): Promise<unknown> =>
  run(`void say(${JSON.stringify(method)}, ...${JSON.stringify([parameters ?? {}, callback ?? 'callback'])})`);

/** Waits for the next message of this name that fits. */
async function hears(name: string, details: object = {}): Promise<Heard> {
  // Messages from before the call count, too, as the whole list is searched.
  const found = await home.client.waitFor(async () => {
    const all = await heard();
    const one = all.find((message) => message.name === name && fits(message, details));
    if (!one) throw new Error(`no ${name} ${JSON.stringify(details)} in ${JSON.stringify(all)}`);
    return one;
  }, patience);
  return found;
}
const fits = (message: Heard, details: object): boolean =>
  Object.entries(details).every(([key, value]) => message[key] === value);

const begin = (url: string, position = 0, more: object = {}): Promise<unknown> =>
  run(`heard.length = 0; start(${JSON.stringify(url)}, ${position}, ${JSON.stringify(more)})`);
const pictureAt = (): Promise<number> => clock.read(run, '#main video');

test('a kept lesson plays from its position, moves, pauses and ends, and tells so in order', async () => {
  await begin(kept, 20);
  await hears('OnPlayerDulation', { dulation: 22 });
  // Reduces each message to its name and the one value it has. `??` passes over undefined but
  // keeps the code 0, which `||` would lose. The position 20 is expected before `OnPlayerStart`.
  expect(
    (await heard()).map(({ name, code, max_dulation_time: max, dulation }) => [name, code ?? max ?? dulation]),
  ).toEqual([
    ['abnormalHandler', 0],
    ['OnPlayerMaxDulationTime', 60],
    ['OnPlayerDulation', 20],
    ['OnPlayerStart', undefined],
    ['OnPlayerDulation', 21],
    ['OnPlayerDulation', 22],
  ]);
  // The picture must not lag behind the position that was reported.
  expect(await pictureAt()).toBeGreaterThanOrEqual(22);

  await say('pause_player');
  await hears('OnPlayerPause');
  await say('seek', { pos: 45 });
  // An exact match is possible because the player is paused.
  await home.client.waitFor(async () => (await pictureAt()) === 45);
  // Drops 20 to 22 and what came with the seek, so that the list at the end starts after 45.
  await run('heard.length = 0');
  await say('get_player_utcTime', {}, 'getUtcTime');
  await hears('getUtcTime', { nUtcTime: 45 });
  await say('set_speed', { speed: 2 });
  await say('resume_player');
  await hears('OnPlayerStop');
  const seconds = (await heard()).filter(({ name }) => name === 'OnPlayerDulation').map(({ dulation }) => dulation);
  // 45 is where the player stood, so the first new second is 46. At double speed, each of the 15
  // seconds must still be reported once.
  expect(seconds).toEqual([46, 47, 48, 49, 50, 51, 52, 53, 54, 55, 56, 57, 58, 59, 60]);
});
