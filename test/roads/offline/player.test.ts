// The pupil watches a downloaded mixed-room lesson while the school does not answer.
import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { Rect } from '@/shell';
import { videos } from '@school/media/videos';
import { roomColours } from '@school/recordedRoom';
import { downloadTask, recordings } from '@school/recordings';
import type { Client } from '@test/support/client';
import { clientPath, testPath } from '@test/support/clientSystem';
import type { WindowInfo } from '@test/support/control';
import { homeWindow, logsOf, patience, schoolOfFile } from '@test/support/home';
import { decode, type Picture, pixel } from '@test/support/pictures';
import { testFolder } from '@test/support/tracks';
import { Downloads, UID } from '../lessons/downloads';
import { PlayerRoom } from './playerRoom';

// Opening a room, learning the clock and waiting for playback all take real time, so tests and
// hooks get two minutes each.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
const task = downloadTask(recordings.mixedRoom, UID);
const { courseId, lessonId, lessonName } = task.extInfo;
/**
 * The page keeps the position in localStorage under this key. `saved` reads it, and the test
 * without segments writes it, so both must build it in the same way.
 */
const positionKey = `${courseId}-${lessonId}-${UID}`;

let downloads: Downloads;
let client: Client;
let home: WindowInfo;
/**
 * Ends the silence that `beforeAll` starts. The live-class test calls it, so the tests that need a
 * silent school must come before that one.
 */
let answerAgain: () => void;

const open = (id = task.id): Promise<PlayerRoom> => PlayerRoom.open(client, home.pageId, UID, id);
/**
 * The progress in the download's record, in percent. It is a different store from the seconds that
 * `saved` reads from the page.
 */
const share = async (): Promise<number | undefined> => (await downloads.record(task.id))?.playProgress;
const saved = async (room: PlayerRoom): Promise<number> => Number(await room.run(`localStorage['${positionKey}']`));

/**
 * The home window is hidden while a room is open, so one window that is visible means that the
 * room has closed and home is back.
 */
async function backHome(): Promise<void> {
  await client.waitFor(async () => {
    const windows = await client.windows();
    return windows.length === 1 && windows[0].visible;
  }, patience);
}

/** Checks a colour at a place, given as shares of the area. The video's compression changes colours a little. */
function expectColour(picture: Picture, area: Rect, [right, down]: number[], colour: string): void {
  const shown = pixel(picture, Math.round(area.x + right * area.width), Math.round(area.y + down * area.height));
  // Turns each "#rrggbb" text into its bytes, so that the channels are compared one by one. The
  // largest difference may be 10: #102030 passes for #1a2030, but not for #1b2030.
  const [one, other] = [shown, colour].map((text) => [...Buffer.from(text.slice(1), 'hex')]);
  expect(Math.max(...one.map((part, index) => Math.abs(part - other[index]))), `${shown} for ${colour}`).toBeLessThan(
    11,
  );
}

// The order matters: the lesson is downloaded while the school still answers, and only then are
// all requests dropped. The exit counter sits in the home page before any room opens, since the
// first test expects exactly one exit.
beforeAll(async () => {
  downloads = await Downloads.start(school);
  client = downloads.client;
  home = await homeWindow(client);
  expect(await downloads.download(task)).toMatchObject({ code: 200 });
  await downloads.run(`window.exits = 0; KCefClient.addEventListener('OnExitVideoShow', () => exits++)`);
  answerAgain = school.answer(() => true, { drop: true });
});

afterEach(async () => {
  for (const { id } of await client.windows()) {
    // A window may already be closing by itself, so a failed close is ignored. `backHome` then
    // checks the result, because `PlayerRoom.find` finds no room while more than two windows are
    // open.
    if (id !== home.id) await client.do('close', { window: id }).catch(() => undefined);
  }
  await backHome();
});

