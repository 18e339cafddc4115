import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { noteInstaller } from '@/business/upgrade/installer';
import { apmTool } from '@/common/monitor';
import { pack } from '@/common/system/archive';
import type { PageBus } from '@/common/system/file-manager';
import { getOfflineNormalPath, getOfflineVideoPath, offlineRoot } from '@/common/system/file-manager/folders';
import { removeOffLineLectureFiles, savePlayProgress, storedLesson } from '@/common/system/file-manager/lessons';
import { APP_USER_LOCAL_TEMP_PATH as temp } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import { eventHub } from '@/utils/events/eventHub';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { installer, publisher } from '@school/services/upgrade';
import { notOnMac } from '@test/support/systems';
import { enrol } from '@test/support/units';
import { LectureDownloadManager } from './index';
import { decodeM3u8, encodeM3u8 } from './playlist';

interface Reply {
  subEvent: string;
  data: Record<string, unknown>;
}

const school = await enrol(await startSchool());
const answer = (path: string | RegExp, given: Answer) => {
  const undo = school.answer(path, given);
  onTestFinished(undo);
  return undo;
};
const video = getOfflineVideoPath();
const segments = ['0.ts', '1.ts', '2.ts', '3.ts'];
const body = Buffer.alloc(1000, 'segment');
const playlist = (lines: string[]) => ({ body: encodeM3u8({ content: lines.join('\n'), filename: 'a.m3u8' }) });

let replies: Reply[];
let free: number;
let ask: (event: string, data: object) => Promise<unknown>;

beforeEach(async () => {
  // The fake clock skips long waits. The network takes its real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  localData.reset('OFFLINE_CACHE_DATA');
  for (const folder of [offlineRoot(), temp]) rmSync(folder, { recursive: true, force: true });
  [replies, free, school.requests.length] = [[], 1000, 0];
  const bus: PageBus = {
    onMainMessage: (hear) => (ask = async (event, data) => hear('IpcLectureDownloadChannel', { event, data }, {})),
    send2RenderProcess: (_, message) => replies.push((message as { data: Reply }).data),
  };
  const manager = new LectureDownloadManager(bus, () => free);
  await manager._start();
  return () => {
    manager._close();
    vi.useRealTimers();
  };
});

function lesson(id: string, extInfo: object = {}) {
  answer(`/${id}/a.m3u8`, playlist(['#EXTM3U', ...segments.map((name) => school.url('www', `/${id}/${name}?t=1`))]));
  for (const name of segments) answer(`/${id}/${name}`, { body });
  const url = school.url('www', `/${id}/a.m3u8`);
  return { type: 1, id, url, extInfo: { uid: 7, fileSize: 4000, VideoSize: 1, ...extInfo } };
}

type Task = ReturnType<typeof lesson>;
/** Makes the record of an earlier run, so that the lesson goes on with what is in its folder. */
function hasBegun(task: Task): Task {
  localData.set(['OFFLINE_CACHE_DATA', '7', task.id], { ...task, status: 3, isOnDrive: false });
  return task;
}

const told = (subEvent: string, id: unknown) =>
  replies.filter((one) => one.subEvent === subEvent && (one.data.id ?? one.data._nid) === id).map(({ data }) => data);
/** Waits in real time, without moving the fake clock. */
const until = async (isSo: () => unknown) => {
  const end = performance.now() + 30_000;
  while (!isSo()) {
    if (performance.now() > end) throw new Error(`this never came: ${String(isSo)}`);
    await new Promise((done) => setImmediate(done));
  }
};
const done = async (id: unknown) => {
  await until(() => told('doneCallback', id).length > 0);
  return told('doneCallback', id)[0];
};
const asked = (id: string) => school.requests.map(({ path }) => path).filter((path) => path.startsWith(`/${id}/`));

function write(path: string, content: string | Buffer): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
}

