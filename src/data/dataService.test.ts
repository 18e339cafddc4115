/*
 * Runs `DataService` on a real file in a temporary folder, with new memory and app state for each
 * test, and checks what the stores hold afterwards. Tests put values into `local` first, then
 * `start` works on them. `studentAppConfig` is shared by the tests, so its user id is cleared
 * before each one.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { studentAppConfig } from '@/config/studentAppConfig';
import { AppState } from './appState';
import { DataService } from './dataService';
import { MemoryData } from './memoryData';
import { LocalData } from './persistentStore';

let folder: string;
let local: LocalData;
let memory: MemoryData;
let state: AppState;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'data-'));
  local = new LocalData(join(folder, 'config.json'));
  memory = new MemoryData();
  state = new AppState();
  studentAppConfig._setUid('');
});
afterEach(() => rmSync(folder, { recursive: true }));

const start = () => new DataService(memory, local, state)._bootstrap();

it('begins with the default switches and the remembered user', () => {
  local.set('GRAY_CONFIG', { ENABLE_AI: false, PC_GLOBAL_CONFIG: '{}' });
  local.set('appInfo', { uid: 42, tel: '1' });
  start();
  // The old record is replaced as a whole: `PC_GLOBAL_CONFIG` is gone, and `ENABLE_AI` is 1 again
  // instead of false.
  expect(Object.keys(local.get<object>('GRAY_CONFIG')!)).toEqual([
    'ENABLE_NSOCK',
    'plqApmSwitchEle',
    'useWebrtcAudio',
    'UPLOADLOG_CONFIG',
    'ENABLE_AI',
    'ZUZEVOZ_OPTIMIZE',
  ]);
  expect(local.get('GRAY_CONFIG.ENABLE_AI')).toBe(1);
  expect([memory.get('uid'), memory.get('cookie'), studentAppConfig._getUid()]).toEqual([42, '', 42]);
});

it.each([undefined, {}, { uid: 0 }, { uid: '' }])('remembers nobody from %j', (appInfo) => {
  local.set('appInfo', appInfo);
  start();
  expect(memory.get('uid')).toBeUndefined();
  expect(studentAppConfig._getUid()).toBe('');
});

it('goes on when the memory cannot be filled', () => {
  local.set('appInfo', { uid: 42 });
  // Only the first `set` throws, which ends `fillMemory` at its first value. The later `set` of
  // the uid goes through.
  const set = vi.spyOn(memory, 'set').mockImplementationOnce(() => {
    throw new Error('no');
  });
  start();
  expect(set).toHaveBeenCalledWith('uid', 42);
  expect(state._getUserState().uid).toBe(0);
});
