/*
 * Tests how offline lessons are kept on the disk: names and playlists, the scan for lost files,
 * moved or unplugged folders, and the takeover from an older client. The tests work on real
 * folders, `video` and `oldRoot`, and on the records in `localData`, and compare both after a
 * simulated start of the client. Such a start is mostly a call of `prepareOfflineRoot`. Folders
 * and records are shared by the tests, so they are cleared before each one.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { mapValues } from 'lodash-es';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { forgetFormerRoot, getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { getOfflineDataFromLocalData, removeOffLineLectureFiles } from '@/common/system/file-manager/lessons';
import { listedLessons } from '@/common/system/file-manager/reach';
import { baseRegedit, DivoDadevivSetting } from '@/common/system/os/regedit';
import { APP_USER_LOCAL_SANLIVE_OFFLINE_PATH as oldRoot } from '@/config/paths';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import { notOnMac } from '@test/support/systems';
import { compatibleSanLiveFiles, isOfflineTransferDone } from './migration';
import { createTempM3U8File } from './playback';
import { encodeM3u8, getM3U8FileNameFromURL, segmentNames } from './playlist';
import { prepareOfflineRoot } from './prepare';
import { scanLocalOffLineFile } from './scan';

/**
 * Read once, before a test sets `cacheVideo`. Its parent serves below as the client's own root.
 */
const video = getOfflineVideoPath();

function write(path: string, content = 'content'): string {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return path;
}

// `cacheVideo` is not reset here, so a test that leaves another value there has to reset it
// itself.
beforeEach(() => {
  localData.reset(['OFFLINE_CACHE_DATA', 'OFFLINE_TRANSFER', 'OWN_ROOT']);
  for (const folder of [video, oldRoot]) rmSync(folder, { recursive: true, force: true });
});

// The name is what follows the last slash of the path. A slash in the query does not count, an
// encoded one (%2F) does, and without a slash there is no name.
it.each([
  ['https://h/a/lesson.m3u8?next=/b/c.m3u8', 'lesson.m3u8'],
  ['https://h/a%2F%E8%AF%BE.m3u8', '课.m3u8'],
  ['C:\\a\\lesson.m3u8', 'lesson.m3u8'],
  ['lesson.m3u8', ''],
])('the playlist of %s is "%s"', (url, name) => expect(getM3U8FileNameFromURL(url)).toBe(name));

it('gives each segment a different name, taken from its path', () => {
  const lines = [
    'https://cdn.tsx.test/a/0.ts?sign=/x',
    'https://h/b/0.ts',
    'https://h/../../1.ts\r',
    'https://h/b/0.ts',
  ];
  // The second 0.ts comes from another address and gets a prefix. The last line repeats the second
  // address, so it adds no entry, and four lines give three names. The title "a.ts" after #EXTINF
  // is not taken for a segment.
  expect([...segmentNames(['#EXTINF:5,a.ts', ...lines].join('\n')).values()]).toEqual(['0.ts', '1-0.ts', '1.ts']);
  // No name can be made from these: a relative address, one with ".ts" only in its host, and a
  // name with a colon, which Windows would read as a drive.
  for (const line of ['../../0.ts', 'https://cdn.tsx.test/a', 'https://h/C:0.ts']) {
    expect(() => segmentNames(line), line).toThrow();
  }
});

it('writes a playable playlist, but not for other files or for files outside of the lessons', async () => {
  // The percent sign begins no valid escape, so decoding this path like a URL would fail. The
  // folder also ends in .m3u8, like a playlist.
  const folder = join(video, '100% a.m3u8');
  const path = write(join(folder, 'a.m3u8'), encodeM3u8({ content: '#EXTM3U\n0.ts\n', filename: 'a.m3u8' }));
  expect(readFileSync(await createTempM3U8File(path), 'utf8')).toBe(`#EXTM3U\n${folder}/0.ts\n#EXT-X-ENDLIST\n`);
  // The playlist cannot be written, as on a full disk. Pages still get it.
  const list = await createTempM3U8File(path);
  rmSync(list);
  // A folder that is not empty now has the name of the playlist, so writing the file fails.
  mkdirSync(join(list, 'in the way'), { recursive: true });
  const served = vi.spyOn(host.session, 'servePlaylist');
  expect(await createTempM3U8File(path)).toBe(list);
  expect(served).toHaveBeenCalledWith(list, expect.stringContaining('0.ts'));
  rmSync(list, { recursive: true });
  // As text this path begins with the lessons' folder, but it leads to its parent. Its content is
  // a valid playlist, so only the place can be the reason for refusing it.
  const outside = write(`${video}/../a.m3u8`, readFileSync(path, 'utf8'));
  for (const other of [outside, write(join(video, 'b.m3u8')), join(video, 'none.m3u8'), write(join(video, 'c.txt'))]) {
    expect(await createTempM3U8File(other)).toBe('');
  }
});

