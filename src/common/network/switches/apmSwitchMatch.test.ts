/*
 * Drives the switch update against one test server and checks both what lands in the GRAY_CONFIG
 * record and which form fields the server has received. A case first sets the answers of the
 * switch and object services, then starts an update or a query, then reads the record back. The
 * server, the record, the login in memory and the list of requests are shared and reset before
 * each case, so the cases must not run at the same time.
 */
import FormData from 'form-data';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { initLocalDataKey } from '@/data/startRecord';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { Answer } from '@school/answers';
import { startSchool } from '@school/server';
import { formFields } from '@school/services/form';
import { enrol } from '@test/support/units';
import { writeRules } from '../cloudRules/ruleList';
import { ApmSwitchMatch } from './apmSwitchMatch';
import { basePellamRequest, baseSarrowRequest } from './services';

const school = await enrol(await startSchool());
const match = '/pellamui/switch/match';
const object = '/sarrow/object/get';

const answer = (path: string, given: Answer) => onTestFinished(school.answer(path, given));
const switches = (data: unknown) => answer(match, { body: { data } });
const objectValue = (val: unknown, errNo = 0) => answer(object, { body: { errNo, data: { val } } });
const stored = () => localData.get<Record<string, unknown>>('GRAY_CONFIG');
const asked = (path: string) => school.requests.filter((one) => one.path === path).map(formFields);

/** The update after a login, with the part of it that nobody waits for. */
async function login(): Promise<void> {
  // `init` does not wait for the object request that fills BWBV_PERFORMANCE, so its end alone does
  // not mean that the record is complete.
  await ApmSwitchMatch.init();
  await expect.poll(() => stored()).toHaveProperty('BWBV_PERFORMANCE');
}

/**
 * ENABLE_AI is the number 1 here, whereas an answered switch stores a boolean. BWBV_PERFORMANCE
 * comes from the object service's own default, not from `saveDefaultLocalData`.
 */
const fallBack = {
  ENABLE_AI: 1,
  useWebrtcAudio: 0,
  ENABLE_NSOCK: 0,
  ZUZEVOZ_OPTIMIZE: { open: 0, cosCpy: 0, preDownload: 0, classStep: 0 },
  PC_OFFLINE_RESOURCES: 0,
  WinStuKrtc2NewPlayer: 0,
  WinStuKrtc2NewPlayerEnableCache: 0,
  BWBV_PERFORMANCE: { open: false, hit: 0, list: [] },
};

// The record outlives a case. Left in place, an earlier BWBV_PERFORMANCE would end the poll in
// `login` at once.
beforeEach(() => {
  writeRules([]);
  memoryData.set(MemoryKey.UID, 42);
  memoryData.set(MemoryKey.cookie, 'RAVOZO=login');
  localData.set('GRAY_CONFIG', initLocalDataKey());
  runtimeConfig.disable_zuzevoz_optimize_gray = 0;
  school.requests.length = 0;
});

it('keeps what the school switches on for the pupil', async () => {
  // Only a match of 1 counts, also when sent as text, so the match of 2 gives 0. The value "null"
  // parses to null, which becomes 0 as well.
  switches({
    pc_electron_model: { match: 1, val: '1' },
    useWebrtcPlayerAudio: { match: '1', val: '{"a":1}' },
    PC_ZUZEVOZ_OPTIMIZE: { match: 1, val: '1' },
    PC_OFFLINE_RESOURCES: { match: 2, val: '1' },
    WinStuKrtc2NewPlayer: { match: 1, val: '1' },
    WinStuKrtc2NewPlayerEnableCache: { match: 1, val: 'null' },
  });
  // Both object requests get this text. The hit of 2 makes BWBV_PERFORMANCE open, and
  // ZUZEVOZ_OPTIMIZE takes its cosCpy of 1.
  objectValue('{"hit":2,"cosCpy":1}');
  await login();
  expect(stored()).toMatchObject({
    ENABLE_AI: false,
    useWebrtcAudio: { a: 1 },
    ZUZEVOZ_OPTIMIZE: { open: 1, cosCpy: 1 },
    PC_OFFLINE_RESOURCES: 0,
    WinStuKrtc2NewPlayer: 1,
    WinStuKrtc2NewPlayerEnableCache: 0,
    BWBV_PERFORMANCE: { open: true, hit: 2 },
  });
  expect(asked(match)).toEqual([
    {
      uid: '42',
      switchKeys:
        '["pc_electron_model","useWebrtcPlayerAudio","SwitchLcsProtocol","PC_ZUZEVOZ_OPTIMIZE",' +
        '"PC_OFFLINE_RESOURCES","WinStuKrtc2NewPlayer","WinStuKrtc2NewPlayerEnableCache"]',
    },
  ]);
  // The order is fixed: the first request is awaited within the switch update, and the second
  // starts after it.
  expect(asked(object)).toEqual([
    { key: 'ZuzevOzOptimizeConfig', uid: '42' },
    { key: 'ClassProgressPerformance', uid: '42' },
  ]);
  expect(school.requests.every(({ headers }) => headers.cookie === 'RAVOZO=login')).toBe(true);
});

