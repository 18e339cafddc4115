/*
 * Plays streams of the trial school in a real room and checks the player by its events, its status
 * and the colours in its canvases. One school and one room serve all tests, so they share the
 * page's globals. Most tests call `begin` or `make` there, which cleans up the previous player and
 * resets the list of events before a new one starts. Tests that need a page of their own open
 * another view or room. The code in the strings runs in the page, and only its results come back
 * to be compared.
 */
import { readFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { playlistOf, videos } from '@school/media/videos';
import { downloadTask, recordings, streamUrl, videoBase } from '@school/recordings';
import type { School } from '@school/server';
import { written } from '@test/support/home';
import { near } from '@test/support/pictures';
import { startTrialSchool } from '@test/support/trial/school';
import { openRoom, type Room } from '../room/openRoom';
import { hiddenView, playerPage, policy } from './playerPage';

// On a busy machine, it takes long to start a client and enter a room.
vi.setConfig({ hookTimeout: 120_000 });

let school: School;
let room: Room;
beforeAll(async () => {
  school = await startTrialSchool();
  room = await openRoom(school, playerPage, { policy });
});
afterAll(() => school.close());

/**
 * Wraps the code in an async function, so it can use `await` and has to `return` its result.
 * `room.run` takes a bare expression instead.
 */
const run = (code: string): Promise<unknown> => room.run(`(async () => { ${code} })()`);
/**
 * Evaluates the condition in the page again and again until it holds, for 30 seconds at most.
 */
const until = (condition: string): Promise<unknown> => room.client.waitFor(() => room.run(condition), 30_000);

/**
 * In the order of the page's canvases: first the course-ware, then the teacher.
 */
const coloursOf = (video: keyof typeof videos) => [near(videos[video].courseware), near(videos[video].teacher)];

function playlist(name: string, body: string): string {
  school.answer(`/${name}.m3u8`, { body, headers: { 'content-type': 'application/vnd.apple.mpegurl' } });
  return school.url('static', `/${name}.m3u8`);
}

test.each(['KrvMediaPlayer', 'KrvMediaPlayerNew'])('%s shows each rectangle in its canvas', async (kind) => {
  await run(`await begin('${streamUrl('adding')}', '${kind}')`);
  // `begin` returns at the first picture, so the status is that of a playing stream, 3. Further
  // down, 4 follows a pause, 5 the end and 6 an error.
  expect(await room.run('[heard, player.getStatus(), Math.round(player.getDuration(id))]')).toEqual([
    ['onPrepared', 'onFirstVideo'],
    3,
    60,
  ]);
  expect(await room.run('colours()')).toEqual(coloursOf('adding'));
  // `make` sets both widths to 20, so these sizes come from the player and not from the page.
  expect(await room.run('canvases.map(({ width, height }) => [width, height])')).toEqual([
    [960, 720],
    [320, 240],
  ]);
  // The player keeps drawing pictures.
  await room.run('canvases[1].width = 20');
  // The width comes back only if the player sets it again with a later picture.
  await until('canvases[1].width === 320 && player.getCurrentPosition() > 0.2');
});

test('a downloaded lesson plays without the school', async () => {
  const { client } = room;
  // Opens a room page of its own, with a preload script if one is given, and returns its number.
  const open = async (script?: string): Promise<number> =>
    (await client.do('open', { url: school.url('course', '/room?uid=9&id=5'), script }, 60_000)).pageId;
  const home = await open();
  const task = JSON.stringify(downloadTask(recordings.mixedRoom, 9, '5'));
  // The pupil's number has to be the same here, in the task, in the room's address and in the key
  // under which the status is stored.
  await client.do('store', { set: { 'appInfo.uid': 9 } });
  await client.run(home, `new KCefClient.LectureDownloadManager().startDownload(${task}, () => {})`);
  const DOWNLOADED = 6;
  const status = (): Promise<unknown> => client.do('store', { get: 'OFFLINE_CACHE_DATA.9.5.status' });
  await client.waitFor(async () => (await status()) === DOWNLOADED, 40_000);
  // The page itself still comes from the school, so it has to be open before the school stops
  // answering.
  const page = await open('offlineBwPreload');
  // From here on every request is dropped, so the stream can only come from the disk. This ends
  // with the test, since the others need the school.
  onTestFinished(school.answer(() => true, { drop: true }));

  // Seeking to 59 of 60 seconds leaves one second to play. The race with "onError" ends a failed
  // run at once, and the list of events then tells which of the two came.
  const shown = await client.run(
    page,
    `(async () => {
      const { invokeMethod, extInfo } = ZI2Dodeve;
      await begin(await invokeMethod.executeMethod('getDecodeM3U8Path', { path: extInfo.path }), 'KrvMediaPlayer');
      const first = colours();
      player.seekTo(id, 59);
      await Promise.race([hear('onCompleted'), hear('onError')]);
      return [first, heard.join(' '), Math.round(player.getCurrentPosition())];
    })()`,
  );
  expect(shown).toEqual([coloursOf('adding'), 'onPrepared onFirstVideo onSeekCompleted onCompleted', 60]);
});

test('rectangles of the video that begin or end at odd pixels are shown as well', async () => {
  // `make` reads the rectangles when it creates the player, so they are replaced only around this
  // one `begin`. The tests that follow need the usual ones.
  const shown = await run(`
    const usual = rectangles;
    rectangles = { lecture_rect: '1,1,301,201', teacher_rect: '961,3,99,99' };
    await begin('${streamUrl('comparing')}');
    rectangles = usual;
    return colours();`);
  expect(shown).toEqual(coloursOf('comparing'));
});

test('a film that was recorded upside down is shown as it was meant', async () => {
  // The film is changed in memory only. Its path is relative to the folder in which the tests are
  // started.
  const film = await readFile('school/media/guide.mp4');
  // The header of the picture's track says how far to turn the pictures.
  const turn = film.indexOf('tkhd') + 44;
  // Factors 0 and 4 of the matrix scale the width and the height. They have 16 bits behind the
  // point, so -0x10000 is -1, and both together turn the picture by 180 degrees.
  for (const factor of [0, 4]) film.writeInt32BE(-0x10000, turn + 4 * factor);
  // The test reads points back from the canvas, which a browser refuses for a film of another
  // origin that does not allow it.
  const headers = { 'content-type': 'video/mp4', 'access-control-allow-origin': '*' };
  school.answer('/turned.mp4', { body: film, headers });
  await run(`await begin('${school.url('static', '/turned.mp4')}')`);
  // The dark corner would otherwise be at the bottom on the right.
  expect(await room.run('colours()[0]')).toEqual(near('#182e2a'));
});

test('the player can pause, seek, change its speed, play to the end and start again', async () => {
  // Uses `make` and not `begin`, since `begin` would return only after the first picture, too late
  // for calls that come before the stream is open.
  await run(`
    await make('KrvMediaPlayerNew');
    player.prepareAndPlay(id, '${streamUrl('adding')}');
    // These calls come before the stream is open.
    player.setPlaySpeed(id, 2);
    player.setVol(id, 30);
    player.seekTo(id, 12);
    await hear('onSeekCompleted');`);
  // The player takes the volume in percent, so 30 becomes 0.3 at the element.
  expect(await room.run('[...elements].map(({ playbackRate, volume }) => [playbackRate, volume])')).toEqual([[2, 0.3]]);
  expect(await room.run('player.getCurrentPosition()')).toBeGreaterThanOrEqual(12);

  const state = 'return [player.getStatus(), player.getCurrentPosition(), [...elements][0].paused]';
  // Begins to listen in the same turn as the seek, so an event that comes later cannot be missed.
  const seek = (to: number): string => `player.seekTo(id, ${to}); await hear('onSeekCompleted');`;
  // A seek during a pause must not start the stream, so the position is exactly 58.
  expect(await run(`player.pause(id); ${seek(58)} ${state}`)).toEqual([4, 58, true]);
  // The speed is still 2, so the last two seconds take about one.
  expect(await run(`player.resume(id); await hear('onCompleted'); ${state}`)).toEqual([
    5,
    await room.run('player.getDuration(id)'),
    true,
  ]);
  expect(await run(`player.pause(id); ${seek(0)} ${state}`)).toEqual([4, 0, true]);
  await room.run('player.resume(id)');
  await until('player.getStatus() === 3 && player.getCurrentPosition() > 0.2');
  // The first picture may come before or after the first seek, so it is left out.
  expect(await room.run('heard.filter((name) => name !== "onFirstVideo").join(" ")')).toBe(
    'onPrepared onSeekCompleted onSeekCompleted onCompleted onSeekCompleted',
  );
});

test('a seek to the current position, and one beyond the end, are also reported as completed', async () => {
  await run(`await begin('${streamUrl('warmUp')}'); player.seekTo(id, 0); await hear('onSeekCompleted')`);
  // A seek to 99 stops at the end of the stream, so it gives both events. Waiting for only one of
  // them could end before the other.
  await run(`player.seekTo(id, 99); await Promise.all([hear('onSeekCompleted'), hear('onCompleted')])`);
  expect(await room.run('player.getCurrentPosition() === player.getDuration(id)')).toBe(true);
});

// The addresses are functions because this table is built before `beforeAll` has set `school`.
test.each([
  ['no address', () => ''],
  ['no playlist', () => school.url('static', '/nothing.m3u8')],
  ['a text that is no playlist', () => playlist('text', 'What a pity.')],
  ['a playlist without its segments', () => playlist('lost', playlistOf('warmUp', '/lost/'))],
])('%s gives "onError"', async (_name, address) => {
  // `begin` returns the arguments of whichever event came first. These are the ones of "onError":
  // the player's number, a number and a text.
  expect(await run(`return begin('${address()}')`)).toEqual([
    await room.run('id'),
    expect.any(Number),
    expect.any(String),
  ]);
  // Without "onPrepared", since no stream was opened.
  expect(await room.run('[heard, player.getStatus()]')).toEqual([['onError'], 6]);
});

test('a broken stream continues from the next address, and another definition at the given position', async () => {
  // One segment has an address that leads nowhere, so this playlist opens and then breaks.
  const half = playlist('half', playlistOf('warmUp', videoBase('warmUp')).replace('warmUp-01', 'lost'));
  // In the high definition, the first address has no playlist, the second breaks on the way and
  // the third is whole. So the player has to change its address twice.
  const list = [
    { clarity: 'high', urls: [school.url('static', '/nothing.m3u8'), half, streamUrl('warmUp')] },
    { clarity: 'low', urls: [streamUrl('fractions')] },
  ];
  await run(`
    await make('KrvMediaPlayerNew', ${JSON.stringify(list)}, [], 'high');
    player.setPlaySpeed(id, 4);
    await player.startPlay({ stream_name: 'lesson', start_pos: 3 });
    await Promise.race([hear('onCompleted'), hear('onError')]);`);
  // Neither change shows from outside: no "onError", and "onPrepared" only once.
  expect(await room.run('heard')).toEqual(['onPrepared', 'onFirstVideo', 'onCompleted']);

  // The event names the stream as `startPlay` did. The position of at least 20 shows that the
  // other definition did not begin at its start.
  const [name, position] = (await run(`
    await player.switchDefinition('low', 20);
    await hear('onFirstVideo');
    return hear('onCurrentPosition');`)) as [string, number];
  expect([name, position >= 20]).toEqual(['lesson', true]);
  expect(await room.run('colours()')).toEqual(coloursOf('fractions'));

  // Without another address, it continues behind the lost segment.
  await run(`await begin('${half}'); player.setPlaySpeed(id, 4); await hear('onCompleted')`);
  expect(await room.run('heard')).toEqual(['onPrepared', 'onFirstVideo', 'onCompleted']);
});

test('a hidden view plays as well', async () => {
  const view = await hiddenView(room);
  await room.client.run(view, `begin('${streamUrl('review')}')`);
  expect(await room.client.run(view, '[heard, colours()]')).toEqual([
    ['onPrepared', 'onFirstVideo'],
    coloursOf('review'),
  ]);
  // This view has a player of its own, which the clean-up in the room's page does not reach.
  await room.client.run(view, 'player.destroy(id)');
});

test('after a player is destroyed, no decoder, timer or sound is left', async () => {
  // Counts timers by replacing the window's functions during the test, while the local names keep
  // the real ones. A timeout stays in the set even after it has run, so the player has to clear
  // every timer that it started. The player is destroyed during a seek, when work is still
  // pending. Then 300 ms pass, in which a decoder that was left would set the width again.
  const left = await run(`
    const timers = new Set();
    const { setTimeout, setInterval, clearTimeout, clearInterval } = window;
    const kept = (timer) => (timers.add(timer), timer);
    Object.assign(window, {
      setTimeout: (...args) => kept(setTimeout(...args)),
      setInterval: (...args) => kept(setInterval(...args)),
      clearTimeout: (timer) => (timers.delete(timer), clearTimeout(timer)),
      clearInterval: (timer) => (timers.delete(timer), clearInterval(timer)),
    });
    await begin('${streamUrl('adding')}');
    const before = timers.size;
    player.seekTo(id, 30);
    player.destroy(id);
    Object.assign(window, { setTimeout, setInterval, clearTimeout, clearInterval });
    canvases[1].width = 20;
    await new Promise((done) => setTimeout(done, 300));
    const [{ paused, readyState, networkState }] = elements;
    return { before, timers: timers.size, paused, readyState, networkState, width: canvases[1].width, heard };`);
  // The count before shows that timers were noticed at all. A state of 0 means that the element
  // has let go of its source, and no "onSeekCompleted" may follow the destruction.
  expect(left).toEqual({
    before: expect.toSatisfy((count: number) => count > 0) as number,
    timers: 0,
    paused: true,
    readyState: 0,
    networkState: 0,
    width: 20,
    heard: ['onPrepared', 'onFirstVideo'],
  });
});

test('the set-up of a player is logged, its process is monitored, and a crash is recorded', async () => {
  // A view of its own, since its page is crashed at the end.
  const view = await room.view({ name: 'player' });
  await room.client.run(view, `make('KrvMediaPlayerNew').then(() => make('KrvMediaPlayerNew'))`);
  // Both values that begin with "sesame" are made up, so that the logs can be searched for them
  // below.
  await room.client.run(
    view,
    `new ZI2Dodeve.KRVPLAYER.KrvLiveClient().initSdk('app', 'sesame1', { token: 'sesame2' })`,
  );
  const pid = String(await room.client.run(view, 'player.getCurrentProcessId()'));
  expect(Number(pid)).toBeGreaterThan(0);
  const listed = async (): Promise<string[]> =>
    String(await room.run(`ZI2Dodeve.invokeMethod.getMemoryData('PLAYER_PIDS')`)).split(',');
  // The number may reach the list a little later, so it is asked for repeatedly.
  await expect.poll(listed).toContain(pid);

  const logs = (): Promise<string> => written(room.client, /\/log\/.*\.log$/);
  await expect.poll(logs).toContain('[native player] initClient app');
  // The entry may contain escaped quotes, so backslashes are removed before it is compared.
  expect((await logs()).replaceAll('\\', '')).toMatch(
    /\[native player\] setupPlayerSdk \{"uid":"9","room_id":"7103","log_path":"[^"]+krvsdk","api_server":"api\./,
  );
  // This is checked only after the entries of the set-up are there. In an empty log, it would hold
  // for no reason.
  expect(await logs()).not.toContain('sesame');

  await room.client.do('crash', { page: view });
  await expect.poll(() => written(room.client, /player-crash\.log$/)).toContain('"version":"1.0.0"');
});
