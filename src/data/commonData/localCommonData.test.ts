/*
 * Runs the lesson's data on a real JSON file, in a temporary folder made anew for each test. Tests
 * write through `data` and compare up to three things: the value read back, the raw entry in the
 * file and the value that a second instance reads from the same file. The service mocks are shared
 * by all tests, so their recorded calls are cleared before each one.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { CommonStore } from '@/enum/commonData';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { LocalData } from '../persistentStore';
import { createLocalCommonData, type LocalCommonData } from './localCommonData';
import type { CommonDataServices } from './views/context';

let folder: string;
let file: string;
let localData: LocalData;
let data: LocalCommonData;
const services = {
  log: vi.fn(),
  runtimeConfig: () => ({}) as RuntimeConfig,
  getAllRules: vi.fn(),
  getThemePath: vi.fn(),
  getThemeFileById: vi.fn(),
} satisfies CommonDataServices;

/**
 * Builds a second instance on the same file, so what it reads must have been written to disk.
 */
const open = () => createLocalCommonData(new CommonStore(new LocalData(file)), services);
const inFile = (name: string) =>
  (JSON.parse(readFileSync(file, 'utf8')) as Record<string, unknown>)[`LocalCommonData_${name}`];

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.clearAllMocks();
  folder = mkdtempSync(join(tmpdir(), 'lesson-'));
  file = join(folder, 'config.json');
  localData = new LocalData(file);
  data = createLocalCommonData(new CommonStore(localData), services);
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

describe('stored properties', () => {
  it('have defaults that nobody can change', () => {
    // The change goes into the returned list. The second read below must still give an empty list,
    // so the default itself is not handed out.
    data.getUserList()?.push({ studentUid: 1 });
    expect([data.getCourseId(), data.getLessonName(), data.getKickOut(), data.getUserList(), data.getUid()]).toEqual([
      0,
      '',
      true,
      [],
      undefined,
    ]);
  });

  it.each([
    ['a text of digits', '123', 123, '123'],
    ['a text "true"', 'true', true, 'true'],
    ['another text', 'abc', 'abc', 'abc'],
    ['an id too long for a number', '12345678901234567890', '12345678901234567890', '12345678901234567890'],
    ['a record', { a: [1] }, { a: [1] }, '{"a":[1]}'],
    ['a list', [{ a: 1 }], [{ a: 1 }], [{ a: 1 }]],
    ['null', null, null, 'null'],
    ['nothing', undefined, 0, 'undefined'],
    ['the text "undefined"', 'undefined', 0, 'undefined'],
  ])('keep %s', (_name, written, read, stored) => {
    // Starts from 1, so that the 0 read after writing undefined is the result of that write and
    // not of an entry that was never set.
    data.setCourseId(1);
    data.setCourseId(written);
    expect(data.getCourseId()).toEqual(read);
    expect(inFile('courseId')).toEqual(stored);
    expect(open().courseId).toEqual(read);
  });

  it('are converted where their readers expect one kind', () => {
    // The room type is NaN while unset, so it equals none of the type numbers that the room tests
    // compare it with.
    expect([data.getLiveRoomId(), data.getMixRoomType(), data.getClassCommonData()]).toEqual([0, NaN, '']);
    data.setLiveRoomId('1001');
    data.setClassCommonData({ a: 1 });
    expect([data.getLiveRoomId(), data.getClassCommonData()]).toEqual([1001, '{"a":1}']);
    // A plain Number([5]) would give 5, but the getter must not turn a list into an id.
    data.setLiveRoomId([5]);
    expect(data.getLiveRoomId()).toBeNaN();
  });

  it('keep the last video cut when an empty one comes', () => {
    expect(data.getScissorInfo()).toEqual({});
    data.setScissorInfo('{"from":1}');
    data.setScissorInfo('');
    expect(data.getScissorInfo()).toEqual({ from: 1 });
    // Unlike the empty text, a text that is not JSON does replace the cut, and it then reads as
    // undefined.
    data.scissorInfo = 'x';
    expect(data.getScissorInfo()).toBeUndefined();
  });

  it('act as properties like their methods', () => {
    data.uid = 5;
    expect(services.log).toHaveBeenCalledWith('uid被设置为', 5);
    data.enterRoomPageConfig = { init: 'a.html' };
    data.setEnterRoomFlowConfig(['init', 'enter']);
    // The entry has another name than the property and holds JSON text, which getEnterRoomConfig
    // returns as a record beside the flow.
    expect(inFile('ENTER_ROOM_CONFIG')).toBe('{"init":"a.html"}');
    expect(data.getEnterRoomConfig()).toEqual({ flow: ['init', 'enter'], pageConfig: { init: 'a.html' } });
    data.cocosFeUrl = 'fe';
    // Only the method falls back to the front-end's address. The property shows the bare entry,
    // which is still unset.
    expect([data.cocosUrl, data.getCocosUrl()]).toEqual([undefined, 'fe']);
    data.setCocosUrl('own');
    expect(data.getCocosUrl()).toBe('own');
  });
});

it('runs in pages', async () => {
  const entryPoints = [join(import.meta.dirname, 'localCommonData.ts')];
  // With the browser as platform, esbuild cannot resolve Node.js modules, so the build rejects as
  // soon as the module or one of its imports needs one. The output stays in memory.
  const { outputFiles } = await build({ entryPoints, bundle: true, write: false, platform: 'browser' });
  expect(outputFiles).toHaveLength(1);
});
