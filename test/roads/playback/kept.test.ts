// The pupil watches lessons from the disk while the school does not answer.
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { testPath } from '@test/support/clientSystem';
import { logsOf, patience, schoolOfFile } from '@test/support/home';
import { KeptLessons } from './keptLessons';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

/**
 * The texts are compared with what the player shows, so they must match its wording exactly.
 */
const BROKEN = '该文件被损坏，请删除该文件并重新缓存';
const FINISHED = '本课程已播放完毕';

const school = await schoolOfFile();
/**
 * Options for `expect.poll`, for values that another window or the player changes a moment later.
 */
const soon = { timeout: patience };
let lessons: KeptLessons;

beforeAll(async () => {
  lessons = await KeptLessons.start(school, ['single', 'threeSplit']);
});

// Tests leave windows open when they fail, and a second player would disturb the next test.
// Closing may fail if the window has gone in the meantime.
afterEach(async () => {
  const { client, home } = lessons;
  for (const { id } of await client.windows()) {
    if (id !== home.id) await client.do('close', { window: id }).catch(() => undefined);
  }
  await lessons.backHome();
});

/**
 * The keys are ids such as "71018110". The position is optional, and readers fall back on
 * `played`.
 */
type Records = Record<string, { played: number; position?: number }>;
/**
 * Reads the records through the home window's page, not the player's. They are stored as one JSON
 * text, so a lesson must have been saved before this is called.
 */
const records = async (): Promise<Records> =>
  JSON.parse(String(await lessons.run('localStorage.vod_player_record_list'))) as Records;

test('a lesson can be left; the list shows how much was watched, and the lesson continues there', async () => {
  let room = await lessons.open('single');
  await room.sees('认识分数');
  await room.shows('fractions', 0, 20);
  await room.stopsAt('fractions', 0.5);
  await lessons.client.do('cross', { window: room.window.id });
  await lessons.backHome();
  // The lesson was stopped at half, so a share from 50 to 69 percent is accepted. The list learns
  // of it only after the player has closed.
  await expect.poll(() => lessons.shareOf('single'), soon).toMatch(/已观看[56]\d%/);
  const { played } = (await records())['71018110'];

  room = await lessons.open('single');
  await room.shows('fractions', played);

  // If the player crashes, its page is reloaded and goes on by itself, but not more than twice.
  for (const _time of [1, 2]) {
    // A mark on the window is lost when the page is reloaded, which is how the test notices the
    // reload.
    await room.run('window.isOld = true');
    await lessons.client.raise('plugin', 'crashed', room.window.pageId, 'krecordplayer', '1');
    await lessons.client.waitFor(async () => !(await room.run('window.isOld')), patience);
    await room.shows('fractions', played, 15);
  }
  // The third crash must leave the page alone: the log says that the limit of two is passed, and
  // the mark is still there.
  await room.run('window.isOld = true');
  await lessons.client.raise('plugin', 'crashed', room.window.pageId, 'krecordplayer', '1');
  await lessons.client.waitFor(() => /已经超过了2次/.test(lessons.client.output + logsOf(lessons.client)));
  expect(await room.run('window.isOld')).toBe(true);

  await room.leaves();
  await lessons.backHome();
  // The reports on learning are the log lines that start as JSON with a method. Other lines would
  // make the parser throw, so they are filtered out first.
  const learning = logsOf(lessons.client)
    .split('\n')
    .filter((line) => line.startsWith('{"method"'))
    .map((line) => JSON.parse(line) as { method: string; parameters: Record<string, never> });
  expect(learning[0]).toMatchObject({ method: 'setUid', parameters: { uid: '7' } });
  // After the user id has been set first, the last report must belong to this lesson.
  const { pid, event, data } = learning.at(-1)!.parameters;
  expect({ pid, event, data }).toMatchObject({ pid: 'playback', event: 'inclass', data: { lessonId: '7101' } });
});