it('a playlist that others have written leads to no file outside of its lesson', async () => {
  const folder = join(video, '7_a');
  const lines = ['0.ts', '../../secret.ts', '/etc/passwd', '\\\\host\\share\\1.aac'];
  const path = write(join(folder, 'a.m3u8'), encodeM3u8({ content: lines.join('\n'), filename: 'a.m3u8' }));
  const list = readFileSync(await createTempM3U8File(path), 'utf8').split('\n');
  // Only the last part of each line is kept and looked up in the lesson's own folder. This holds
  // for climbing, absolute and Windows network paths.
  expect(list.slice(0, 4)).toEqual(['0.ts', 'secret.ts', 'passwd', '1.aac'].map((name) => `${folder}/${name}`));
});

it('a lesson in an earlier root is kept until the pupil removes it, and then its files go', async () => {
  const earlier = join(oldRoot, 'earlier/video');
  const lesson = (id: string, path: string) => ({ id, status: 6, path, extInfo: { uid: 7 } });
  const kept = lesson('a', write(join(earlier, '7_a/a.m3u8')));
  // The file of b does not exist. That of c does, but its folder is not named after user and
  // lesson, as 7_c would be.
  const others = { b: lesson('b', join(earlier, '7_b/a.m3u8')), c: lesson('c', write(join(earlier, 'diary/a.m3u8'))) };
  mkdirSync(video, { recursive: true });
  localData.set('OFFLINE_CACHE_DATA', { 7: { a: kept, ...others } });
  await scanLocalOffLineFile('7');
  expect(getOfflineDataFromLocalData(7)).toEqual({ a: kept });
  // The scan has dropped b and c from the records, so they are put back for the removal to meet
  // them.
  localData.set('OFFLINE_CACHE_DATA', { 7: { a: kept, ...others } });
  await removeOffLineLectureFiles('7', ['a', 'b', 'c']);
  // Removing c must not delete a folder that merely stands in its record. Only 7_a goes.
  expect(readdirSync(earlier)).toEqual(['diary']);
});

it('lessons and the folder for new ones move together with the data folder', async () => {
  const root = dirname(video);
  // Puts the last three folders of the root under another home: /x/a/b/c becomes
  // /home/class-3a/a/b/c.
  const former = join('/home/class-3a', relative(dirname(dirname(dirname(root))), root));
  // A record names its place three times: in `path`, in `files` and in `skin`, which lies beside
  // the root. All three have to move together.
  const record = (id: string, ofRoot: string) => {
    const path = join(ofRoot, `video/7_${id}/a.m3u8`);
    return { id, status: 6, path, extInfo: { uid: 7, files: [{ path }], skin: join(ofRoot, '../Temp/skin') } };
  };
  write(record('moved', root).path);
  write(record('chosen', root).path);
  // The record of `lost` has no file at the new place. `chosen` has one there, but its recorded
  // root does not end like the client's own. Both records must stay as they are.
  const others = { lost: record('lost', former), chosen: record('chosen', '/media/STICK') };
  localData.set('OFFLINE_CACHE_DATA', { 7: { moved: record('moved', former), ...others } });
  localData.set('cacheVideo', former);
  await prepareOfflineRoot();
  expect(getOfflineVideoPath()).toBe(video);
  expect(getOfflineDataFromLocalData(7)).toEqual({ moved: record('moved', root), ...others });
});

it.each([
  ['follows the data folder from where it was at the last start', '/home/old', '/home/old', ''],
  [
    'stays if the pupil has chosen it, even if it looks like the client’s own',
    '/media/disk',
    '/home/old',
    '/media/disk',
  ],
])('the folder for new lessons %s', (_, root, ownRoot, left) => {
  const own = dirname(video);
  const inFolder = (folder: string) => folder && join(folder, relative(dirname(dirname(dirname(own))), own));
  // The stored folder ends with a slash and `OWN_ROOT` does not, yet the two must count as equal.
  localData.set('cacheVideo', join(inFolder(root), '/'));
  localData.set('OWN_ROOT', inFolder(ownRoot));
  onTestFinished(() => void localData.reset('cacheVideo'));
  // The second start must not undo or repeat what the first has done.
  for (let starts = 0; starts < 2; starts++) forgetFormerRoot();
  expect(dirname(getOfflineVideoPath())).toBe(inFolder(left) || own);
});

