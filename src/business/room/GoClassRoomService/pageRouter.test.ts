import { beforeEach, expect, test, vi } from 'vitest';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { clearListener, onPCStageChange } from '../stage';
import { pageSwitch, regEnterRoomIngPageConfig, regEnterRoomIngPageRouter } from './pageRouter';

const pages = { init: 'https://a.test/init', download: 'https://a.test/download' };
const room = { loadURL: vi.fn(async () => true as const), setBackgroundColor: vi.fn() };
const stages = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  clearListener();
  onPCStageChange(stages);
  memoryData.set('pcStage', undefined);
  regEnterRoomIngPageRouter(['init', 'signIn', 'download']);
  regEnterRoomIngPageConfig(pages);
});

test.each([
  ['the step after this one', 'signIn', '', pages.download],
  ['the first step, from one that nobody knows', 'other', '', pages.init],
  ['the first page, from the last step', 'download', '', pages.init],
  ['the first page, to a step without one', 'init', 'group', pages.init],
  ['the step that is named', 'init', 'download', pages.download],
])('loads %s', async (_, from, to, url) => {
  expect(await pageSwitch(from, to, { backgroundColor: '#fff' }, room)).toBe(true);
  expect(room.loadURL.mock.calls).toEqual([[url]]);
  expect(room.setBackgroundColor).toHaveBeenCalledWith('#fff');
  expect(stages).not.toHaveBeenCalled();
});

test.each([
  [true, undefined, 'BEFORE_CLASS_LIVE'],
  [true, 'ENTER_ROOM_READY', 'BEFORE_CLASS_LIVE'],
  [undefined, 'ENTER_ROOM_READY', 'AFTER_CLASS_LIVE'],
])('isSanLive %s in stage %s leads to %s', async (isSanLive, stage, next) => {
  memoryData.set('pcStage', stage);
  expect(await pageSwitch('signIn', '', { isSanLive }, room)).toBe(true);
  expect(stages.mock.calls).toEqual([[next, { url: pages.download, sanLive: isSanLive }]]);
  expect(room.loadURL).not.toHaveBeenCalled();
});

test('moves nowhere before the pages are registered, or without a room', async () => {
  expect(await pageSwitch('init', '', {})).toBe(false);
  localData.del('LocalCommonData_ENTER_ROOM_PAGE_FLOW');
  await expect(pageSwitch('init', '', {}, room)).rejects.toThrow('no pages are registered');
});