it('fetches the segments that are missing or empty, and names them all in the playlist', async () => {
  const folder = join(video, '7_a');
  write(join(folder, '0.ts'), body);
  write(join(folder, '1.ts'), '');
  write(join(folder, '2.ts.partial'), 'half');
  await ask('startDownload', hasBegun(lesson('a')));
  const end = await done('a');
  const path = join(folder, 'a.m3u8');
  const total = 4000 + readFileSync(path).length;
  expect(end).toEqual({ id: 'a', type: 'done', code: 200, errmsg: '下载完成', path, total, current: total });
  expect(storedLesson(7, 'a')).toMatchObject({ status: 6, code: 200, path, total, current: total });
  expect(told('progressCallback', 'a')[0]).toMatchObject({ code: 200, type: 'progress', path, total: 4000 });
  expect(asked('a').toSorted()).toEqual(['/a/1.ts', '/a/2.ts', '/a/3.ts', '/a/a.m3u8']);
  expect(readdirSync(folder)).toEqual([...segments, 'a.m3u8']);
  expect(decodeM3u8({ content: readFileSync(path, 'utf8'), filename: 'a.m3u8' })).toBe(
    `#EXTM3U\n${segments.join('\n')}`,
  );
});

it('a lesson does not mix with the files of one that the index has forgotten', async () => {
  const folder = join(video, '7_a');
  for (const name of ['0.ts', 'other.ts', 'other.m3u8']) write(join(folder, name), 'another recording');
  await ask('startDownload', lesson('a'));
  expect(await done('a')).toMatchObject({ code: 200 });
  expect(readdirSync(folder)).toEqual([...segments, 'a.m3u8']);
  expect(readFileSync(join(folder, '0.ts'))).toEqual(body);
});

it('a new lesson leaves the folders alone that the index does not name', async () => {
  // Schools may give all their playlists the same name.
  for (const name of ['7_moving', '8_unread']) write(join(video, name, 'a.m3u8'), 'x');
  await ask('startDownload', lesson('new'));
  expect(await done('new')).toMatchObject({ code: 200 });
  expect(readdirSync(video).toSorted()).toEqual(['7_moving', '7_new', '8_unread']);
});

it('adds what another home application has left in the store for the lesson’s player', async () => {
  const left = { mixRoomPlayBackData: { courseware: 'x' } };
  localData.set('waiting_lesson_7_a', left);
  onTestFinished(() => void localData.del('waiting_lesson_7_a'));
  await ask('startDownload', lesson('a', { lessonId: 1 }));
  await done('a');
  expect(storedLesson(7, 'a')?.extInfo).toMatchObject({ ...left, lessonId: 1 });
});

it('neither the page nor the store gets a report for every segment', async () => {
  const task = lesson('a');
  answer(/many/, { body });
  answer('/a/a.m3u8', playlist(Array.from({ length: 100 }, (_, index) => school.url('www', `/many/${index}.ts`))));
  const changes = vi.fn();
  onTestFinished(localData.onChange(changes));
  const start = Date.now();
  await ask('startDownload', task);
  await done('a');
  const seconds = (Date.now() - start) / 1000;
  expect(told('progressCallback', 'a').length).toBeLessThanOrEqual(2 + seconds);
  // The other three writes are for the states waiting, running and finished.
  expect(changes.mock.calls.length).toBeLessThanOrEqual(5 + seconds / 2);
});

const missing: [string, disk: string, code: number][] = [
  ['on the client’s own disk was deleted by the pupil, and is made anew', tmpdir(), 200],
  // This folder is in memory, so it counts as another disk.
  ['on another disk is away, and nothing takes its place', '/dev/shm', 202],
];
it.each(missing.filter(([, disk]) => existsSync(disk)))('a chosen folder that is missing %s', async (_, disk, code) => {
  const root = mkdtempSync(join(disk, 'chosen-'));
  localData.set('cacheVideo', root);
  onTestFinished(() => {
    localData.reset('cacheVideo');
    rmSync(root, { recursive: true, force: true });
  });
  await ask('startDownload', lesson('a'));
  expect(await done('a')).toMatchObject({ code: 200 });
  rmSync(root, { recursive: true });
  await ask('startDownload', lesson('b'));
  expect(await done('b')).toMatchObject({ code });
  expect(existsSync(root)).toBe(code === 200);
});

