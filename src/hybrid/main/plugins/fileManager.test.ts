import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { LectureDownloadManager } from '@/business/download/offline-courseware';
import { noteInstaller } from '@/business/upgrade/installer';
import { getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { storedLesson } from '@/common/system/file-manager/lessons';
import { APP_USER_LOCAL_TEMP_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import type { Sender } from '@/shell';
import { segmentsOf } from '@school/media/videos';
import { downloadTask, recordings } from '@school/recordings';
import { startSchool } from '@school/server';
import { installer, publisher } from '@school/services/upgrade';
import { notOnMac } from '@test/support/systems';
import { enrol } from '@test/support/units';
import { fileManager } from './fileManager';

const school = await enrol(await startSchool());
const manager = new LectureDownloadManager({ onMainMessage: () => {}, send2RenderProcess: () => {} });
await manager._start();
afterAll(() => manager._close());
vi.mock('../v1/homePageServices', () => ({ lessonDownloads: async () => manager }));

interface Heard {
  callback: string;
  parameters: Record<string, unknown>;
}

let heard: Heard[];
let say: (method: string, parameters?: object) => void;
beforeEach(() => {
  heard = [];
  let leave = (): void => undefined;
  const sender = { onGone: (end: () => void) => void (leave = end) } as unknown as Sender;
  const hear = fileManager((data) => heard.push(JSON.parse(data as string) as Heard), sender);
  say = (method, parameters = {}) => hear(JSON.stringify({ method, parameters, callback: method }));
  return () => leave();
});

const names = { onProgressCallback: 'progress', onFinishedCallback: 'finish' };
const answer = (callback: string) =>
  vi.waitUntil(() => heard.find((one) => one.callback === callback)?.parameters, { timeout: 20_000 });

/** The lesson of three rooms, as the player's own manager asks for it. */
function roomsTask(id: string) {
  const { url: _url, extInfo, ...task } = downloadTask(recordings.threeSplit, 9, id);
  return { ...task, url: '', ...extInfo, ...names };
}

it('brings a lesson with all its recorded rooms to the disk, lists it, and removes it', async () => {
  const task = roomsTask('21');
  say('startDownload', { ...task, files: [{ id: 'unrecorded', url: '' }, ...(task.files as object[])] });
  const folder = join(getOfflineVideoPath(), '9_21');
  expect(await answer('finish')).toEqual({
    id: '21',
    result: 0,
    path: expect.stringMatching(/comparing\.m3u8$/) as string,
  });
  const { current, total } = heard.findLast(({ callback }) => callback === 'progress')!.parameters;
  expect(current).toBeLessThanOrEqual(total as number);

  say('getTotalCache', { uid: 9 });
  const { fileList } = (await answer('getTotalCache')) as { fileList: { files: { path: string }[] }[] };
  expect(fileList).toMatchObject([{ id: '21', lessonId: 7102, isThree: 1 }]);
  const [{ files }] = fileList;
  expect(files).toHaveLength(3);
  for (const [index, { path }] of files.entries()) {
    const [{ name, content }] = segmentsOf(recordings.threeSplit.rooms[index].video);
    expect(readFileSync(join(dirname(path), name)).equals(content)).toBe(true);
    expect(dirname(dirname(path))).toBe(folder);
  }

  say('removeItem', { uid: 9, fileList: [{ id: '21' }, { id: '../21' }] });
  await expect.poll(() => heard.filter(({ callback }) => callback === 'removeItem')).toHaveLength(2);
  expect([existsSync(folder), storedLesson(9, '21')]).toEqual([false, undefined]);
});

it('pauses a lesson at once, and goes on with it when it is asked for again', async () => {
  let deliver = (): void => undefined;
  const held = new Promise<undefined>((done) => (deliver = () => done(undefined)));
  onTestFinished(school.answer(/comparing-05/, () => held));
  say('startDownload', roomsTask('22'));
  await answer('progress');
  say('stopDownload', { id: '22' });
  await answer('stopDownload');
  expect(heard.slice(-2)).toEqual([
    { callback: 'finish', parameters: { id: '22', result: 200, path: '' } },
    { callback: 'stopDownload', parameters: { id: '22' } },
  ]);
  heard = [];
  deliver();
  say('startDownload', roomsTask('22'));
  expect(await answer('finish')).toMatchObject({ id: '22', result: 0 });
});

it('pauses a lesson for a page that asked for it before it was loaded anew', async () => {
  onTestFinished(school.answer(/comparing-05/, () => new Promise(() => undefined)));
  say('startDownload', roomsTask('24'));
  await answer('progress');
  const loadedAnew = fileManager(() => undefined, { onGone: () => undefined } as unknown as Sender);
  loadedAnew(JSON.stringify({ method: 'stopDownload', parameters: { id: '24' }, callback: '' }));
  expect(await answer('finish')).toMatchObject({ id: '24', result: 200 });
});

it('refuses a lesson without videos', async () => {
  say('startDownload', { ...roomsTask('23'), files: [] });
  expect(await answer('finish')).toEqual({ id: '23', result: 1, path: '' });
});

it('fetches a file to where the page may write, and only one with the right digest', async () => {
  const body = Buffer.from('content');
  onTestFinished(school.answer('/file', { body }));
  const url = school.url('www', '/file');
  const md5 = createHash('md5').update(body).digest('hex');
  mkdirSync(APP_USER_LOCAL_TEMP_PATH, { recursive: true });
  const good = join(APP_USER_LOCAL_TEMP_PATH, 'good.txt');
  const outside = join(dirname(getOfflineVideoPath()), '../../../outside.txt');
  for (const [path, digest, result] of [
    [good, md5.toUpperCase(), 0],
    [join(APP_USER_LOCAL_TEMP_PATH, 'bad.txt'), md5.replace(/^./, 'x'), 1],
    [outside, md5, 1],
  ] as const) {
    heard = [];
    say('startDownload', { type: 0, id: 5, url, path, md5: digest, ...names });
    expect(await answer('finish')).toEqual({ id: 5, result, path: result === 0 ? path : '' });
    expect(existsSync(path)).toBe(result === 0);
  }
});

notOnMac('fetches the next installer only when it may be opened, and tells no end of a stopped one', async () => {
  Object.assign(runtimeConfig, { installerPublishers: [publisher()] });
  const path = noteInstaller();
  const fetched = async (body: Buffer): Promise<unknown> => {
    const undo = school.answer('/next.exe', { body });
    heard = [];
    say('startDownload', { type: 0, id: 6, url: school.url('www', '/next.exe'), path, ...names });
    const { result } = await answer('finish');
    undo();
    return [result, existsSync(path)];
  };
  expect(await fetched(installer('stranger'))).toEqual([1, false]);
  expect(await fetched(installer('signed'))).toEqual([0, true]);
  heard = [];
  onTestFinished(school.answer('/slow', { body: 'x', endless: true }));
  say('startDownload', { type: 0, id: 7, url: school.url('www', '/slow'), path, ...names });
  await school.waitFor('/slow');
  say('stopDownload', { id: 7 });
  await answer('stopDownload');
  expect(heard.map(({ callback }) => callback).filter((name) => name !== 'progress')).toEqual(['stopDownload']);
});

it('names the folders, to which pages append the names of files', async () => {
  for (const method of ['getImgDir', 'getCacheDir', 'checkDiskSpace']) say(method, { type: 'init' });
  const { getImgDir } = await answer('getImgDir');
  expect(getImgDir).toMatch(/笔记截屏\/$/);
  expect((await answer('getCacheDir')).getCacheDir).toBe(getImgDir);
  expect((await answer('checkDiskSpace')).freeSpace).toBeGreaterThan(0);
});
