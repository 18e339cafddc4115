/*
 * Drives the plug-ins that pages embed, above all the record player, in a running client. The
 * tests share one client, one downloaded lesson and the variable `page`, which names the window
 * that `run` addresses; a test that opens another window changes it, so the order of the tests
 * matters. Commands go in through `begin` and `say`. The answers gather in the page's list
 * `heard`, which `hears` and `reaches` poll, while `pictureAt` reads the position from the picture
 * itself.
 */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { localAddress } from '@/hybrid/sharedIPC/localAddress';
import { videos } from '@school/media/videos';
import { downloadTask, recordings, streamUrl } from '@school/recordings';
import { testPath } from '@test/support/clientSystem';
import { localFolder, logsOf, openWindow, patience, schoolOfFile } from '@test/support/home';
import { near } from '@test/support/pictures';
import { Downloads, UID } from '../lessons/downloads';
import { PictureClock } from '../offline/pictureClock';
import { playerPage } from './playerPage';

// On a busy machine, it takes long to start a client and download a lesson.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 180_000 });

interface Heard {
  name: string;
  [detail: string]: unknown;
}

const school = await schoolOfFile();
let home: Downloads;
/** The path of a kept lesson, which is a minute long. */
let kept: string;
/**
 * The window in which `run` works. Tests go on in the window that was opened last, as the logger's
 * test does.
 */
let page: number;
let clock: PictureClock;

// The order matters: the window needs `/player` to be answered, and `clock` learns through `run`,
// which needs `page`.
beforeAll(async () => {
  home = await Downloads.start(school);
  kept = (await home.download(downloadTask(recordings.mixedRoom, UID))).path;
  school.answer('/player', { body: playerPage() });
  page = (await openWindow(home.client, school.url('course', '/player'))).pageId;
  clock = await PictureClock.learn(run, streamUrl('adding'));
});

const run = (code: string): Promise<unknown> => home.client.do('run', { page, code }, patience);
const heard = async (): Promise<Heard[]> => (await run('heard')) as Heard[];
/**
 * Both defaults are filled in here, since JSON writes undefined in an array as null, for which the
 * page's own default would not step in. `say('pause_player')` runs `void say("pause_player",
 * ...[{},"callback"])`.
 */
const say = (method: string, parameters?: object, callback?: string): Promise<unknown> =>
  run(`void say(${JSON.stringify(method)}, ...${JSON.stringify([parameters ?? {}, callback ?? 'callback'])})`);

/** Waits for the next message of this name that fits. */
async function hears(name: string, details: object = {}): Promise<Heard> {
  // Searches the whole list from its start, so a message that came before this call fits as well.
  // Where an older one could match, the list has to be emptied first.
  const found = await home.client.waitFor(async () => {
    const all = await heard();
    const one = all.find((message) => message.name === name && fits(message, details));
    if (!one) throw new Error(`no ${name} ${JSON.stringify(details)} in ${JSON.stringify(all)}`);
    return one;
  }, patience);
  return found;
}
/**
 * Compares with `===`, so a detail must be a plain value such as a number or a text. Empty details
 * fit any message.
 */
const fits = (message: Heard, details: object): boolean =>
  Object.entries(details).every(([key, value]) => message[key] === value);

/** Waits until the player reports this position. On a busy machine, it passes over a second now and then. */
const reaches = (second: number): Promise<unknown> =>
  home.client.waitFor(async () => {
    const positions = (await heard()).flatMap(({ dulation }) => (typeof dulation === 'number' ? dulation : []));
    // `reaches(30)` accepts 30 up to just below 35. The upper limit keeps an older position, such
    // as the 60 from before a seek back, from counting.
    if (positions.some((one) => one >= second && one < second + 5)) return true;
    throw new Error(`not at ${second}: ${positions.join()}`);
  }, patience);

/**
 * Emptying and starting are one piece of script, so no message can get in between. The page's
 * `heard` is a constant, hence a new length and not a new list.
 */
const begin = (url: string, position = 0, more: object = {}): Promise<unknown> =>
  run(`heard.length = 0; start(${JSON.stringify(url)}, ${position}, ${JSON.stringify(more)})`);
const pictureAt = (): Promise<number> => clock.read(run, '#main video');

/** The names of all messages so far, each once. Leaves out the waits for data, which depend on the machine. */
const course = async (): Promise<string[]> => [
  ...new Set((await heard()).map(({ name }) => name).filter((name) => name !== 'OnBuffering')),
];
/**
 * The first is the callback that the page's `start` passes, so the answer to `start_player` bears
 * this name. The second tells the length of the lesson.
 */
const opening = ['abnormalHandler', 'OnPlayerMaxDulationTime'];