test('the lesson plays in two areas with its skin, and continues where it was left in any way', async () => {
  let room = await open();
  await room.sees(lessonName);
  await room.plays();
  expect((await client.windows()).find(({ id }) => id === home.id)?.visible).toBe(false);
  const picture = await client.picture(room.window.id);
  expectColour(picture, await room.placeOf('#lbp-player'), [0.15, 0.05], videos.adding.courseware);
  expectColour(picture, await room.placeOf('#teacher-player'), [0.1, 0.1], videos.adding.teacher);
  expectColour(picture, await room.placeOf('#headerId'), [0.6, 0.5], roomColours.common.headerBgColor);

  // Learns the digits now, which takes sixteen seeks in a second video element. Otherwise the
  // first `shows` would spend its eight seconds on that. The result is kept for the later rooms
  // too.
  await room.pictureClock();
  // The video lasts 60 seconds, so a share of 0.51 is second 30.6, which the clock and the bar
  // show as 30. The other shares in these tests work the same way.
  await room.seeks(0.51);
  await room.shows(30);
  await room.leaves();
  await backHome();
  await expect.poll(() => downloads.run('exits')).toBe(1);
  await expect.poll(() => logsOf(client)).toContain('mix-room-local created');

  // Read before the room is open again, which saves its place while it plays.
  const { playProgress, playPosition: position = 0 } = (await downloads.record(task.id))!;
  expect(position).toBeGreaterThanOrEqual(30);
  // With a precision of -0.1 the difference may be up to 10^0.1 / 2, about 0.63. Around the exact
  // share plus a half, this accepts a percentage that is rounded up: position 31 is 51.67 %, so 52
  // passes and 51 does not.
  expect(playProgress).toBeCloseTo((100 * position) / 60 + 0.5, -0.1);
  room = await open();
  // The room plays on and saves while the test gets here, so the value may already be greater than
  // the recorded position.
  expect(await saved(room)).toBeGreaterThanOrEqual(position);
  await room.shows(Math.floor(position));
  await room.seeks(0.26);
  await room.shows(15);
  // Leaves without the header's button and its dialog. The first visit ended past 50 percent and
  // this one is near 15 of 60 seconds, so a share below 50 proves that this way out records the
  // place too.
  await client.do('cross', { window: room.window.id });
  await backHome();
  await expect.poll(share).toBeLessThan(50);

  room = await open();
  await room.shows(Math.floor(await saved(room)));
  // Below 30 means that the place comes from the second visit and not from the first, which ended
  // at 30 or later.
  expect(await saved(room)).toBeLessThan(30);
});

