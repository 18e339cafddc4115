// @vitest-environment jsdom
// Tests the manager with a fake file manager, which downloads only when the test says so, and a fake school.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { GLOBAL_VUE } from '../base/bus';
import type { PluginElement } from '../base/embeds';
import { DownloadManager } from './DownloadManager';

const MB = 2 ** 20;

interface Posted {
  method: string;
  parameters: Record<string, unknown>;
}

let posted: Posted[];
let videos: Record<number, object[]>;
let manager: DownloadManager;

const tell = (callback: string, parameters: object): void =>
  void document
    .querySelector('embed')!
    .dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ callback, parameters }) }));
const told = (method: string): unknown[] =>
  posted.filter((one) => one.method === method).map(({ parameters }) => parameters.id);
const last = (method: string): Posted['parameters'] | undefined =>
  posted.findLast((one) => one.method === method)?.parameters;
const states = (): Record<string, number | undefined> =>
  Object.fromEntries(manager.lists.unEndFiles.map(({ id, cacheStatus }) => [id, cacheStatus]));
const settled = (): Promise<void> => new Promise((done) => setTimeout(done, 5));

const lesson = (id: string) => ({
  id,
  lessonId: Number(id),
  courseId: 900,
  courseName: '分数',
  lessonName: `第${id}课`,
});
const finish = (id: string, result: number): void => tell('downloadFinish', { id, result, path: '/kept/a.m3u8' });