test('the record player starts at a position, seeks, pauses and ends, and reports this in order', async () => {
  await begin(kept, 20);
  await hears('OnPlayerStart');
  await home.client.waitFor(async () => (await pictureAt()) >= 22, patience);
  const [answer, duration, ...next] = (await heard()).filter(({ name }) => name !== 'OnBuffering');
  expect([answer, duration]).toMatchObject([
    { name: opening[0], code: 0 },
    { name: opening[1], max_dulation_time: 60 },
  ]);
  // The first picture can come before or after the first position.
  expect(next.find(({ name }) => name !== 'OnPlayerStart')).toMatchObject({ name: 'OnPlayerDulation', dulation: 20 });

  await say('pause_player');
  await hears('OnPlayerPause');
  await say('seek', { pos: 45 });
  // The player is paused, so the picture stands still after the seek and an exact 45 can be
  // awaited.
  await home.client.waitFor(async () => (await pictureAt()) === 45, patience);
  await reaches(45);
  // The paused player should now report nothing by itself. The last check before the seek to 30
  // relies on this, as it expects `getUtcTime` to be the first message.
  await run('heard.length = 0');
  await say('get_player_utcTime', {}, 'getUtcTime');
  await hears('getUtcTime', { nUtcTime: 45 });
  // At double speed, the way from 45 to 60 takes about 7.5 seconds and not 15.
  await say('set_speed', { speed: 2 });
  await say('resume_player');
  await hears('OnPlayerStop');
  // `OnPlayerStop` is the last message, so the one before it must be the final position.
  expect((await heard()).at(-2)).toMatchObject({ name: 'OnPlayerDulation', dulation: 60 });
  expect((await heard())[0]).toMatchObject({ name: 'getUtcTime' });

  // After a seek from the end, the player reports a start, at which pages close their "finished" dialog.
  await run('heard.length = 0');
  await say('seek', { pos: 30 });
  await hears('OnPlayerStart');
  await reaches(30);
});

test('a new lesson replaces one that is still opening, about which nothing more is reported', async () => {
  await begin(kept, 20);
  // Calls `start` directly, since `begin` would empty the list and hide what the first lesson has
  // reported.
  await run(`start('${streamUrl('warmUp')}', 3)`);
  await reaches(5);
  expect((await course()).sort()).toEqual([...opening, 'OnPlayerDulation', 'OnPlayerStart'].sort());
  // A second entry here would come from the replaced lesson.
  const lengths = (await heard()).filter(({ name }) => name === opening[1]);
  expect(lengths).toMatchObject([{ max_dulation_time: videos.warmUp.seconds }]);
  expect(await run('document.querySelectorAll("video").length')).toBe(1);
});

test('the record player reports when it waits for data, and when it goes on', async () => {
  // A promise runs its function at once, so `deliver` is the real one from the next line on. Until
  // it is called, files 04 to 09 of the stream stay unanswered: play from 14 gets to 19, and then
  // the player waits.
  let deliver = (): void => undefined;
  const held = new Promise<undefined>((done) => (deliver = () => done(undefined)));
  onTestFinished(school.answer(/adding-0[4-9]/, () => held));
  await begin(streamUrl('adding'), 14);
  await home.client.waitFor(async () => {
    expect((await heard()).slice(-2)).toMatchObject([{ dulation: 19 }, { name: 'OnBuffering' }]);
    return true;
  }, patience);
  // Empties the list so that the last check sees which message comes first when play goes on.
  await run('heard.length = 0');
  deliver();
  await hears('OnPlayerStart');
  await reaches(21);
  expect((await heard())[0].name).toBe('OnPlayerStart');
});

test('if an address fails, the next one continues; if none is left, an error is reported', async () => {
  const lost = school.url('static', '/nothing.m3u8');
  // The failed address is also the first one in the list, so the player has to go on to the second
  // entry, and keep the position 30.
  await begin(lost, 30, { urlList: [[lost], [streamUrl('adding')]] });
  await reaches(31);
  expect((await heard())[0]).toMatchObject({ name: 'abnormalHandler', code: 0 });

  // An address from which no more data comes has also failed, although there is no error.
  const end = school.answer(/fractions-0[1-9]/, () => new Promise(() => undefined));
  // Timers of exactly 1000 ms now fire after 200 ms, which shortens the wait for the silent
  // address; others keep their time. The final 0 keeps a function from being the result of the
  // script.
  await run(`window.later = setTimeout; window.setTimeout = (work, ms) => later(work, ms === 1000 ? 200 : ms); 0`);
  await begin(streamUrl('fractions'), 0, { urlList: [[streamUrl('adding')]] });
  await reaches(8);
  await run('window.setTimeout = later; 0');
  end();

  for (const url of [lost, '', `${kept}.lost.m3u8`, '/etc/passwd']) {
    await begin(url);
    await hears('OnError', { code: 10001 });
    // While a server is asked again, the player reports that it waits.
    const failures = (await heard()).filter(({ name }) => name !== 'OnBuffering');
    // The answer to `start_player` and `OnError` carry the same code, and each comes once,
    // whichever way the address fails.
    expect(failures.map(({ name, code }) => [name, code])).toEqual([
      ['abnormalHandler', 10001],
      ['OnError', 10001],
    ]);
  }
});