test('the parts of a lesson in three parts play one after the other, and then it is finished', async () => {
  let room = await lessons.open('threeSplit');
  // The lesson opens with its main part, although the warm-up comes before it in the list.
  await room.shows('comparing', 0, 20);
  await room.clicks('跳过');
  await room.clicks({ role: 'button', name: '比较分数的大小' });
  await expect.poll(room.reads, soon).toMatch(/辅导\s*课前热身\s*主讲\s*比较分数的大小\s*辅导\s*课后巩固/);
  await room.clicks('课前热身');
  await room.shows('warmUp', 0, 10);
  // Seeking close to the end lets the part run out, and the next one must start without a click.
  // The same happens from the main part to the review.
  await room.seeks(0.9);
  await room.shows('comparing', 0, 10);
  await room.seeks(0.95);
  await room.shows('review', 0, 10);
  await room.seeks(0.9);
  await room.sees(FINISHED);
  // The last part is 10 seconds long, and being finished means that `played` has reached the
  // total.
  expect((await records())['71028122']).toEqual({ played: 10, totalTime: 10 });
  await room.clicks('播放');
  await room.shows('review', 0, 10);
  await room.leaves();
  await lessons.backHome();
  // The lesson opens again at the part that was played last, and this time there is nothing to
  // skip.
  room = await lessons.open('threeSplit');
  await room.shows('review', 0, 10);
  expect(await room.reads()).not.toContain('跳过');
});

test('controls: keys, speed, volume, and a seek in full screen', async () => {
  let room = await lessons.open('single');
  // At its end, a video element is also paused, which does not count here.
  const isPaused = () =>
    room.run(`(({ paused, ended }) => paused && !ended)(document.querySelector('#listener video'))`);
  await room.shows('fractions', 0, 40);
  // The space key pauses the lesson, and the button starts it again. The next steps rely on its
  // playing.
  await room.press(' ');
  await expect.poll(isPaused, soon).toBe(true);
  await room.clicks('播放');
  await expect.poll(isPaused, soon).toBe(false);
  // The keys of a dialog do not reach the lesson behind it.
  await room.clicks('离开教室');
  // If the key got past the dialog, the lesson would pause. Escape then closes only the dialog,
  // and the pupil stays in the room.
  await room.press(' ');
  expect(await isPaused()).toBe(false);
  await room.press('Escape');
  await expect.poll(room.reads, soon).not.toContain('确定要离开教室吗？');
  await room.clicks('倍速');
  await room.clicks('0.8X');
  await room.clicks('静音');
  const sound = () =>
    room.run(`(({ volume, playbackRate }) => [volume, playbackRate])(document.querySelector('video'))`);
  await expect.poll(sound, soon).toEqual([0, 0.8]);

  await room.clicks('全屏');
  await lessons.client.waitFor(() => room.run('document.fullscreenElement !== null'), patience);
  // Half of 40 seconds is 20, and the left arrow key then brings the clock back to about 10. Both
  // must work while the player fills the screen.
  await room.seeks(0.5);
  await room.shows('fractions', 20);
  await room.press('ArrowLeft');
  await room.shows('fractions', 10, 9);
  await room.clicks('退出全屏');
  await lessons.client.waitFor(() => room.run('document.fullscreenElement === null'), patience);
  await room.leaves();
  await lessons.backHome();

  // The volume is remembered from the last visit, but the speed starts at 1 again.
  room = await lessons.open('single');
  await room.shows('fractions', 15, 20);
  expect(await sound()).toEqual([0, 1]);
});