it.skipIf(!existsSync('/dev/shm'))('nothing is loaded into the empty folder in a drive’s place', async () => {
  const [place, drive] = [tmpdir(), '/dev/shm'].map((disk) => mkdtempSync(join(disk, 'drive-')));
  onTestFinished(() => {
    localData.reset('cacheVideo');
    for (const folder of [place, drive]) rmSync(folder, { recursive: true, force: true });
  });
  const root = join(place, 'STICK');
  symlinkSync(drive, root);
  localData.set('cacheVideo', root);
  await ask('startDownload', lesson('a'));
  expect(await done('a')).toMatchObject({ code: 200 });
  rmSync(root);
  mkdirSync(root);
  await ask('startDownload', lesson('b'));
  expect(await done('b')).toMatchObject({ code: 202, errmsg: '保存课程的磁盘未连接' });
  expect(readdirSync(root)).toEqual([]);
  rmSync(root, { recursive: true });
  symlinkSync(drive, root);
  await ask('startDownload', lesson('b'));
  await until(() => told('doneCallback', 'b').length === 2);
  expect(told('doneCallback', 'b')[1]).toMatchObject({ code: 200 });
});

const diskMessage = '磁盘空间小于500MB, 本次下载需要1';
const failures: [string, (task: Task) => unknown, code: number, errmsg: string, waitMs?: number][] = [
  ['a cut segment', () => answer('/bad/2.ts', { body, cut: true }), 203, 'aborted'],
  ['an empty segment', () => answer('/bad/2.ts', { body: '' }), 203, 'empty'],
  ['a missing playlist', () => answer('/bad/a.m3u8', { status: 404 }), 203, '404'],
  ['a silent playlist', () => answer('/bad/a.m3u8', { delayMs: 600_000 }), 203, 'No data', 10_000],
  ['a silent segment', () => answer(/bad\/[23]\.ts/, { delayMs: 600_000 }), 203, 'No data', 30_000],
  ['a playlist in the clear', () => answer('/bad/a.m3u8', { body: '#EXTM3U' }), 202, '解密m3u8文件出错!'],
  ['a playlist without segments', () => answer('/bad/a.m3u8', playlist(['#EXTM3U'])), 202, '解密m3u8文件出错!'],
  ['a segment that climbs', () => answer('/bad/a.m3u8', playlist(['../../../x.ts'])), 202, '解密m3u8文件出错!'],
  ['a playlist that climbs', (task) => (task.url = school.url('www', '/..%5C..%5Cx.m3u8')), 202, 'playlist'],
  ['an address with a broken escape', (task) => (task.url += '%'), 202, 'URI'],
  ['an id that climbs', (task) => (task.id = 'x/../../../out'), 202, '创建目录失败，'],
  ['a user that climbs', (task) => Object.assign(task.extInfo, { uid: '../../out' }), 202, '创建目录失败，'],
  ['no details', (task) => Object.assign(task, { extInfo: undefined }), 202, '创建目录失败，'],
  ['an unknown kind', (task) => (task.type = 9), 202, '9'],
  ['a file in the folder’s place', (task) => hasBegun(task) && write(join(video, '7_bad'), ''), 202, '创建目录失败，'],
  ['little room', () => (free = 499), 204, diskMessage],
];
if (existsSync('/dev/full')) {
  const fill = (task: Task) => {
    hasBegun(task);
    mkdirSync(join(video, '7_bad'));
    symlinkSync('/dev/full', join(video, '7_bad/2.ts.partial'));
  };
  failures.push(['a disk that runs full', fill, 204, diskMessage]);
}

it.each(failures)('%s fails its lesson once, and the queue goes on', async (...[, spoil, code, errmsg, waitMs]) => {
  const task = lesson('bad');
  spoil(task);
  await ask('startDownload', task);
  if (free < 1000) await done(task.id);
  free = 1000;
  await ask('startDownload', lesson('good'));
  // A segment is tried three more times, with longer and longer pauses.
  for (let turn = 1; waitMs && turn <= (waitMs > 10_000 ? 4 : 1); turn++) {
    await until(() => asked('bad').length === (waitMs > 10_000 ? 3 + 2 * turn : 1));
    await vi.advanceTimersByTimeAsync(waitMs);
    await vi.advanceTimersByTimeAsync(turn * 1000);
  }
  expect(await done('good')).toMatchObject({ code: 200 });
  await vi.advanceTimersByTimeAsync(5000);
  expect(told('doneCallback', task.id)).toEqual([
    { id: task.id, type: 'done', code, errmsg: expect.stringContaining(errmsg) as string },
  ]);
  const isNamed = task.id === 'bad' && task.extInfo?.uid === 7;
  expect(storedLesson(task.extInfo?.uid, task.id)).toEqual(
    isNamed ? expect.objectContaining({ status: 4, code }) : undefined,
  );
  const files = readdirSync(dirname(offlineRoot()), { recursive: true, encoding: 'utf8' });
  const strays = files.filter((file) => /out|x\.|partial|bad\/2\.ts/.test(file));
  expect(strays).toEqual([]);
});

