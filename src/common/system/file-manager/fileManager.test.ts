import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, sep } from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { APP_DESKTOP_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import { FileManagerLog } from '@/logger';
import { baseRegedit, DivoDadevivSetting } from '../os/regedit';
import { FileManager, type PageBus } from '.';
import { freeSpaceAt } from '@/addons/natives/disk';
import { notOnMac } from '@test/support/systems';
import { transferOldPath } from './helper';

const folder = mkdtempSync(join(tmpdir(), 'file-manager-'));
afterAll(() => rmSync(folder, { recursive: true }));

type Listener = Parameters<PageBus['onMainMessage']>[0];

let ask: Listener = () => {};
const replies: unknown[][] = [];
new FileManager({
  onMainMessage: (listener) => (ask = listener),
  send2RenderProcess: (...reply) => void replies.push(reply),
});

beforeEach(() => {
  replies.length = 0;
  localData.reset(['screenShot', 'cacheVideo', 'OFFLINE_CACHE_DATA', 'OFFLINE_TRANSFER']);
});

/** The one reply to a request, without the options, which come back as they were. */
async function call(event: string, options: object = {}): Promise<Record<string, unknown>> {
  replies.length = 0;
  await ask('FileManagerChannel', { event, data: { options } }, {});
  expect(replies).toEqual([['FileManagerChannel', expect.objectContaining({ name: event, options }), {}]]);
  const { name: _name, options: _options, ...reply } = replies[0][1] as Record<string, unknown>;
  return reply;
}

const notes = join(APP_DESKTOP_PATH, '笔记截屏') + sep;
const failed = { code: 500, data: {} };

test('folders are chosen and remembered by their kind', async () => {
  expect(await call('getDir', { type: 'screenShot' })).toEqual({ code: 200, data: { path: notes } });
  expect([existsSync(notes), localData.get('screenShot')]).toEqual([true, notes]);
  expect(await call('setDir', { type: 'screenShot', path: join(folder, 'shots'), create: true })).toEqual({
    code: 200,
    data: {},
  });
  expect(existsSync(join(folder, 'shots'))).toBe(true);
  expect(await call('getDir', { type: 'screenShot' })).toEqual({ code: 200, data: { path: join(folder, 'shots/') } });
  expect(await call('getDir', { type: 'cacheVideo' })).toEqual({
    code: 200,
    data: { path: APP_USER_LOCAL_OFFLINE_PATH },
  });

  const orphan = join(folder, 'missing/parent');
  expect(await call('setDir', { type: 'velkDocument', path: orphan, create: true })).toEqual(failed);
  expect(await call('getDir', { type: 'velkDocument' })).toEqual({ code: 200, data: { path: orphan } });
});

test.each([
  'GRAY_CONFIG',
  'GRAY_CONFIG.a',
  'appInfo',
  'LocalCommonData_courseId',
  'liveMsgWin_tovrel_7',
  'upDateExeName',
  'FE_notes',
  'cacheVideo.a',
  '__proto__',
  '',
])('the store\'s entry "%s" is no kind of folder', async (type) => {
  localData.set('GRAY_CONFIG', { a: 1 });
  expect(await call('setDir', { type, path: folder })).toEqual(failed);
  expect(localData.get('GRAY_CONFIG')).toEqual({ a: 1 });
});

test('a chosen folder is a whole path, and the empty one brings the default back', async () => {
  await call('setDir', { type: 'screenShot', path: folder });
  for (const path of [{ a: 1 }, 'lessons', './lessons']) {
    expect(await call('setDir', { type: 'screenShot', path, create: true })).toEqual(failed);
  }
  expect(localData.get('screenShot')).toBe(`${folder}/`);
  expect(await call('setDir', { type: 'screenShot', path: '' })).toEqual({ code: 200, data: {} });
  expect(await call('getDir', { type: 'screenShot' })).toEqual({ code: 200, data: { path: notes } });
});

test('a cancelled picker answers the folder that was there', async () => {
  const pickFolder = vi
    .fn()
    .mockResolvedValueOnce(null)
    .mockResolvedValueOnce('/chosen')
    .mockRejectedValueOnce(new Error());
  Object.assign(host, { dialogs: { pickFolder } });
  const path = join(folder, 'missing');
  expect(await call('openDir', { path })).toEqual({ code: 200, data: { path } });
  expect(pickFolder).toHaveBeenCalledWith({ title: '请选择一个文件夹', start: APP_DESKTOP_PATH });
  expect(await call('openDir', { path: folder })).toEqual({ code: 200, data: { path: '/chosen' } });
  expect(await call('openDir', { path: folder })).toEqual({ code: 500, data: { path: folder } });
});

test('each file operation answers its own record, and the log tells no contents', async () => {
  const lines: string[] = [];
  vi.spyOn(FileManagerLog, 'info').mockImplementation((...args) => void lines.push(args.join(' ')));
  const path = join(folder, 'a/b.txt');
  expect(await call('writeFile', { path, content: 'my secret' })).toEqual({ data: { result: true, message: '' } });
  expect(await call('readFile', { path })).toEqual({ data: { status: 0, message: '', content: 'my secret' } });
  expect(await call('readFile', { path: join(folder, 'none') })).toMatchObject({ data: { status: 1 } });
  expect(await call('exists', { path, config: { type: 'file' } })).toEqual({ data: { result: true } });
  expect(await call('listDir', { path: join(folder, 'a'), config: null })).toMatchObject({
    data: [{ name: 'b.txt', size: 9 }],
  });
  expect(await call('createDir', { path: join(folder, 'a'), config: { empty: true } })).toEqual({
    data: { result: true },
  });
  expect(await call('deleteFile', { path })).toEqual({ data: { result: true, path } });
  expect(await call('deleteFile', { path: '' })).toEqual({ data: { result: false, path: '' } });
  expect(await call('getPcPathConfig')).toMatchObject({ data: { APP_DESKTOP_PATH } });
  expect(lines.join('\n')).not.toContain('secret');
  expect(lines[0]).toContain('"content":"<9>"');
});

test('requests that make no sense are answered too, those for others are not', async () => {
  expect(await call('format')).toEqual(failed);
  expect(await call('constructor')).toEqual(failed);
  expect(await call('readFile', { path: 5 })).toEqual(failed);
  expect(await call('writeFile', { path: join(folder, 'x'), content: 5 })).toEqual(failed);
  replies.length = 0;
  await ask('FileManagerChannel', null, {});
  expect(replies).toHaveLength(1);
  await ask('IpcLectureDownloadChannel', { event: 'exists' }, {});
  expect(replies).toHaveLength(1);
});

test.each([
  ['d:\\lessons', 'win32', 7],
  ['D:/lessons', 'win32', 0],
  ['e:\\lessons', 'win32', 0],
  ['/lessons', 'darwin', 9],
] as const)('room at %s on %s', (path, system, free) => {
  expect(freeSpaceAt(path, system, () => ({ 'D:\\': { available: 7 }, mac: { available: 9 } }))).toBe(free);
});

const lesson = { type: 1, url: 'u', total: 9, current: 9, status: 6, path: 'p' };

test('lessons are listed and removed, and nothing but lessons', async () => {
  localData.set('cacheVideo', folder);
  const video = (name: string): string => join(folder, 'video', name);
  for (const name of ['7_2', '7_3', '7_10', '8_2']) {
    mkdirSync(video(name), { recursive: true });
    writeFileSync(video(`${name}/a.ts`), '');
  }
  writeFileSync(join(folder, 'other'), 'stays');
  const evil = 'x/../../../other';
  const extInfo = { uid: 7, name: 'maths' };
  localData.set('OFFLINE_CACHE_DATA', {
    7: {
      10: { id: 10, extInfo, ...lesson },
      2: { id: 2, extInfo, ...lesson, playProgress: 5 },
      [evil]: { id: evil, extInfo },
    },
    8: { 2: { id: 2, ...lesson } },
    5: { 1: null, 2: { id: 2, ...lesson }, 3: { id: 3, extInfo } },
  });
  const { data } = await call('getLectureTotalCache', { uid: 7 });
  const { fileList } = data as { fileList: unknown[] };
  expect(fileList.slice(0, 2)).toEqual([
    { ...extInfo, ...lesson, id: 2, playProgress: 5 },
    { ...extInfo, ...lesson, id: 10, playProgress: 0 },
  ]);
  expect(await call('getLectureTotalCache', { uid: 9 })).toEqual({ code: 200, data: { fileList: [] } });
  expect(await call('getLectureTotalCache', { uid: 5 })).toMatchObject({ code: 200, data: { fileList: [{ id: 3 }] } });

  expect(await call('removeLecture', { uid: 7, fileList: ['10', 3, evil, 2] })).toEqual({ code: 200, data: ['10', 2] });
  expect(['7_2', '7_3', '7_10', '8_2'].filter((name) => existsSync(video(name)))).toEqual(['7_3', '8_2']);
  expect(readFileSync(join(folder, 'other'), 'utf8')).toBe('stays');
  expect(localData.get('OFFLINE_CACHE_DATA')).toEqual({
    5: expect.anything() as unknown,
    7: { [evil]: { id: evil, extInfo } },
    8: { 2: { id: 2, ...lesson } },
  });
  expect(await call('removeLecture', { uid: 7, fileList: 'all' })).toEqual(failed);
});

test('of a lesson with several rooms, the one that was downloaded is listed with its path', async () => {
  const files = [{ url: 'https://a.test/before.m3u8' }, { url: 'https://a.test/class.m3u8' }];
  const path = '/video/7_1/class.m3u8';
  localData.set('OFFLINE_CACHE_DATA', { 7: { 1: { id: 1, url: files[1].url, path, extInfo: { uid: 7, files } } } });
  const { data } = await call('getLectureTotalCache', { uid: 7 });
  expect((data as { fileList: { files: unknown }[] }).fileList[0].files).toEqual([files[0], { ...files[1], path }]);
});

notOnMac('folders of the older client are taken over until its lessons have moved', async () => {
  const value = (path: string) => ({ value: path, type: 'REG_SZ' });
  await baseRegedit.setRegeditValue(DivoDadevivSetting, {
    CacheFilePath: value('/old/lessons'),
    ImgFilePath: value(''),
  });
  expect(await transferOldPath()).toBe(true);
  expect([localData.get('cacheVideo'), localData.get('screenShot')]).toEqual(['/old/lessons', undefined]);
  localData.set('OFFLINE_TRANSFER', 1);
  localData.set('cacheVideo', '/new');
  expect(await transferOldPath()).toBe(true);
  expect(localData.get('cacheVideo')).toBe('/new');
});