test('the controls: bar, keys, locked screen, screenshot, eye protection, full screen and end', async () => {
  const folder = join(await testFolder(), 'my-notes');
  await mkdir(folder);
  // The screenshots go to this folder, so the setting is made before the room opens.
  await client.do('store', { set: { screenShot: clientPath(folder) } });
  const room = await open();
  await room.plays();
  await room.seeks(0.81);
  await room.shows(48);

  await client.raise('power', 'lock-screen');
  // The play button is there only while the lesson stands still. The checks of the drag below need
  // a counter that does not move by itself.
  await client.waitFor(() => room.run(`Boolean(document.querySelector('[aria-label=播放]'))`));
  const { x, width } = await room.placeOf('.seek-line');
  // Takes hold of the knob 8 pixels from its left edge and turns that place into a share of the
  // bar. With a bar at 20 that is 1000 wide and a knob at 822, this is (822 + 8 - 20) / 1000 =
  // 0.81.
  await room.mouseOnBar(((await room.placeOf('[data-type=seek]')).x + 8 - x) / width, 'down');
  const from = await room.counter();
  await room.mouseOnBar(0.98, 'move');
  await client.waitFor(() => room.run(`Boolean(document.querySelector('output'))`));
  // While the button is down, the drag only shows a preview in the `output` element. The lesson
  // must not move until the button is released.
  expect(await room.counter()).toBe(from);
  await room.mouseOnBar(0.34, 'click');
  await room.shows(20);
  const knob = await room.placeOf('[data-type=seek]');
  const finger = { window: room.window.id, x: knob.x + 8, y: knob.y + 8 };
  // A sixth of the bar is 10 of the 60 seconds, so the finger goes from about 20 back to about 10.
  // A swipe does not renew `sentAt`, so the time allowed by `shows` still counts from the click
  // before it.
  await client.do('swipe', { ...finger, right: -width / 6, down: 0 });
  await room.shows(10);

  const before = await room.counter();
  await room.press('ArrowRight');
  await room.shows(before + 10);

  await room.clicks('截屏');
  // The second click comes from a script, to follow the first at once. It must be refused with the
  // message about haste, and the single file found below shows that it saved nothing.
  await room.run(`document.querySelector('[aria-label=截屏]').click()`);
  await room.sees('操作太频繁啦，请稍后再试');
  await room.sees('截图已保存');
  const [lessonFolder] = await readdir(folder);
  // The folder's name only has to be a part of the lesson's name, not equal to it.
  expect(lessonName).toContain(lessonFolder);
  const files = await readdir(join(folder, lessonFolder));
  expect(files).toEqual([expect.stringMatching(/^\d{14}\.png$/)]);
  const picture = decode(await readFile(join(folder, lessonFolder, files[0])));
  const block = await room.placeOf('#courseware-block');
  expect([picture.width, picture.height]).toEqual([block.width, block.height].map(Math.round));
  // The saved picture holds just the block, so its area starts at 0, 0 and not at the block's
  // place in the window.
  expectColour(picture, { ...block, x: 0, y: 0 }, [0.15, 0.05], videos.adding.courseware);

  await room.callsBar();
  await room.clicks('全屏');
  await client.waitFor(async () => (await room.placeOf('#courseware-block')).width > block.width);
  // The keys of a dialog do not reach the lesson behind it.
  await room.run(`document.querySelector('[aria-label=退出教室]').click()`);
  await room.sees('确定要离开教室吗？');
  for (const key of [' ', 'Escape']) await room.press(key);
  await expect.poll(() => room.reads()).not.toContain('确定要离开教室吗？');
  // No play button means that the lesson still plays, so the space bar did not pause it. The width
  // below shows that Escape closed only the dialog and not the full screen.
  expect(await room.run(`document.querySelector('[aria-label=播放]')`)).toBeNull();
  expect((await room.placeOf('#courseware-block')).width).toBeGreaterThan(block.width);
  await room.press('Escape');
  await expect.poll(() => room.placeOf('#courseware-block')).toEqual(block);
  await room.clicks('护眼模式');
  await room.sees('护眼模式已开启');

  await room.seeks(0.99);
  // Second 59.4 is just before the end, after which the lesson is back at its beginning. The
  // progress must still become 100 and not follow the position to 0.
  await room.shows(0, 3);
  await room.leaves();
  await expect.poll(share).toBe(100);
});