/** Starts a lesson that has two segments and waits for the others. */
async function halfWay(id: string) {
  const task = lesson(id);
  const release = answer(new RegExp(`/${id}/[23]`), { body: 'half', endless: true });
  await ask('startDownload', task);
  await until(() => asked(id).length === 5);
  return { task, release };
}

it('a running lesson answers its pause after two seconds, a waiting one when its turn comes', async () => {
  const { task, release } = await halfWay('a');
  const waiting = lesson('b');
  await ask('startDownload', waiting);
  await ask('startDownload', waiting);
  expect([storedLesson(7, 'a')?.status, storedLesson(7, 'b')?.status]).toEqual([1, 2]);
  for (const id of ['b', 'a', 'a']) await ask('stopDownload', { id });
  release();
  await ask('startDownload', task);
  await vi.advanceTimersByTimeAsync(1000);
  expect(told('stopCallback', 'a')).toEqual([]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(await done('a')).toMatchObject({ code: 200 });
  expect([told('stopCallback', 'a'), told('stopCallback', 'b')]).toEqual([[{ code: 200, id: 'a' }], []]);
  expect(told('doneCallback', 'b')).toEqual([{ ...waiting, type: 'done', code: 201, errmsg: '用户主动停止下载' }]);
  expect(storedLesson(7, 'b')).toMatchObject({ status: 4, code: 201 });
  expect(asked('a').slice(5).toSorted()).toEqual(['/a/2.ts', '/a/3.ts', '/a/a.m3u8']);
});

it.each([
  ['goes on from another host, with another query', '/a/a.m3u8?t=2', ['/a/2.ts', '/a/3.ts', '/a/a.m3u8']],
  [
    'begins anew when the school has replaced its recording',
    '/b/a.m3u8',
    [...segments.map((name) => `/b/${name}`), '/b/a.m3u8'],
  ],
])('a lesson that is half there %s', async (_, path, fetched) => {
  const { task, release } = await halfWay('a');
  await ask('stopDownload', { id: 'a' });
  await vi.advanceTimersByTimeAsync(2000);
  release();
  lesson('b');
  school.requests.length = 0;
  await ask('startDownload', { ...task, url: school.url('elsewhere', path) });
  expect(await done('a')).toMatchObject({ code: 200 });
  expect(school.requests.map((request) => request.path).toSorted()).toEqual(fetched);
});

it('only a finished lesson looks finished in the store, whatever the page says of its size', async () => {
  const task = { ...lesson('a', { fileSize: 1500 }), current: '1.0', total: 1 };
  const release = answer('/a/3.ts', { body: 'half', endless: true });
  await ask('startDownload', task);
  expect(storedLesson(7, 'a')).toMatchObject({ current: 0, total: 0 });
  await until(() => segments.slice(0, 3).every((name) => existsSync(join(video, '7_a', name))));
  await vi.advanceTimersByTimeAsync(4000);
  const { current = 0, total } = storedLesson(7, 'a') ?? {};
  expect([current > 1500, total]).toEqual([true, current + 1]);
  await ask('stopDownload', { id: 'a' });
  release();
  await ask('startDownload', task);
  await vi.advanceTimersByTimeAsync(2000);
  const end = await done('a');
  expect(storedLesson(7, 'a')).toMatchObject({ status: 6, current: end.total, total: end.total });
});

it('a lesson stays finished when it was asked for twice, and when its pause comes too late', async () => {
  const task = lesson('a');
  answer('/a/3.ts', { body, delayMs: 1300 });
  await ask('startDownload', task);
  savePlayProgress(7, 'a', { playProgress: 10 });
  await ask('startDownload', task);
  savePlayProgress(7, 'a', { playProgress: 40 });
  await done('a');
  await ask('stopDownload', { id: 'a' });
  await vi.advanceTimersByTimeAsync(2000);
  expect([storedLesson(7, 'a'), asked('a').length]).toMatchObject([{ status: 6, playProgress: 40 }, 5]);
});

it('a lesson that is paused and removed stays away', async () => {
  await halfWay('a');
  await ask('startDownload', lesson('b'));
  for (const id of ['a', 'b']) await ask('stopDownload', { id });
  expect(await removeOffLineLectureFiles('7', ['a', 'b'])).toEqual(['a', 'b']);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await done('b')).toMatchObject({ code: 201 });
  expect([localData.get('OFFLINE_CACHE_DATA'), readdirSync(video)]).toEqual([{ 7: {} }, []]);
});