test('eye protection tints the window after its animation, and the school is told', async () => {
  const room = await lessons.open('single');
  await room.sees('点击开启护眼模式啦！');
  // By then, the window has its final size.
  await room.shows('fractions', 0, 40);
  await room.clicks('护眼模式');
  // The browser gives a computed colour in the form "rgb(…)", whatever form the style sheet uses.
  const tint = `getComputedStyle(document.querySelector('.EyeproModeShow')).backgroundColor`;
  expect(await lessons.client.waitFor(() => room.run(tint), patience)).toBe('rgb(255, 200, 150)');
  const { query } = await school.waitFor({ path: '/napi/stat/addnoticev1' });
  // Comparing the entries as a list also checks their order and that no other parameter is sent.
  expect(Object.entries(query)).toEqual([
    ['envCaller', 'PROD_ENV'],
    ['type', 'custom'],
    ['source', 'stuwin'],
    ['uid', '7'],
    ['cuid', expect.any(String)],
    ['vc', '500'],
    ['vcname', expect.any(String)],
    ['name', 'TOVREL_HUIFANG_PROTECTION_EYE_BUTTON_CLICKED'],
  ]);
});

test('a screenshot of the lesson is saved and can be opened, but not if it could not be written', async () => {
  const room = await lessons.open('single');
  await room.shows('fractions', 0, 40);
  // The page may not have stored the path yet, so the test waits for it. It is then turned into
  // the path that is valid on the test's machine.
  const folder = testPath((await lessons.client.waitFor(() => room.run('localStorage.cachePath'))) as string);
  // The tip is shown for only four seconds, which may be too short for a click on a busy machine.
  await room.run(`((own) => (window.setTimeout = (work, ms) => own(work, ms === 4000 ? 60_000 : ms)))(setTimeout); 0`);
  await room.clicks('截屏');
  await room.clicks('点击查看');
  const [name] = readdirSync(folder);
  const picture = join(folder, name);
  // A JPEG file starts with the bytes ff d8, so this tells a real picture from an empty or broken
  // file.
  expect([...readFileSync(picture).subarray(0, 2)]).toEqual([0xff, 0xd8]);
  // The click on the tip must make the client ask for this very file to be opened.
  await expect.poll(async () => JSON.stringify(await lessons.client.asked()), soon).toContain(name);

  // A file now has the name of the folder, so nothing can be written below it. The slash at the
  // end is cut off because a file's path cannot have one.
  rmSync(folder, { recursive: true });
  writeFileSync(folder.replace(/\/$/, ''), 'in the way');
  // The listener must be there before the click. The closing 0 is the result of this run;
  // otherwise it would wait for a promise that only the click below can settle.
  await room.run(`window.answer = new Promise((done) => {
    const hear = ({ data }) => data.includes('getPicData') && done(data);
    document.querySelector('#listener embed').addEventListener('message', hear);
  }); 0`);
  await room.clicks('截屏');
  // The plugin must report the failure, and the page must not claim that the picture was saved.
  expect(await room.run('answer')).toContain('"code":1');
  expect(await room.reads()).not.toContain('截图已保存');
});

// This test is the last one, because it damages the lesson.
test('a damaged lesson shows an error, does not count as watched, and keeps its position', async () => {
  let room = await lessons.open('single');
  await room.stopsAt('fractions', 0.5);
  await room.leaves();
  await lessons.backHome();
  // The home window's page can see what another one has saved a moment later.
  const place = async (): Promise<number> => {
    // A record without a position of its own counts as being at `played`.
    const { played, position = played } = (await records())['71018110'];
    return position;
  };
  // Half of the 40 seconds is 20. The records are copied only once this has arrived, or the
  // comparison at the end would use an old state.
  await expect.poll(place, soon).toBe(20);
  const before = await records();
  const folder = lessons.folderOf('single');
  // The playlist is replaced by plain text that is not in its stored form, so the player cannot
  // read it.
  writeFileSync(join(folder, 'fractions.m3u8'), 'damaged');
  room = await lessons.open('single');
  await room.sees(BROKEN);
  await room.clicks('刷新');
  // Pressing play on a lesson without content must not look like reaching its end.
  await room.clicks('播放');
  expect(await room.reads()).not.toContain(FINISHED);
  await room.leaves();
  await lessons.backHome();
  // The whole records are compared, so neither the time watched nor the position of any lesson may
  // have changed.
  expect(await records()).toEqual(before);
});