describe('a drive that the pupil has chosen for lessons', () => {
  // Renaming between these two paths plays unplugging and plugging in. Both lie in `oldRoot`, so
  // they are cleared before each test.
  const drive = join(oldRoot, 'STICK');
  const unplugged = join(oldRoot, 'elsewhere');
  const lessons = () => listedLessons('7').then((all) => all.map(({ id, isAway }) => [id, isAway ?? false]));

  // Makes `root` the chosen folder, runs one start while it is connected, and then adds two
  // finished lessons with files.
  async function keepOn(root: string): Promise<void> {
    localData.set('cacheVideo', root);
    memoryData.set(MemoryKey.UID, 7);
    onTestFinished(() => {
      localData.reset('cacheVideo');
      memoryData.set(MemoryKey.UID, undefined);
    });
    mkdirSync(root, { recursive: true });
    await prepareOfflineRoot();
    const record = (id: string) => ({
      ...{ id, status: 6, extInfo: { uid: 7 } },
      path: write(join(root, `video/7_${id}/a.m3u8`)),
    });
    localData.set('OFFLINE_CACHE_DATA', { 7: { a: record('a'), b: record('b') } });
  }

  it.each([
    ['is missing', 'lessons', () => undefined],
    ['has left an empty folder', '', () => mkdirSync(drive)],
    ['has another one in its place', '', () => write(join(drive, 'video/holidays.mp4'))],
  ])('%s: its lessons stay, and can be played when it is back', async (_, folder, leave) => {
    await keepOn(join(drive, folder));
    renameSync(drive, unplugged);
    leave();
    // This is false if nothing is there, otherwise the list of names. The starts must change
    // neither, so they may not create folders where the drive was.
    const left = existsSync(drive) && readdirSync(drive);
    for (let starts = 0; starts < 2; starts++) await prepareOfflineRoot();
    expect(existsSync(drive) && readdirSync(drive)).toEqual(left);
    expect(await lessons()).toEqual([
      ['a', true],
      ['b', true],
    ]);

    // This also holds if the pupil has chosen another folder for new lessons.
    localData.set('cacheVideo', '');
    await prepareOfflineRoot();
    expect(await lessons()).toEqual([
      ['a', true],
      ['b', true],
    ]);
    // What was left in the drive's place has to go first, or the renaming could fail.
    rmSync(drive, { recursive: true, force: true });
    renameSync(unplugged, drive);
    // There is no new start before this: the listing itself notices that the files are back.
    expect(await lessons()).toEqual([
      ['a', false],
      ['b', false],
    ]);
  });

  it('has a link to it in place of the client’s own folder: its lessons also stay if only an empty folder is left', async () => {
    const own = dirname(video);
    rmSync(own, { recursive: true, force: true });
    mkdirSync(drive, { recursive: true });
    // The type matters only on Windows, where a junction needs no special rights.
    symlinkSync(drive, own, 'junction');
    // Removes the link, not the folder behind it.
    onTestFinished(() => rmSync(own));
    await keepOn(own);
    renameSync(drive, unplugged);
    // The link now leads to an existing but empty folder, so the root seems to be there although
    // the lessons are not.
    mkdirSync(drive);
    for (let starts = 0; starts < 2; starts++) await prepareOfflineRoot();
    expect(readdirSync(drive)).toEqual([]);
    rmSync(drive, { recursive: true });
    renameSync(unplugged, drive);
    expect(await lessons()).toEqual([
      ['a', false],
      ['b', false],
    ]);
  });

  it('is connected, but one of its lessons was deleted: only that lesson is forgotten', async () => {
    await keepOn(drive);
    // After b the drive holds no lesson at all, but it must still count as connected, or b would
    // stay in the list as being away.
    for (const [id, left] of [
      ['a', ['b']],
      ['b', []],
    ] as const) {
      rmSync(join(drive, `video/7_${id}`), { recursive: true });
      await prepareOfflineRoot();
      expect((await lessons()).map(([one]) => one)).toEqual(left);
    }
  });
});