test('without its segments the lesson shows an error, keeps its progress, and plays when they are back', async () => {
  const folder = downloads.folderOf(task.id);
  const segments = (await readdir(folder)).filter((name) => name.endsWith('.ts')).sort();
  // Renames by adding or removing an ending: `move(segments, '', '.away')` hides the files, and
  // the swapped arguments bring them back.
  const move = (names: string[], from: string, to: string) =>
    Promise.all(names.map((name) => rename(join(folder, name + from), join(folder, name + to))));
  // If the test fails and runs again, it needs all segments.
  onTestFinished(async () => {
    // Reads the folder again, because a failure can leave any number of the segments renamed.
    const away = (await readdir(folder)).filter((name) => name.endsWith('.away'));
    await Promise.all(away.map((name) => rename(join(folder, name), join(folder, name.replace('.away', '')))));
  });
  const { path } = (await downloads.record(task.id))?.extInfo?.themeConfig as { path: string };
  const skin = testPath(path);
  // Only `oops.png` is written below. There is no picture for `missing`, so the loading state has
  // to fall back to an svg, which is checked later.
  const states = { courseWareLoadState: { failImg: 'oops', loadingImg: 'missing' } };
  await writeFile(join(skin, 'config.json'), JSON.stringify(states));
  await writeFile(join(skin, 'oops.png'), await readFile('app/static/icon.png'));
  // An image that failed to load has a `naturalWidth` of 0, so this finds the first one that is
  // really visible as a picture.
  const stateImage = (room: PlayerRoom) =>
    room.run(`[...document.querySelectorAll('#courseware-block img')].find((one) => one.naturalWidth)?.src`);

  await move(segments, '', '.away');
  let room = await open();
  await room.sees('页面加载失败，请重新加载~');
  await room.sees('视频加载失败');
  await expect.poll(() => stateImage(room)).toMatch(/oops\.png$/);
  // Puts the same place into the page's storage and into the record, so that it does not matter
  // which one the room reads. After a visit in which nothing could play, both the place and the
  // share must be unchanged.
  await room.run(`localStorage['${positionKey}'] = 21.5`);
  await client.do('store', { set: { [`OFFLINE_CACHE_DATA.${UID}.${task.id}.playPosition`]: 21.5 } });
  const shareBefore = await share();
  await room.leaves();

  room = await open();
  expect([await saved(room), await share()]).toEqual([21.5, shareBefore]);
  await room.sees('页面加载失败');
  await room.clicks('帮助中心');
  // This is the second click of a double click.
  await room.run(`document.querySelector('[aria-label=帮助中心]').click()`);
  expect(await room.run(`document.querySelectorAll('[role=dialog][aria-label=帮助中心]').length`)).toBe(1);
  await room.clicks('刷新');
  await room.sees('正在加载中...');
  await expect.poll(() => stateImage(room)).toMatch(/svg/);
  await room.sees('页面加载失败');
  // The player still tries to load segments, and would play by itself when they are back. A reload ends these attempts.
  await room.clicks('重新加载');
  await room.sees('页面加载失败');

  await move(segments, '.away', '');
  await room.clicks('重新加载');
  await room.shows(21);
  // Takes the segments away from a lesson that plays. The jump to second 52 then needs one that is
  // gone, and the reload must continue at 52 and not at the earlier 21.
  await move(segments, '', '.away');
  await room.seeks(0.87);
  await room.sees('页面加载失败');
  await move(segments, '.away', '');
  await room.clicks('重新加载');
  await room.shows(52);
});

test('a lesson plays that an earlier home application has finished without all that its player needs', async () => {
  const record = await downloads.record(task.id);
  // Takes the playback data out of the record and stores it under a separate `waiting_lesson_`
  // key, where the room has to find it.
  const { mixRoomPlayBackData, ...extInfo } = record?.extInfo ?? {};
  const set = {
    [`OFFLINE_CACHE_DATA.${UID}.early`]: { ...record, id: 'early', extInfo },
    [`waiting_lesson_${UID}_early`]: { mixRoomPlayBackData },
  };
  await client.do('store', { set });
  await (await open('early')).plays();
});

test('a lesson with a damaged record shows an error, and can be left for a live class', async () => {
  const damaged = { ...(await downloads.record(task.id)), id: 'damaged', extInfo: { uid: UID, uiConfig: 'x' } };
  await client.do('store', { set: { [`OFFLINE_CACHE_DATA.${UID}.damaged`]: damaged } });
  const room = await open('damaged');
  await room.sees('未获取到播放器资源地址，请联系客服');
  // Uses the header's button alone. `leaves` would also wait for the dialog's button, but here one
  // click has to be enough.
  await room.clicks({ role: 'button', name: '退出教室' });
  await backHome();

  answerAgain();
  school.answer('/live', { body: '<title>Live</title><p>Live' });
  const option = JSON.stringify({ enter: school.url('course', '/live') });
  // `option` is already JSON text. The second `stringify` makes it a string literal inside the
  // code that the page runs.
  await downloads.run(`KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(option)})`);
  await client.waitFor(async () => (await client.windows()).some(({ title, visible }) => visible && title === 'Live'));
});