it('asks for no details of what is switched off', async () => {
  // Number('x') is NaN, which counts as off, so ENABLE_AI becomes true. An open of 0 skips the
  // details, leaving only the BWBV_PERFORMANCE request.
  switches({ pc_electron_model: { match: 1, val: 'x' }, PC_ZUZEVOZ_OPTIMIZE: { match: 1, val: '0' } });
  await login();
  expect(stored()).toMatchObject({ ENABLE_AI: true, ZUZEVOZ_OPTIMIZE: { open: 0, cosCpy: 0 } });
  expect(asked(object)).toHaveLength(1);
});

it.each<[string, Answer]>([
  ['fail', { drop: true }],
  ['answer broken JSON', { body: '{"data":' }],
  ['answer half', { body: { data: {} }, cut: true }],
])('falls back when the services %s', async (_what, given) => {
  // Each of these failures makes `postForm` return null, so both services lead to their defaults.
  answer(match, given);
  answer(object, given);
  await login();
  expect(stored()).toMatchObject(fallBack);
  runtimeConfig.disable_zuzevoz_optimize_gray = 1;
  await ApmSwitchMatch.getPellamMatchConfig();
  expect(stored()).toMatchObject({ ZUZEVOZ_OPTIMIZE: { open: 1, cosCpy: 1, preDownload: 1, classStep: 0 } });
});

it('keeps the switches of a school that has no details', async () => {
  const on = { match: 1, val: '1' };
  switches({ PC_ZUZEVOZ_OPTIMIZE: on, PC_OFFLINE_RESOURCES: on });
  // An empty array has no `val`, so the default details apply. They are spread after `open: 1` and
  // must not bring an open of 0.
  answer(object, { body: { errNo: 0, data: [] } });
  await login();
  expect(stored()).toMatchObject({ ZUZEVOZ_OPTIMIZE: { open: 1, cosCpy: 0 }, PC_OFFLINE_RESOURCES: 1 });
});

it('keeps the records when a value is no JSON', async () => {
  switches({ PC_ZUZEVOZ_OPTIMIZE: { match: 1, val: '0' }, PC_OFFLINE_RESOURCES: { match: 1, val: '{' } });
  // The broken value makes the update throw before BWBV_PERFORMANCE is requested, so `login` would
  // poll in vain. ZUZEVOZ_OPTIMIZE is stored before that value is parsed.
  await ApmSwitchMatch.init();
  expect(stored()).toEqual({
    ...initLocalDataKey(),
    ZUZEVOZ_OPTIMIZE: { open: 0, cosCpy: 0, preDownload: 0, classStep: 0 },
  });
  expect(await ApmSwitchMatch.getOfflineResourceConfig()).toBe(0);
  expect(asked(object)).toEqual([]);
});

it('needs to know the pupil, but not for the global configuration', async () => {
  memoryData.set(MemoryKey.UID, undefined);
  await ApmSwitchMatch.getPellamMatchConfig();
  expect(await ApmSwitchMatch.getOfflineResourceConfig()).toBeUndefined();
  expect(school.requests).toEqual([]);
  // The global configuration ignores errNo and keeps the text unparsed, unlike the pupil's
  // objects, which need an errNo of 0.
  objectValue('{"a":1}', 7);
  await ApmSwitchMatch.handleGetGlobalConfig();
  expect(stored()).toMatchObject({ PC_GLOBAL_CONFIG: '{"a":1}' });
  objectValue(undefined);
  await ApmSwitchMatch.handleGetGlobalConfig();
  expect(stored()).toMatchObject({ PC_GLOBAL_CONFIG: {} });
  answer(object, { drop: true });
  await ApmSwitchMatch.handleGetGlobalConfig();
  expect(stored()).toMatchObject({
    PC_GLOBAL_CONFIG: '{"pcskyform":{"talvik":{"open":false,"modules":[],"uid":[]},"nsock":{"uid":[]}}}',
  });
  expect(asked(object)[0]).toEqual({ key: 'pcStudentGlobalConfig' });
});

it('answers questions for any key', async () => {
  switches({ mine: { match: 1, val: '5' } });
  objectValue('text');
  // Joining the keys shows what each service hands over: the switch entries by name, but the
  // object's data with its single `val`.
  const resultHandle = (data?: object) => data && Object.keys(data).join();
  expect(await ApmSwitchMatch.queryConfigFromPellam({ queryKey: 'mine', resultHandle })).toBe('mine');
  expect(await ApmSwitchMatch.queryConfigFromSarrow({ queryKey: 'other', resultHandle, autoSave: false })).toBe('val');
  expect(stored()).toMatchObject({ mine: 'mine' });
  expect(stored()).not.toHaveProperty('other');
  expect(asked(object)).toEqual([{ key: 'other' }]);
  expect(await ApmSwitchMatch.queryConfigFromSarrow({ queryKey: '', resultHandle: () => 'none' })).toBe('none');
  answer(match, { drop: true });
  expect(await ApmSwitchMatch.queryConfigFromPellam({ queryKey: 'mine' })).toBeNull();
});

it('takes no answer without an end', async () => {
  // Trailing spaces are valid JSON, so this body would parse if read whole. It exceeds the limit
  // of 10 MiB by the length of the object, and null shows that the limit applies.
  const body = JSON.stringify({ errNo: 0, data: { val: 1 } }) + ' '.repeat(10 * 1024 * 1024);
  for (const path of [match, object]) answer(path, { body });
  expect(await basePellamRequest(new FormData())).toBeNull();
  expect(await baseSarrowRequest(new FormData())).toBeNull();
});
