// A pupil's whole day, only with clicks: the first start, a class, lessons to take along, an evening without network.
import { execFileSync } from 'node:child_process';
import { readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { lessons } from '@school/class/lesson';
import { recordings } from '@school/recordings';
import { startSchool } from '@school/server';
import { lessonById, pupil } from '@school/world';
import { startClient } from '@test/support/client';
import { homeWindow, localFolder, logsOf, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { keepSecret, secretsBelow, secretsInRequest } from '@test/support/secrets';
import { testFolder } from '@test/support/tracks';
import { HomeApp, startHomeApp } from './home/homeApp';
import { PlayerRoom } from './offline/playerRoom';
import { PlaybackRoom } from './playback/playbackRoom';

// Ten minutes, because the whole day runs as a single test.
vi.setConfig({ testTimeout: 600_000 });

const school = await schoolOfFile(startSchool);
/** Makes the teacher ten times as fast. */
school.answer('/api/class/enter', (request) => void (request.query.pace = '10'));

const titleOf = ({ lessonId }: { lessonId: number }): string => lessonById(lessonId)!.name;

/**
 * Signs in by text message. The countdown must be visible before the code is read, because `texts`
 * is read at once, without waiting. Too early, its last entry could be missing or belong to an
 * earlier request.
 */
async function signIn(app: HomeApp): Promise<void> {
  await app.person.clicks('学习');
  await app.person.clicks('去登录');
  await app.person.types('请输入手机号', pupil.phone);
  await app.person.clicks('获取验证码');
  await app.person.sees('s后重试');
  await app.person.types('请输入短信验证码', school.passport.texts.at(-1)!.code);
  await app.person.clicks({ role: 'button', name: '登录' });
  await app.person.sees('课程');
}

/**
 * The button has the same name at each of the three steps. Each question is therefore awaited
 * first, or a click could answer the step before it.
 */
async function checkDevices(app: HomeApp): Promise<void> {
  await app.person.clicks('去检测');
  await app.person.clicks('开始检测');
  for (const question of ['是否可以听到声音？', '大声说话', '画面']) {
    await app.person.sees(question);
    await app.person.clicks('可以');
  }
  await app.person.clicks('完成检测');
}

/**
 * Goes through a class from the home page until the home window is back. The spy is set before the
 * room is entered, since it only records calls made after that, and the room object it catches is
 * needed to cut the connection later.
 */
async function attendClass(app: HomeApp): Promise<void> {
  const rooms = vi.spyOn(school.live, 'room');
  /** Waits for a visible view whose address contains `part`, and in which the code `what` is true. */
  const looksAt = async (part: string, what = 'true'): Promise<Person> => {
    // Gives undefined while no view fits, and otherwise the view itself, whose page id the
    // `Person` below gets. All windows are looked through again each time, as views come and go
    // during the class.
    const shown = async () => {
      for (const { views } of await app.client.windows()) {
        // A view of the right address can exist without being shown, so those that are at most 1
        // wide are passed over.
        for (const view of views.filter(({ url, bounds }) => url.includes(part) && bounds.width > 1)) {
          if (await app.client.run(view.pageId, `Boolean(${what})`)) return view;
        }
      }
    };
    return new Person(app.client, (await app.client.waitFor(shown, patience)).pageId, patience);
  };
  await app.person.clicks('进入教室');
  const room = await looksAt('/mix-room-live/room');
  await room.sees('林老师好！');
  // The last recorded call gave the room of this class. The refusal is set before the cut, so that
  // it already applies when the client loses its connection. The class must then go on to the
  // pupil's turn.
  const live = rooms.mock.results.at(-1)!.value as ReturnType<typeof school.live.room>;
  live.faults.refusals = 1;
  live.cut();
  await room.sees('现在轮到你了');
  await (await looksAt('/110_')).clicks({ role: 'button', name: 'B' });
  // The address alone is not enough here. The view counts only once its button for the photo
  // exists.
  const camera = await looksAt('common-ui', `document.querySelector('[aria-label="拍照"]')`);
  await camera.clicks('拍照');
  await camera.clicks('提交');
  await room.sees('已下课');
  await room.clicks('离开教室');
  await homeWindow(app.client);
}

async function takeAlong(app: HomeApp): Promise<void> {
  await app.person.clicks('下载课程');
  for (const _ of Object.values(recordings)) await app.person.clicks({ role: 'button', name: '下载' });
  // Splitting gives one part more than there are matches, so more than 3 parts means that at least
  // three lessons are marked as downloaded.
  await app.until(`document.body.innerText.split('已下载').length > 3`, patience);
}

// Two clients run one after the other on the same `dataDir`. The second one never signs in, so the
// pupil's name, the lessons and the progress it shows must come from what the first has left on
// the disk.
test('a pupil attends a class, keeps lessons, and watches them without a network', async () => {
  const dataDir = await testFolder();
  const morning = await startHomeApp(school, { signedIn: false, dataDir });
  await signIn(morning);
  // Waits until the journal has a second `Login` entry and takes its fourth item. The part of the
  // cookie after the first dot is registered as a secret, which the checks at the end look for in
  // logs and requests.
  const [, , , cookie] = await morning.client.waitFor(async () => (await morning.journal('Login'))[1]);
  keepSecret('login', String(cookie).split('.')[1]);
  // While the timetable loads, it can jump back to today under the mouse, and the click misses the earlier lesson.
  await morning.client.waitFor(async () => {
    await morning.person.clicks('三年级数学：分数');
    // Waits for the next page, because the one before also shows the lesson's name and would get the click.
    await new Person(morning.client, morning.page, 5000).sees('课程大纲');
    return true;
  }, patience);
  await morning.person.clicks(titleOf({ lessonId: lessons.live }));
  await checkDevices(morning);
  await attendClass(morning);
  await takeAlong(morning);
  // The client is killed and not closed, so only what has already reached the disk is there for
  // the next start.
  await morning.client.kill();
  const temp = join(localFolder(morning.client), 'Temp');
  // `utimesSync` takes seconds, hence the division by 1000. 61 days of 86,400 seconds each are
  // taken off.
  const longAgo = Date.now() / 1000 - 61 * 86_400;
  for (const path of readdirSync(temp, { recursive: true, encoding: 'utf8' })) {
    utimesSync(join(temp, path), longAgo, longAgo);
  }

  // Every request to the school is dropped from before the start, until `back` is called. The
  // event below only tells the client about it.
  const back = school.answer(() => true, { drop: true });
  const client = await startClient({ school, dataDir });
  await client.raise('network', 'offline');
  const { id, pageId } = await homeWindow(client, '/new-front-win-client/');
  const atHome = new Person(client, pageId, patience);
  await atHome.sees(pupil.nickname);
  await atHome.clicks('回放缓存');
  await atHome.clicks('已下载');
  for (const recording of [recordings.single, recordings.threeSplit]) {
    await atHome.clicks(`播放${titleOf(recording)}`);
    const room = await PlaybackRoom.find(client);
    await room.shows(recording.rooms[0].video, 0, 20);
    // Leaving the recordings halfway is what the percentages in the list and the continuation in
    // the evening rest on.
    await room.stopsAt(recording.rooms[0].video, 0.5);
    await room.leaves();
  }
  await atHome.clicks(`播放${titleOf(recordings.mixedRoom)}`);
  const room = await PlayerRoom.find(client);
  await room.plays();
  await room.leaves();
  // Two lessons must show between 50% and 69%. `[^]*` also matches line breaks, so they may be far
  // apart in the text.
  await expect.poll(atHome.reads, { timeout: patience }).toMatch(/已观看[56]\d%[^]*已观看[56]\d%/);

  // The school has to answer again before the client and the page hear that they are online, or
  // their first requests would still be dropped.
  back();
  await client.raise('network', 'online');
  await client.run(pageId, 'dispatchEvent(new Event("online"))');
  const evening = new HomeApp(client, id, pageId);
  await evening.isUp();
  // The class has left its packages two months ago. Once the school has told the date, only what belongs to the lessons is
  // still there.
  const packages = (): string[] => readdirSync(join(temp, 'lecture')).sort();
  await expect.poll(packages, { timeout: patience }).toEqual(['THEME_ROOM', 'UI_CONFIG']);
  // The lesson continues where the pupil has left it.
  await evening.person.clicks('学习');
  await evening.person.clicks('离线课程');
  await expect.poll(evening.person.reads, { timeout: patience }).toMatch(/已观看[56]\d%/);
  await evening.person.clicks(`播放${titleOf(recordings.single)}`);
  const again = await PlaybackRoom.find(client);
  // The third argument is left out and 20 is now the lower bound, so a recording that starts from
  // the beginning does not pass.
  await again.shows(recordings.single.rooms[0].video, 20);
  await again.leaves();
  await evening.isUp();
  await evening.person.clicks('返回');
  await evening.person.clicks('我的');
  await evening.person.clicks('退出登录');
  await evening.person.clicks('确认');
  await evening.person.clicks('学习');
  await evening.person.sees('你还没有登录哦～');
  await evening.person.clicks('退出');
  expect(await client.ended).toMatchObject({ code: 0, stderr: '' });
  // `args` lists whole command lines. The test's own folder is in those of its client, so no other
  // program is counted. It is polled because processes may take a moment to end.
  const processes = () => execFileSync('ps', ['-eo', 'args'], { encoding: 'utf8' }).split('\n');
  await expect.poll(() => processes().filter((one) => one.includes(dataDir)), { timeout: patience }).toEqual([]);

  expect(logsOf(client)).not.toMatch(/uncaught|unhandled/i);
  expect(secretsBelow(join(localFolder(client), 'log'))).toEqual({});
  // The headers are left out, since the cookie of each request to the school contains the login.
  const told = school.requests.filter(({ url, body }) => secretsInRequest({ url, headers: {}, body }).length > 0);
  // Comparing addresses and not just a count makes a failure show which requests carried the
  // secret.
  expect(told.map(({ url }) => url)).toEqual([]);
});