it('forgets finished lessons without files, and stops what was running', async () => {
  const keep = (statuses: Record<string, number>) =>
    localData.set('OFFLINE_CACHE_DATA', { 7: mapValues(statuses, (status, id) => ({ id, status })) });
  const scanned = async () => {
    await scanLocalOffLineFile('7');
    return mapValues(getOfflineDataFromLocalData(7), 'status');
  };
  // The folder was deleted before the test, so missing files prove nothing: the finished lesson
  // stays, and only the running one is set to stopped.
  keep({ running: 1, done: 6 });
  // Now the folder cannot be read, as with a drive that is not plugged in.
  expect(await scanned()).toEqual({ running: 3, done: 6 });

  write(join(video, '7_done/0.ts'));
  write(join(video, '7_empty/0.ts'), '');
  write(join(video, '8_others/0.ts'));
  keep({ running: 1, waiting: 2, stopped: 3, failed: 4, paused: 5, done: 6, empty: 6, others: 6 });
  // `empty` has only a file of zero bytes, and the folder of `others` belongs to user 8. Status 5
  // without files is forgotten like 6, while 2, 3 and 4 need no files.
  expect(await scanned()).toEqual({ running: 3, waiting: 2, stopped: 3, failed: 4, done: 6 });
});

/**
 * Writes a lesson as the older client kept it: a `prop` file with the sizes and the request as
 * JSON in base64. Without a request that line is left out.
 */
function oldLesson(id: string, request: object | undefined, sizes = 'current=5\r\ntotal=5'): void {
  const params = request ? `AllParams=${Buffer.from(JSON.stringify(request)).toString('base64')}` : '';
  write(join(oldRoot, id, 'prop'), `[lesson]\r\n${sizes}\r\n${params}\r\n`);
  for (const name of ['a.m3u8', '0.ts', 'thumb.jpg']) write(join(oldRoot, id, name));
}

it('takes over the older client’s lessons, and is done only when none has failed', async () => {
  const request = { uid: 7, lessonId: 1, url: 'u', title: '分数' };
  oldLesson('whole', request);
  oldLesson('half', request, 'current=2\r\ntotal=5');
  oldLesson('noParams', undefined);
  oldLesson('noLesson', { uid: 7 });
  oldLesson('climbs', { ...request, uid: '../..' });
  // A file lies where the folder of this lesson should be made, so moving it fails at first.
  const inTheWay = write(join(video, '7_half'));
  expect(await compatibleSanLiveFiles()).toBe(false);
  const path = join(video, '7_whole/a.m3u8');
  expect(getOfflineDataFromLocalData(7)).toEqual({
    whole: { id: 'whole', type: 1, url: 'u', current: 5, total: 5, status: 6, extInfo: request, path, _convert: true },
  });
  // The picture is not taken over.
  expect(readdirSync(dirname(path))).toEqual(['0.ts', 'a.m3u8']);
  // A lesson that could not be moved keeps its files, so that a later start can try again.
  expect(existsSync(join(oldRoot, 'half/0.ts'))).toBe(true);

  rmSync(inTheWay);
  await prepareOfflineRoot();
  // The start does not wait for the transfer, which goes on in the background.
  expect(isOfflineTransferDone()).toBe(false);
  await vi.waitFor(() => expect(isOfflineTransferDone()).toBe(true), 10_000);
  // Only 2 of 5 are present, so the lesson arrives as stopped, not as finished.
  expect(getOfflineDataFromLocalData(7).half).toMatchObject({ status: 3, current: 2 });
  // These three cannot be taken over: one has no request, one no lesson id, and the user id of
  // `climbs` would lead out of the lessons' folder. They stay, but do not keep the transfer from
  // being done.
  expect(readdirSync(oldRoot)).toEqual(['climbs', 'noLesson', 'noParams']);
});

notOnMac('the older client’s folder does not replace the pupil’s own while there are lessons to move', async () => {
  const [theirs, own] = [`${oldRoot}/theirs`, `${oldRoot}/own`];
  await baseRegedit.setRegeditValue(DivoDadevivSetting, { CacheFilePath: { value: theirs, type: 'REG_SZ' } });
  onTestFinished(() => void localData.reset(['cacheVideo']));
  const startWith = async (progress: object) => {
    for (const [key, value] of Object.entries(progress)) localData.set(key, value);
    await prepareOfflineRoot();
    // Waits for the background transfer, so that it does not run on into the next start.
    await expect.poll(() => isOfflineTransferDone()).toBe(true);
    return localData.get('cacheVideo');
  };
  expect(await startWith({})).toBe(theirs);
  // The registry still names the other folder, but the one already set wins.
  expect(await startWith({ cacheVideo: own, OFFLINE_TRANSFER: 0 })).toBe(own);
});
