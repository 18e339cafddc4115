// Older rooms, which are entered by a plain address, and the room of a downloaded lesson.
import { existsSync } from 'node:fs';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { roomLayout } from '@school/recordedRoom';
import { downloadTask, recordings } from '@school/recordings';
import { type Client, install, startClient } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { homeWindow, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();
let client: Client;
let home: WindowInfo;

const oldRoom = `<!doctype html><meta charset="utf-8"><title>Old room</title>
  <h1 class="lesson-name">Fractions</h1><button class="full-screen">Full screen</button>
  <button onclick="KCefClient.invokeMethod('ExitClassRoom', 'bye')">Leave</button>`;

/** Replaces the player of mixed-room lessons. */
const player = `<!doctype html><meta charset="utf-8"><title>Player</title><video id="video" width="320" height="180" muted autoplay></video>
  <script>
    const { invokeMethod, extInfo } = ZI2Dodeve;
    var playlist = invokeMethod.executeMethod('getDecodeM3U8Path', { path: extInfo.path });
    playlist.then((path) => (video.src = path));
  </script>
  <button onclick="ZI2Dodeve.invokeMethod.exitClassRoom()">Leave</button>`;
const mixedRoom = { offline: true, url: 'file:///players/room.html', uid: 7, id: '9' };

beforeAll(async () => {
  school.answer({ path: /^\/(math|english)-live\// }, { body: oldRoom });
  // An installed client has its own copy of the built-in pages, to which the test can add one.
  const program = await install(school);
  const pages = join(program.folder, 'resources/app/static/players');
  await mkdir(pages);
  await writeFile(join(pages, 'room.html'), player);
  await writeFile(join(pages, 'videoplayer_tss.html'), oldRoom);
  client = await startClient({ school, program, runtime: { offlineSanliveRoom: 'players' } });
  home = await homeWindow(client);
  await atHome(`window.exits = []; KCefClient.addEventListener('OnExitVideoShow', ({ arg }) => exits.push(arg))`);
});

afterEach(async () => {
  for (const { id } of await others()) await client.do('close', { window: id }).catch(() => undefined);
  await backHome();
});

const atHome = (code: string): Promise<unknown> => client.run(home.pageId, code);
const others = async (): Promise<WindowInfo[]> => (await client.windows()).filter(({ id }) => id !== home.id);
const isHomeVisible = async (): Promise<boolean> =>
  (await client.windows()).some(({ id, visible }) => id === home.id && visible);
const enter = (option: string | object): Promise<unknown> =>
  atHome(
    `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(typeof option === 'string' ? option : JSON.stringify(option))})`,
  );

/** Waits until the room is the only visible window. */
const inRoom = (part: string): Promise<WindowInfo> =>
  client.waitFor(async () => {
    const [room, ...more] = await others();
    if (!room?.visible || !room.url.includes(part) || more.length > 0 || (await isHomeVisible())) return null;
    // On a busy machine, the overlay disappears before the page has loaded.
    return (await client.run(room.pageId, 'document.title && document.readyState === "complete"')) ? room : null;
  }, patience);

async function backHome(): Promise<void> {
  await client.waitFor(async () => (await isHomeVisible()) && (await others()).length === 0, patience);
  expect(await client.do('awake')).toEqual([]);
}

/** The title of the message that the pupil gets instead of a room, with the home window. */
async function boxAfter(cause: () => Promise<unknown>): Promise<string> {
  const { length } = await client.do('dialogs');
  await client.do('dialog', { answer: 0 });
  await cause();
  const box = await client.waitFor(async () => (await client.do('dialogs'))[length], patience);
  await backHome();
  return box.title;
}

describe('a room of the first generation', () => {
  const address = school.url('course', '/math-live/live-room?lessonId=1&courseId=2');

  test('opens below its loading picture, refuses a second room, and is left by its page', async () => {
    let release = (): void => {};
    const held = new Promise<undefined>((done) => (release = () => done(undefined)));
    const undo = school.answer('/math-live/live-room', () => held);
    await enter(`${address}&bizLine=${encodeURIComponent('{"bizType":"3"}')}`);
    await client.waitFor(async () => {
      const [room, overlay] = await others();
      return overlay?.visible && overlay.url.endsWith('/loading/velk.html') && !room.visible;
    }, patience);
    expect((await school.waitFor('/math-live/live-room', patience)).headers.pragma).toBe('no-cache');
    release();
    undo();
    const room = await inRoom('/math-live/');
    expect(await client.do('awake')).toHaveLength(1);
    const styles = `(({ zIndex, appRegion }) => zIndex + appRegion)(getComputedStyle(document.querySelector('h1')))`;
    await client.waitFor(async () => (await client.run(room.pageId, styles)) === '0drag');

    school.requests.length = 0;
    await enter(school.url('course', '/english-live/room?lessonId=3&courseId=2'));
    await client.waitFor(() => client.output.includes('被拒绝的教室地址'));
    // The client uses the rules of the open class again.
    await school.waitFor(({ path, url, body }) => path.includes('cloud') && /lessonId=1\b/.test(url + String(body)));
    expect((await others()).map(({ id }) => id)).toEqual([room.id]);

    const pupil = new Person(client, room.pageId);
    for (const isFull of [true, false]) {
      await pupil.clicks('Full screen');
      await client.waitFor(async () => (await client.run(room.pageId, '!!document.fullscreenElement')) === isFull);
    }
    await pupil.clicks('Leave');
    await backHome();
    await expect.poll(() => atHome('exits.at(-1)')).toEqual([room.id, ['bye']]);
  });

  test('is left by a pupil who closes its loading picture', async () => {
    let release = (): void => {};
    const held = new Promise<undefined>((done) => (release = () => done(undefined)));
    onTestFinished(school.answer('/math-live/live-room', () => held));
    await enter(address);
    const overlay = await client.waitFor(
      async () => (await others()).find(({ url, visible }) => visible && url.includes('/loading/')),
      patience,
    );
    await client.do('cross', { window: overlay.id });
    // The room must not open any more, even if its page loads now.
    release();
    await backHome();
  });

  test('is reloaded after two crashes of a plug-in, but not after the third', async () => {
    await enter(address);
    const { pageId } = await inRoom('/math-live/');
    const crash = async (): Promise<void> => {
      await client.run(pageId, 'window.isOld = true');
      await client.raise('plugin', 'crashed', pageId, 'player', '1.0');
    };
    for (let count = 0; count < 2; count++) {
      await crash();
      await client.waitFor(() => client.run(pageId, '!window.isOld && document.readyState === "complete"'));
    }
    await crash();
    // If the page were reloaded, the school would have got the request by the time of this answer.
    expect(await client.run(pageId, `fetch('/english-live/ping').then(() => window.isOld)`)).toBe(true);
    expect(school.requests.filter(({ path }) => path === '/math-live/live-room')).toHaveLength(3);
    expect(await client.do('store', { get: 'pluginCrashNmu' })).toBe(3);
  });

  test('whose page cannot be loaded ends with an error message', async () => {
    school.answer('/san-live/room', { drop: true });
    expect(await boxAfter(() => enter(school.url('course', '/san-live/room?lessonId=1')))).toBe('直播间异常');
  });

  test('whose page crashes ends in the error box', async () => {
    await enter(address);
    const { pageId } = await inRoom('/math-live/');
    expect(await boxAfter(() => client.do('crash', { page: pageId }))).toBe('直播间异常');
  });
});

describe('the room of a downloaded lesson', () => {
  const playing = ({ pageId }: WindowInfo): Promise<unknown> =>
    client.waitFor(() => client.run(pageId, 'video.currentTime > 0 && video.duration === 60'), patience);

  beforeAll(async () => {
    const task = JSON.stringify(downloadTask(recordings.mixedRoom, mixedRoom.uid, mixedRoom.id));
    await atHome(`KCefClient.invokeMethod('Login', '13800000007', 7, 'cookie');
      new KCefClient.LectureDownloadManager().startDownload(${task}, (report) => (window.report = report))`);
    expect(await client.waitFor(() => atHome('window.report?.type === "done" && report'), patience)).toMatchObject({
      code: 200,
    });
  });

  test('plays it without the school, and gives the home window back', async () => {
    onTestFinished(school.answer(() => true, { drop: true }));
    await enter(mixedRoom);
    const room = await inRoom('/players/room.html?uid=7&id=9');
    expect(await client.do('awake')).toHaveLength(1);
    expect(await client.run(room.pageId, 'ZI2Dodeve.extInfo.extInfo.uiConfig')).toEqual(roomLayout);
    const lines = (await readFile((await client.run(room.pageId, 'playlist')) as string, 'utf8')).split('\n');
    expect(lines.filter((line) => existsSync(line))).toHaveLength(12);
    await playing(room);

    await atHome('exits.length = 0');
    await new Person(client, room.pageId).clicks('Leave');
    await backHome();
    await expect.poll(() => atHome('exits.length')).toBe(1);
  });

  test('is opened once if it is requested twice, and can be left', async () => {
    await enter(mixedRoom);
    const first = await client.waitFor(async () => (await others())[0]);
    await enter(mixedRoom);
    await client.waitFor(async () => (await others()).every(({ id }) => id !== first.id));
    const room = await inRoom('/players/room.html');
    await playing(room);
    expect(await client.do('awake')).toHaveLength(1);
    await new Person(client, room.pageId).clicks('Leave');
    await backHome();
  });

  test('is replaced by a live room, and does not open beside one', async () => {
    await enter(mixedRoom);
    await inRoom('/players/room.html');
    await enter({ enter: school.url('course', '/english-live/mixed?lessonId=5') });
    const live = await inRoom('/english-live/mixed');
    await enter(mixedRoom);
    await client.waitFor(() => /被拒绝的教室地址.*room\.html/.test(client.output));
    expect((await others()).map(({ id }) => id)).toEqual([live.id]);
    expect(await client.do('awake')).toHaveLength(1);
    await client.run(live.pageId, 'void setTimeout(() => ZI2Dodeve.invokeMethod.exitClassRoom())');
    await backHome();
  });

  test('whose page crashes ends in the error box', async () => {
    await enter(mixedRoom);
    const { pageId } = await inRoom('/players/room.html');
    expect(await boxAfter(() => client.do('crash', { page: pageId }))).toBe('直播间异常');
  });

  test.for([
    [{ url: 'file:///../core/client/src/index/main.js' }, '进教室异常'],
    [{ id: 'deleted' }, '进教室异常'],
    [{ url: 'file:///players/none.html' }, '直播间异常'],
  ] as const)('with %j is the box %s', async ([wrong, title]) => {
    expect(await boxAfter(() => enter({ ...mixedRoom, ...wrong }))).toBe(title);
  });
});

// This test is the last one, because the home window stays on its offline page.
test('without network a recorded lesson opens in the built-in player', async () => {
  await client.raise('network', 'offline');
  await atHome(`KCefClient.invokeMethod('offline')`);
  await homeWindow(client, 'client.invalid');
  const query = '?os=stuwin&lessonVideo=%2Fa%2Fb.m3u8';
  await client.waitFor(() => atHome('Boolean(window.KCefClient)'));
  await enter(`${String(await atHome('origin'))}/elearning/course/local_videoplayer_tss${query}`);
  const room = await inRoom(`/players/videoplayer_tss.html${query}&offinep=/elearning/course/local_videoplayer`);
  await client.run(room.pageId, `setTimeout(() => KCefClient.invokeMethod('VideoShowExit'))`);
  await backHome();
});
