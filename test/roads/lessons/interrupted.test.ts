/*
 * Two tests kill a client in the middle of a lesson's download, start it again on the same data
 * directory, and compare what it asks the school for with what already lay whole on the disk. Both
 * use one school, whose list of requests is shared state: reading it through `takeAsked` also
 * empties it, so a call marks where the next period begins. The first test sets by number where
 * segments stall; the second leaves the moment of the kill to chance.
 */
import { randomBytes, randomInt } from 'node:crypto';
import { existsSync } from 'node:fs';
import { readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { encodeM3u8 } from '@/addons/natives/playlistCodec';
import { segmentsOf } from '@school/media/videos';
import { downloadTask, recordings } from '@school/recordings';
import { testPath } from '@test/support/clientSystem';
import { ownFolder, patience, schoolOfFile } from '@test/support/home';
import { Downloads, segmentLines, UID, wholeSegments } from './downloads';

vi.setConfig({ testTimeout: 300_000 });

const school = await schoolOfFile();

/** The segments that were requested since the last call. */
const takeAsked = (): string[] =>
  school.requests
    .splice(0)
    .map(({ path }) => basename(path))
    .filter((name) => name.endsWith('.ts'));

test('a lesson that is paused, and then killed in the middle of a segment, goes on where it was', async () => {
  const task = downloadTask(recordings.mixedRoom, UID);
  const segments = segmentsOf('adding');
  const names = segments.map(({ name }) => name);
  // The answer below reads this variable anew at each request, so raising it between two starts
  // moves the point at which the download gets stuck.
  let stallsFrom = 4;
  school.answer(/adding-\d+\.ts/, ({ path }) => {
    const index = names.indexOf(basename(path));
    return index >= stallsFrom ? { body: segments[index].content.subarray(0, 5000), endless: true } : undefined;
  });
  let home = await Downloads.start(school);
  const folder = home.folderOf(task.id);
  // With `stallsFrom` at 4 this waits for the partial files of segments 4 and 5, so both downloads
  // are known to be stuck halfway before the test goes on.
  const stalled = () =>
    home.client.waitFor(
      () => names.slice(stallsFrom, stallsFrom + 2).every((name) => existsSync(join(folder, `${name}.partial`))),
      patience,
    );

  await home.ask('startDownload', task);
  await stalled();
  expect(await home.report(task.id, 'progress')).toMatchObject({ code: 200, total: task.extInfo.fileSize });
  await home.ask('stopDownload', task.id);
  expect(await home.report(task.id, undefined)).toEqual({ code: 200, id: task.id });
  expect(await readdir(folder)).toEqual([...names.slice(0, 4), 'adding.m3u8']);

  // Drops the requests of the first run, so that the check after the kill sees those of the second
  // alone.
  takeAsked();
  stallsFrom = 8;
  await home.ask('startDownload', task);
  await stalled();
  await home.client.kill();
  // Segments 0 to 3 were whole and are not asked for again; 4 to 7 arrive, and 8 and 9 are the two
  // that stall. The names are sorted because parallel requests have no fixed order.
  expect(takeAsked().toSorted()).toEqual(names.slice(4, 10));

  stallsFrom = Infinity;
  home = await Downloads.start(school, home.client.dataDir);
  await home.client.waitFor(async () => (await home.record(task.id))?.status === 3, patience);
  const { code, path, total } = await home.download(task);
  expect(code).toBe(200);
  // Segments 8 and 9 were asked for before the kill but never completed, so they are fetched again
  // together with the rest.
  expect(takeAsked().toSorted()).toEqual(names.slice(8));
  expect(await home.record(task.id)).toMatchObject({ status: 6, path, total, current: total });
  expect(await wholeSegments(folder, segments)).toEqual(names);
  expect(await segmentLines(testPath(path))).toEqual(names);

  // After a power cut, the store may look like this.
  const store = join(ownFolder(home.client), 'config.json');
  // The copy must have caught up with the store before the kill, because the store is then
  // overwritten with zero bytes and the finished record has to survive that.
  await home.client.waitFor(async () => (await readFile(`${store}.copy`, 'utf8')) === (await readFile(store, 'utf8')));
  await home.client.kill();
  await writeFile(store, Buffer.alloc((await stat(store)).size));
  home = await Downloads.start(school, home.client.dataDir);
  expect(await home.record(task.id)).toMatchObject({ status: 6, path, total, current: total });
});

test('after being killed at random moments, the client completes half files and keeps whole ones', async () => {
  // 120 segments of 500,000 bytes make the 60,000,000 that the task below gives as its file size.
  const segments = Array.from({ length: 120 }, (_, index) => ({ name: `${index}.ts`, content: randomBytes(500_000) }));
  const address = (name: string) => school.url('www', `/long/${name}`);
  const content = segments.map(({ name }) => address(name)).join('\n');
  school.answer('/long/a.m3u8', { body: encodeM3u8({ content, filename: 'a.m3u8' }) });
  for (const one of segments) school.answer(`/long/${one.name}`, () => ({ body: one.content, delayMs: randomInt(60) }));
  const task = { type: 1, id: 'long', url: address('a.m3u8'), extInfo: { uid: UID, fileSize: 60_000_000 } };

  let home = await Downloads.start(school);
  const folder = home.folderOf(task.id);
  let whole: string[] = [];
  // `whole` is read when this is called, so the requests are compared with the segments found
  // after the previous kill.
  const fetchedAgain = () => takeAsked().filter((name) => whole.includes(name));
  for (let round = 0; round < 5; round++) {
    // Rounds 1 and 3 set `nativeDownload`, so each way of downloading has to go on with files that
    // the other has left.
    await home.ask('startDownload', { ...task, nativeDownload: round % 2 === 1 });
    await school.waitFor('/long/a.m3u8', patience);
    await pause(randomInt(200));
    await home.client.kill();
    home = await Downloads.start(school, home.client.dataDir);
    // This has to come before `whole` is renewed; otherwise segments fetched rightly in this round
    // would count as fetched again. In round 0 the list is still empty.
    expect(fetchedAgain()).toEqual([]);
    // Throws if a file with a segment's final name has other content, so a half file must not
    // carry that name after a kill.
    whole = await wholeSegments(folder, segments);
    // A record may have status 6 only if all 120 segments are there. With another status some may
    // be missing.
    expect((await home.record(task.id))?.status !== 6 || whole.length === segments.length).toBe(true);
  }
  const { code, path } = await home.download(task);
  expect([code, fetchedAgain()]).toEqual([200, []]);
  const names = segments.map(({ name }) => name);
  expect(await wholeSegments(folder, segments)).toEqual(names);
  expect(await segmentLines(testPath(path))).toEqual(names);
  // The segments and the playlist, 121 files: no partial file is left over.
  expect(await readdir(folder)).toHaveLength(segments.length + 1);
});
