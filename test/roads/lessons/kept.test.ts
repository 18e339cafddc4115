/*
 * Checks where a client keeps lessons and notes, and who can read them afterwards. The tests share
 * one client, which starts on a data directory that already holds a lesson in an older layout.
 * Files are looked up on the disk directly, while records and lists are asked for through the
 * client's home page. The last test goes furthest: it downloads lessons, plays them in a page
 * opened from the client's own folder, and then tries the same addresses from a page of another
 * site.
 */
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import { localAddress } from '@/hybrid/sharedIPC/localAddress';
import { segmentsOf } from '@school/media/videos';
import { downloadTask, notes, recordings } from '@school/recordings';
import { zipOf } from '@test/support/archives';
import { clientPath, testPath } from '@test/support/clientSystem';
import { localFolder, patience, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { Downloads, UID, wholeSegments } from './downloads';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const school = await schoolOfFile();
let home: Downloads;

async function write(path: string, content: string): Promise<string> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, content);
  return path;
}

// The old lesson has to be on the disk before the client starts, since the first test expects it
// to be taken over after that first start.
beforeAll(async () => {
  const dataDir = await testFolder();
  const old = join(localFolder({ dataDir }), 'CacheFiles/old');
  // The `prop` file holds plain `name=value` lines with CRLF ends, but its `AllParams` is JSON in
  // base64.
  const params = Buffer.from(JSON.stringify({ uid: UID, lessonId: 1, url: 'u' })).toString('base64');
  await write(join(old, 'prop'), `current=5\r\ntotal=5\r\nAllParams=${params}\r\n`);
  for (const name of ['a.m3u8', '0.ts']) await write(join(old, name), name);
  home = await Downloads.start(school, dataDir);
});

/**
 * Turns a method with a callback into a promise of the `data` in its answer. The other fields of
 * the answer are dropped.
 */
const askFiles = (method: string, options: object) =>
  home.run(`new Promise((done) => files.${method}(${JSON.stringify(options)}, ({ data }) => done(data)))`);

test('lessons that an older client has downloaded are listed after the first start', async () => {
  // The home page can be ready before the old lessons have been taken over, so the test waits for
  // this mark in the store before it asks for the list.
  await home.client.waitFor(() => home.client.do('store', { get: 'OFFLINE_TRANSFER' }), patience);
  const path = join(home.folderOf('old'), 'a.m3u8');
  // The id is the name of the old folder, `current` and `total` come from lines of its `prop`
  // file, and `lessonId` comes from the decoded `AllParams`.
  expect(await askFiles('getLectureTotalCache', { uid: UID })).toMatchObject({
    fileList: [{ id: 'old', lessonId: 1, status: 6, current: 5, total: 5, path: clientPath(path) }],
  });
  // The playlist and the segment have been brought over, but not the `prop` file, whose content
  // now lives in the record.
  expect(await readdir(dirname(path))).toEqual(['0.ts', 'a.m3u8']);
});

test('notes are saved in the folder that the pupil chooses', async () => {
  const folder = await testFolder();
  // The answer to the folder dialog is set beforehand, because the download of the notes asks for
  // a folder.
  await home.client.do('dialog', { answer: clientPath(folder) });
  await home.ask('downloadNotes', { url: notes.url, name: notes.name });
  expect(await home.report(undefined, 'done')).toMatchObject({ code: 200 });
  expect(await readFile(join(folder, notes.name), 'utf8')).toBe(notes.content);
});

/** A page that requests an address itself and from a worker. */
const stranger = `<!doctype html><script>
  onmessage = async ({ data: url }) => {
    const ask = (url) => fetch(url).then(({ status }) => status, () => 404);
    const worker = new Worker(URL.createObjectURL(new Blob(['(' + ask + ')(' + JSON.stringify(url) + ').then(postMessage)'])));
    worker.onmessage = async ({ data }) => parent.postMessage([await ask(url), data], '*');
  };
</script>`;