beforeEach(() => {
  posted = [];
  videos = {};
  localStorage.clear();
  document.body.replaceChildren();
  Object.assign(window, { USER_INFO: { uid: 7 } });
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(HTMLBodyElement.prototype, 'append').mockImplementation(function (this: Element, ...nodes) {
    for (const node of nodes) {
      (node as PluginElement).postMessage = (data) => void posted.push(JSON.parse(String(data)) as Posted);
      this.appendChild(node as Node);
    }
  });
  vi.stubGlobal('fetch', async (address: string) => {
    const query = new URL(address, 'https://school').searchParams;
    if (!address.includes('videoaddr')) return Response.json({ errNo: 0, data: {} });
    const only = { lessonVideo: 'https://school/a.m3u8', m3u8Byte: 40 * MB, liveRoomId: 5 };
    return Response.json({ errNo: 0, data: videos[Number(query.get('lessonId'))] ?? [only] });
  });
  manager = new DownloadManager();
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('lessons of a course wait for one another, also when they are started at the same moment', async () => {
  for (const id of ['1', '2', '3']) manager.startDownload(lesson(id), 'course');
  await settled();
  expect([told('startDownload'), states()]).toEqual([['1'], { 1: 5, 2: 5, 3: 5 }]);

  tell('downloadProgress', { id: '1', current: 50, total: 200, speed: 1536 });
  expect(manager.lists.unEndFiles[0]).toMatchObject({ current: '10.0', total: 40, progress: '25%', speed: '1.5M' });
  const pending = JSON.parse(localStorage.download_loading_list as string) as Record<string, { id: string }[]>;
  expect(pending['7'].map(({ id }) => id)).toEqual(['2', '3']);

  const done = vi.fn();
  GLOBAL_VUE.on('file:download:end', done);
  finish('1', 0);
  await settled();
  expect([told('startDownload'), states()]).toEqual([['1', '2'], { 2: 5, 3: 5 }]);
  expect(manager.lists.endedFiles[900]).toMatchObject({
    courseName: '分数',
    lessons: [{ id: '1', path: '/kept/a.m3u8' }],
  });
  expect([done.mock.calls.length, sessionStorage.getItem('has:new:file')]).toEqual([1, 'yes']);
});

test('a start from elsewhere takes the place of the running lesson, which then comes before those that never ran', async () => {
  for (const id of ['1', '2', '3']) manager.startDownload(lesson(id), 'course');
  await settled();
  manager.startDownload(manager.lists.unEndFiles[2]);
  finish('1', 200);
  tell('stopDownload', { id: '1' });
  await settled();
  expect([told('stopDownload'), told('startDownload'), states()]).toEqual([['1'], ['1', '3'], { 1: 2, 2: 5, 3: 5 }]);
  expect(manager.isDownloading).toBe(true);
  finish('3', 0);
  await settled();
  expect(told('startDownload')).toEqual(['1', '3', '1']);
});

test.each([
  [200, 2],
  [209, 6],
  [500, 4],
  [-1, 1],
])('the end %i leaves the lesson in state %i and starts no other', async (result, state) => {
  for (const id of ['1', '2']) manager.startDownload(lesson(id), 'course');
  await settled();
  tell('downloadProgress', { id: '1', current: 1, total: 2 });
  finish('1', result);
  await settled();
  expect([states(), told('startDownload'), manager.isDownloading]).toEqual([{ 1: state, 2: 5 }, ['1'], false]);
});

test('a lesson of several rooms is asked for with all of them, one without videos not at all', async () => {
  const room = (liveRoomId: number, m3u8Byte: number) => ({
    lessonVideo: `https://school/${liveRoomId}`,
    liveRoomId,
    m3u8Byte,
  });
  videos = { 1: [room(5, 10 * MB), room(6, 1)], 2: [], 3: [room(5, 10 * MB + 1)] };
  manager.startDownload({ ...lesson('1'), expireTime: 9 }, 'list');
  await settled();
  expect(last('startDownload')).toMatchObject({ type: 2, url: '', VideoSize: 11, fileSize: 0, uid: 7, valueDate: 9 });
  expect(last('startDownload')?.files).toMatchObject([
    { id: 6, type: 1, fileSize: 10 * MB },
    { id: 7, url: 'https://school/6' },
  ]);
  // The lesson has several rooms, and only the client's list has their paths.
  finish('1', 0);
  expect(posted.at(-1)?.method).toBe('getTotalCache');
  manager.startDownload(lesson('2'), 'list');
  await settled();
  expect([told('startDownload'), manager.isDownloading, states()]).toEqual([['1'], false, { 2: 5 }]);
  manager.startDownload(lesson('3'), 'list');
  await settled();
  expect(last('startDownload')).toMatchObject({ type: 1, url: 'https://school/5', VideoSize: 11, liveRoomId: 5 });
});

test('a deleted lesson is stopped first, and the next one follows when it is gone', async () => {
  for (const id of ['1', '2']) manager.startDownload(lesson(id), 'course');
  await settled();
  const [gone, removed] = [vi.fn(), vi.fn<(lessons: { id: string }[]) => void>()];
  manager.events.on('delete_cache_files', removed);
  manager.deleteFiles(['1'], 'unend', gone);
  expect(posted.slice(-2).map(({ method }) => method)).toEqual(['stopDownload', 'removeItem']);
  expect([states(), removed.mock.calls[0][0][0].id, gone.mock.calls.length]).toEqual([{ 2: 5 }, '1', 0]);
  finish('1', 200);
  tell('deleteTask', { id: '1' });
  await settled();
  expect([told('startDownload'), gone.mock.calls.length]).toEqual([['1', '2'], 1]);
});

test('the list of the client is shown with what has been watched of each lesson, of mixed rooms too', async () => {
  localStorage.vod_player_record_list = JSON.stringify({ 15: { played: 30, totalTime: 60 } });
  const kept = (lessonId: number) => ({
    id: `${lessonId}`,
    courseId: 900,
    lessonId,
    liveRoomId: 5,
    current: 4,
    total: 4,
  });
  manager.getCacheFiles();
  tell('allCacheFile', { fileList: [{ ...kept(2), integrateRoomCheck: 1 }, kept(1), { ...kept(3), current: 1 }] });
  await settled();
  expect(manager.lists.endedFiles[900].lessons.map((one) => [one.lessonId, one.playProgress])).toEqual([
    [1, 50],
    [2, 0],
  ]);
  expect(states()).toEqual({ 3: 2 });

  // The list that was read again does not say that the lesson is being downloaded.
  manager.startDownload(manager.lists.unEndFiles[0]);
  await settled();
  tell('downloadProgress', { id: '3', current: 2, total: 4 });
  tell('allCacheFile', { fileList: [{ ...kept(3), current: 2 }] });
  expect(states()).toEqual({ 3: 1 });
});