it('the end of the client stops everything, and waiting lessons report nothing', async () => {
  await halfWay('a');
  await ask('startDownload', lesson('b'));
  answer('/setup.exe', { body, endless: true });
  await ask('startDownload', { type: 0, id: 'setup', url: school.url('www', '/setup.exe') });
  await until(() => told('progressCallback', 'setup').length > 0);
  eventHub.emit('APP_QUIT', true);
  await vi.advanceTimersByTimeAsync(2000);
  await ask('startDownload', lesson('c'));
  await done('c');
  const ends = replies.filter(({ subEvent }) => subEvent !== 'progressCallback');
  expect(ends.map(({ subEvent, data }) => [subEvent, data.id].join())).toEqual(['stopCallback,a', 'doneCallback,c']);
  expect([asked('b'), readdirSync(getOfflineNormalPath())]).toEqual([[], []]);
});

async function sidePackage(sourceType: number, file: string, content: string) {
  const source = join(temp, 'source', String(sourceType));
  write(join(source, file), content);
  await pack(source, `${source}.zip`, { kind: 'zip', contentOnly: true });
  const archive = readFileSync(`${source}.zip`);
  answer(`/side/${sourceType}.zip`, { body: archive });
  const digest = createHash('md5').update(archive).digest('hex');
  return { digest, sourceType, url: 'unused', cdnUrlList: [{ url: school.url('www', `/side/${sourceType}.zip`) }] };
}

it('brings the UI configuration and the theme once, also over a broken archive, and keeps them with the lesson', async () => {
  const uiConfigData = await sidePackage(9, 'pc.json', '{"chat":1}');
  const theme = await sidePackage(11, 'back.png', 'picture');
  // The school may also write a mirror as a plain address.
  const themeConfigData = { ...theme, cdnUrlList: theme.cdnUrlList.map(({ url }) => url) };
  write(join(temp, `download/9/${uiConfigData.digest}.zip`), 'broken');
  const path = join(temp, `lecture/THEME_ROOM/11_${themeConfigData.digest}`);
  for (const id of ['a', 'b']) {
    await ask('startDownload', lesson(id, { uiConfigData, themeConfigData }));
    await done(id);
    expect(storedLesson(7, id)?.extInfo).toMatchObject({ uid: 7, uiConfig: { chat: 1 }, themeConfig: { path } });
  }
  expect([readdirSync(path), asked('side').length]).toEqual([['back.png'], 2]);

  // The school has changed both packages, and they cannot be had.
  const lost = [uiConfigData, themeConfigData].map((item) => ({ ...item, digest: 'f'.repeat(32) }));
  replies = [];
  await ask('startDownload', lesson('a', { uiConfigData: lost[0], themeConfigData: lost[1] }));
  await done('a');
  expect(storedLesson(7, 'a')?.extInfo).toMatchObject({ uiConfig: { chat: 1 }, themeConfig: { path } });
});

it.each([
  ['have another digest', 'f'.repeat(32), false],
  ['climb', '../../../out', false],
  ['are late', undefined, true],
])('a lesson ends without packages that %s', async (_, digest, isLate) => {
  const items = [await sidePackage(9, 'pc.json', '{"chat":1}'), await sidePackage(11, 'back.png', 'picture')];
  const [uiConfigData, themeConfigData] = items.map((item) => ({ ...item, digest: digest ?? item.digest }));
  if (isLate) answer(/side/, { delayMs: 600_000 });
  await ask('startDownload', lesson('a', { uiConfigData, themeConfigData }));
  if (isLate) {
    await until(() => existsSync(join(video, '7_a')) && segments.every((name) => existsSync(join(video, '7_a', name))));
    await vi.advanceTimersByTimeAsync(20_000);
  }
  expect(await done('a')).toMatchObject({ code: 200 });
  const { uiConfig, themeConfig } = storedLesson(7, 'a')?.extInfo ?? {};
  expect([uiConfig, themeConfig, existsSync(join(temp, 'lecture'))]).toEqual([{}, { path: '' }, false]);
});