test('lessons of each kind are kept in the pupil’s folder, and only the client’s pages can play them', async () => {
  const { client } = home;
  // The space, `#` and `%` have a meaning in addresses, and the first characters are not ASCII, so
  // playing works only if paths are escaped properly on the way.
  const root = join(await testFolder(), '课程 #1 100%');
  await askFiles('setDir', { type: 'cacheVideo', path: clientPath(root), create: true });
  // Lies in the chosen folder but belongs to no lesson. Further down, the player must get a 404
  // for it.
  const secret = await write(join(root, 'diary.txt'), 'mine');
  const tasks = Object.values(recordings).map((recording) => downloadTask(recording, UID));
  // The lessons download at the same time, but `Promise.all` keeps the order of the tasks, so
  // `ends[index]`, `tasks[index]` and the recording at that index belong together.
  const ends = await Promise.all(tasks.map((task) => home.download(task)));
  for (const [index, { rooms }] of Object.values(recordings).entries()) {
    const folder = join(root, 'video', `${UID}_${tasks[index].id}`);
    const segments = segmentsOf(rooms[0].video);
    expect(ends[index]).toMatchObject({ code: 200, path: clientPath(join(folder, `${rooms[0].video}.m3u8`)) });
    expect(await wholeSegments(folder, segments)).toHaveLength(segments.length);
  }
  // Lessons that are already there stay in their folder.
  await askFiles('setDir', { type: 'cacheVideo', path: '' });

  // The client answers requests of rooms only from the first class on.
  school.answer('/room', { body: '<title>Room</title><p>Room' });
  await home.run(
    `KCefClient.invokeMethod('GoClassRoom', '${JSON.stringify({ enter: school.url('course', '/room') })}')`,
  );
  await school.waitFor('/room', patience);

  school.answer('/stranger', { body: stranger });
  const body = `<title>Player</title><video muted></video><iframe src="${school.url('elsewhere', '/stranger')}"></iframe>`;
  const player = await write(join(localFolder(client), 'Temp/lecture/player/index.html'), body);
  // Not needed for playing: it is the file that `generalGetFile` has to find near the end of the
  // test.
  await write(join(dirname(player), 'a.json'), '{}');
  const url = `${localAddress(player)}?uid=${UID}&id=${tasks[2].id}`;
  const { pageId } = await client.do('open', { url, script: 'offlineBwPreload' }, patience);
  const run = (code: string) => client.do('run', { page: pageId, code }, patience);
  const execute = (name: string, options: object) =>
    run(`ZI2Dodeve.invokeMethod.executeMethod('${name}', ${JSON.stringify(options)})`);

  // Forgets the downloads, so that the check after the loop sees only what was requested while the
  // lessons were played.
  school.requests.length = 0;
  let lines: string[] = [];
  for (const { path } of ends) {
    // The path comes back in the client's form. `testPath` turns it into one that the test can
    // open, as it does for the segments listed inside.
    const playlist = testPath((await execute('getDecodeM3U8Path', { path })) as string);
    lines = (await readFile(playlist, 'utf8'))
      .split('\n')
      .filter((line) => line.endsWith('.ts'))
      .map(testPath);
    expect(lines.filter(existsSync)).toHaveLength(lines.length);
    // Jumping to half a second before the end saves playing the whole video. Segments last five
    // seconds, so a video of 50 seconds gives 10, which must equal the number of lines in the
    // playlist.
    const played = await run(`new Promise((done, fail) => {
      const video = document.querySelector('video');
      video.onerror = () => fail(new Error(video.error.message));
      video.onloadedmetadata = () => { video.currentTime = video.duration - 0.5; video.play(); };
      video.onended = () => done([Math.round(video.duration / 5), video.videoWidth]);
      video.src = ${JSON.stringify(localAddress(playlist))};
    })`);
    expect(played).toEqual([lines.length, 1280]);
  }
  expect(school.requests.filter(({ path }) => path.startsWith('/recordings/'))).toEqual([]);

  // `lines` still holds the playlist of the last lesson in the loop.
  const segment = JSON.stringify(localAddress(lines[0]));
  const status = (address: string) => run(`fetch(${address}).then(({ status }) => status)`);
  // The segment and the diary lie under the same chosen folder, so being in that folder is not
  // enough to be served.
  expect([await status(segment), await status(JSON.stringify(localAddress(secret)))]).toEqual([200, 404]);
  // `frames[0]` is the page from the other site. It posts back two results, its own and its
  // worker's, and counts a fetch that fails as 404.
  const strangers = `new Promise((done) => { onmessage = ({ data }) => done(data); frames[0].postMessage(${segment}, '*'); })`;
  expect(await run(strangers)).toEqual([404, 404]);
  // A file that a server has put among the segments is not shown as a page of the client.
  const planted = await write(join(dirname(lines[0]), '0.ts.html'), '<title>Planted</title>');
  // `contentDocument` is null if the player may not look into the frame, and the title is then
  // taken as empty. Only the planted title would fail the test.
  const framed = `new Promise((done) => {
    const frame = Object.assign(document.createElement('iframe'), { src: ${JSON.stringify(localAddress(planted))} });
    frame.onload = () => done(frame.contentDocument?.title ?? '');
    document.body.append(frame);
  })`;
  expect(await run(framed)).not.toBe('Planted');

  // Progress is saved for a known lesson and for an unknown one. The second must not create a
  // record.
  for (const id of [tasks[2].id, 'unknown'])
    await execute('saveOfflinePlayProgress', { uid: UID, id, playProgress: 40 });
  expect(await home.record(tasks[2].id)).toMatchObject({ status: 6, playProgress: 40 });
  expect(await home.record('unknown')).toBeFalsy();

  const folder = clientPath(dirname(player));
  const files = `new Promise((done) => ZI2Dodeve.invokeMethod.generalGetFile(${JSON.stringify({ path: folder })}, done))`;
  // The length of the list has to match too, so `index.html`, which lies in the same folder, must
  // not appear in it.
  expect(await run(files)).toMatchObject({ errNo: 0, file: [{ file: '{}', url: folder, fileKey: 'a.json' }] });
  school.answer('/part.zip', { body: await zipOf([{ name: 'top/part.js', content: 'part' }]) });
  const config = { url: school.url('www', '/part.zip'), tempDirectory: folder, filename: 'part', directory: folder };
  // The archive holds `top/part.js`, but the file is expected directly in the folder: the top
  // level of the archive is dropped.
  expect(await run(`ZI2Dodeve.invokeMethod.downloadFile(${JSON.stringify(config)})`)).toBe(folder);
  expect(await readFile(join(dirname(player), 'part.js'), 'utf8')).toBe('part');
});