test('lesson and teacher are shown apart, and a screenshot is saved in the pupil’s folder', async () => {
  const { client } = home;
  school.answer('/split', { body: playerPage(true) });
  const split = await openWindow(client, school.url('course', '/split'));
  page = split.pageId;
  await begin(kept, 20);
  await hears('OnPlayerStart');
  const { courseware, teacher } = videos.adding;
  // Colours at the upper corners of the lesson's picture, and at one corner of the teacher's.
  const corners = async (): Promise<number[][]> => {
    const { data, width } = await client.picture(split.id);
    // A pixel has four bytes, of which the first three are its colour, so the pixel x of row 5
    // begins at (5 * width + x) * 4. The lesson is 640 wide and the teacher begins at 660: 5 and
    // 630 lie in the lesson, 665 in the teacher's picture.
    return [5, 630, 665].map((x) => [...data.subarray((5 * width + x) * 4).subarray(0, 3)]);
  };
  await client.waitFor(async () => {
    expect(await corners()).toEqual([courseware, courseware, teacher].map(near));
    return true;
  }, patience);

  // This point lies within the lesson's 640 by 480 pixels, so the plug-in's element must get the
  // mouse event although a video covers it.
  await client.click(split.id, 300, 200);
  await hears('mouseup');

  await run(`ask('getImgDir', { type: 'init' })`);
  const { getImgDir } = await hears('getImgDir');
  // The test reads and deletes through this path, while the player is given the folder as the
  // client has named it, with a backslash.
  const folder = testPath(String(getImgDir));
  // The pupil has deleted the folder.
  await rm(folder, { recursive: true });
  const written = `${String(getImgDir)}\\1.jpg`;
  // The first path is in the folder that the client named and gets the code 0. The second is
  // outside it and gets 1.
  for (const path of [written, '/tmp/1.jpg']) await say('snipping', { img_path: path }, 'getPicData');
  await hears('getPicData', { code: 1, img_path: '/tmp/1.jpg' });
  await hears('getPicData', { code: 0, img_path: written });
  const picture = await readFile(join(folder, '1.jpg'), 'base64');
  // The page decodes the JPEG. Its layout follows `split`: the lesson takes 960 pixels and the
  // teacher begins at 960, so 8 and 968 are each 8 pixels inside a picture.
  const colours = await run(`(async () => {
    const frame = await createImageBitmap(await (await fetch('data:image/jpeg;base64,${picture}')).blob());
    const context = new OffscreenCanvas(frame.width, frame.height).getContext('2d');
    context.drawImage(frame, 0, 0);
    return [8, 968].map((x) => [...context.getImageData(x, 8, 1, 1).data].slice(0, 3));
  })()`);
  expect(colours).toEqual([courseware, teacher].map(near));

  // A page may remove its player and make another one.
  await run('player.remove()');
  // The teacher's plug-in is still in the page, but no video may be left for it either.
  await client.waitFor(async () => (await run('document.querySelectorAll("video").length')) === 0, patience);
});

test('the logger plug-in writes the pupil’s actions into the log folder, without secrets', async () => {
  // Each text goes to a logger of its own. The one that is not JSON must leave no line, so two
  // lines are expected from three messages.
  await run(`void ['{"method":"setUid","parameters":{"uid":"501"}}', 'no JSON',
    '{"method":"log","parameters":{"pid":"playback","event":"inclass","t":1798240000000,"data":{"bt":1,"et":2,"phone":"13812345678"}}}',
  ].forEach((text) => {
    const logger = Object.assign(document.createElement('embed'), { type: 'application/x-ppapi-kpplogger' });
    document.body.append(logger);
    logger.postMessage(text);
  })`);
  const folder = join(localFolder(home.client), 'log');
  const lines = await home.client.waitFor(async () => {
    const name = (await readdir(folder)).find((file) => file.endsWith('learning.log'));
    const text = name && (await readFile(join(folder, name), 'utf8')).trim().split('\n');
    // Null means that the file is not complete yet. A third line would keep this from ever being
    // met.
    return text && text.length === 2 ? text : null;
  }, patience);
  expect(lines.map((line) => JSON.parse(line) as unknown)).toEqual([
    { method: 'setUid', parameters: { uid: '501' } },
    {
      method: 'log',
      parameters: { pid: 'playback', event: 'inclass', t: 1798240000000, data: { bt: 1, et: 2, phone: '***' } },
    },
  ]);
});

test('course-ware cannot use the file manager plug-in', async () => {
  const { client } = home;
  // A page under this folder counts as course-ware, although its content is the same as that of
  // the school's page.
  const path = join(localFolder(client), 'Temp/lecture/7/index.html');
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, playerPage());
  page = (await openWindow(client, localAddress(path))).pageId;
  await run(`ask('getImgDir', { type: 'init' })`);
  await begin(kept);
  await hears('OnError', { code: 10001 });
  // The refusal shows in the log and not as an answer to the page, so the log is awaited before
  // the names are compared.
  await client.waitFor(() => logsOf(client).includes('kppfilemanager: refused'), patience);
  expect((await heard()).map(({ name }) => name)).toEqual(['abnormalHandler', 'OnError']);
});