it('measures a lesson whose request names the engine', async () => {
  const points = vi.spyOn(apmTool, '_log2APMV2');
  Object.assign(host, { processes: async () => [{ workingSet: 800 * 1024 }] });
  await ask('startDownload', { ...lesson('a', { lessonId: 5, fileSize: 3 * 1024 ** 2 }), nativeDownload: true });
  await ask('startDownload', lesson('b'));
  await done('a');
  await vi.advanceTimersByTimeAsync(1000);
  await done('b');
  expect(points.mock.calls.flat().filter(({ point }) => point === 'lecture_download_metrics')).toMatchObject([
    { lessonId: 5, downloadType: 1, totalSize: 3, threadNum: 10 },
  ]);
});

it('a plain file does not wait in the queue and is not in the store', async () => {
  await halfWay('a');
  answer('/setup.exe', { body });
  const url = school.url('www', '/setup.exe');
  await ask('startDownload', { type: 0, id: 1, url, path: video, extInfo: { uid: 7 } });
  await ask('startDownload', { type: 0, id: 2, url, path: join(video, 'none') });
  const path = join(video, 'setup.exe');
  expect(await done(1)).toEqual({ id: 1, type: 'done', code: 200, result: 0, path, total: 1000, current: 1000 });
  expect(await done(2)).toMatchObject({ path: join(getOfflineNormalPath(), 'setup.exe') });
  expect(told('progressCallback', 1).at(-1)).toMatchObject({ type: 'progress', current: 1000, total: 1000 });
  expect(storedLesson(7, 1)).toBeUndefined();
});

notOnMac('the next installer is fetched once, and is reported as fetched only if it may be opened', async () => {
  Object.assign(runtimeConfig, { installerPublishers: [publisher()] });
  const path = noteInstaller();
  const url = school.url('www', '/next.exe');
  const fetched = async (given: Answer) => {
    const undo = answer('/next.exe', given);
    replies = [];
    for (let starts = 0; starts < 2; starts++) await ask('startDownload', { type: 0, id: 31, url, path });
    const { code } = await done(31);
    undo();
    return [code, existsSync(path), told('doneCallback', 31).length];
  };
  expect(await fetched({ body: installer('stranger') })).toEqual([203, false, 1]);
  expect(school.requests).toHaveLength(1);
  expect(await fetched({ drop: true })).toEqual([203, false, 1]);
  expect(await fetched({ body: installer('signed') })).toEqual([200, true, 1]);
});

it('course material goes into the folder that the pupil picks, one at a time', async () => {
  const dialogs = { pickFolder: vi.fn().mockResolvedValueOnce(null).mockResolvedValue(video), error: vi.fn() };
  Object.assign(host, { dialogs });
  answer('/notes', { body });
  const notes = (_nid: string, name: string) => ask('downloadNotes', { _nid, url: school.url('www', '/notes'), name });
  await notes('1', 'a.pdf');
  await notes('2', '../out.pdf');
  await vi.advanceTimersByTimeAsync(0);
  await Promise.all([notes('3', '第1讲: 1/2.pdf'), notes('4', 'b.pdf')]);
  expect(await done('3')).toMatchObject({ code: 200, filePath: join(video, '第1讲： 1／2.pdf') });
  expect(dialogs.error.mock.calls).toEqual([
    ['课件下载', '下载失败，文件无法保存到这里，换一个文件夹重试吧～'],
    ['课件下载', '当前正在下载课件中，请稍后再试'],
  ]);
  expect(school.requests).toHaveLength(1);
  // Both titles are too long for a name, and begin alike.
  const title = '分数的认识'.repeat(30);
  for (const [id, end] of [
    ['5', '上'],
    ['6', '下'],
  ]) {
    await notes(id, `${title}${end}.pdf`);
    await done(id);
  }
  const saved = readdirSync(video).filter((name) => name.startsWith(title.slice(0, 20)));
  expect(saved).toEqual([expect.stringMatching(/ \(1\)\.pdf$/), expect.stringMatching(/[^)]\.pdf$/)]);
});
