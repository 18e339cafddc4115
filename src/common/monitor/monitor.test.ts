import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { commonData } from '@/data/commonData';
import { ContainerLog, UbsLog } from '@/logger';
import { LOG_PATHS } from '@/logger/paths';
import { host } from '@/shell';
import { handleMarkPoint } from '../application/marks/markPoint';
import { systemHelper } from '../system/os/systemHelper';
import { apmTool, ProcessInfo, SystemPerformanceService, Tracing, UpLoad, v2MonitorManage } from '.';
import { ApmClient } from './apmClient';
import { APMTool } from './apmTool';
import { courier, type Values } from './courier';
import { MonitorManage } from './monitorManage';

const post = vi.spyOn(courier, 'post');
const figures = (pid: number) => ({ pid, type: 'page', cpu: 2.5, workingSet: 2048, peakWorkingSet: 4096 });
Object.assign(host, { processes: async () => [11, 12, 13].map(figures) });

const machine = { appName: 'korvani', VersionName: '8.4', sp: 'windows', uuid: 'u', GpuInfo: 'card' };

beforeEach(() => {
  vi.useFakeTimers({ now: 1_798_310_123_456 });
  post.mockReset().mockResolvedValue();
  memoryData.set('uid', 7);
  memoryData.set('KRV_SYS_INFO', machine);
});
afterEach(() => void vi.useRealTimers());

/** Waits for `ms` and returns the records that have been sent since the last call, as they go over the wire. */
async function sent(kind: string, ms = 0): Promise<Values[]> {
  await vi.advanceTimersByTimeAsync(ms);
  const calls = post.mock.calls.splice(0).filter(([url]) => url.includes(kind));
  return calls.map(([, record]) => JSON.parse(JSON.stringify(record)) as Values);
}

test('a tracked value is sent when it is set, but a time is only kept', async () => {
  Tracing.time('appupgradetime', 's');
  vi.advanceTimersByTime(2500);
  Tracing.time('appupgradetime', 'E');
  Tracing.setTackingData('x', { a: 1 });
  expect(Tracing.getTackingData()).toMatchObject({ appupgradetime: 2.5, launchresult: 0 });
  expect(await sent('logType=plq_pctopic&authKey=mavotre')).toMatchObject([
    { x: '{"a":1}', uid: '7', lessonid: 'undefined', vc: '804000', timecr: '1798310125956' },
  ]);
});

test('the lines about windows are also found when the log has just begun a new file', async () => {
  const { location } = LOG_PATHS.SIMPLE_LOG_PATH;
  mkdirSync(dirname(location), { recursive: true });
  writeFileSync(`${location}.1`, '[BWM] a\n[HTTP] b\n[BVM] c\n');
  writeFileSync(location, '[BVM] d\n');
  expect(await v2MonitorManage.getSimpleLog()).toEqual(['[BWM] a', '[BVM] c', '[BVM] d']);
});

describe('health records', () => {
  const route = vi.spyOn(systemHelper, '_tracert').mockResolvedValue('12ms');

  test('the page’s values win in all their forms, and records that come together share one measurement', async () => {
    const record = { uid: 123, cpu: '12.5' };
    const text = JSON.stringify(record);
    for (const form of [record, text, [record], JSON.stringify([text])]) void UpLoad.healthLog(form);
    const records = await sent('logType=plq_detect&authKey=qrm_pondels', 1000);
    expect(records).toMatchObject(Array(4).fill({ uid: 123, cpu: 12.5, t: '17983101244', traceRoutes: '12ms' }));
    expect(records[0].memoryAppUsed).toBeGreaterThan(0);
    expect(route).toHaveBeenCalledOnce();
  });

  test.each([[{ cpu: 1 }], [{ uid: 0 }], ['{broken'], [null]])('%j is not sent', async (record) => {
    void UpLoad.healthLog(record);
    expect(await sent('', 1000)).toEqual([]);
  });
});

describe('signal records', () => {
  const signal = { sig_v: 1, trace_id: 77, sig_no: 3001, room_id: 9, lesson_id: 5, data: { answer: 'B' } };

  test('name the signal’s steps and nothing of its content', async () => {
    commonData.setCourseId(4);
    commonData.setLessonId('');
    v2MonitorManage.signLogUpload(signal, 8);
    v2MonitorManage.signLogUpload({ sig_no: 1, trace_id: 3, data: { traceId: 'other' } }, 8, '', 1);
    v2MonitorManage.signLogUpload({ sig_no: 1, trace_id: 3 }, 8);
    const records = await sent('plq_sign');
    expect(records).toMatchObject([
      { cd: '4', ld: '5', trd: '77', mg: '3001', si: '9', ro: '8', smt: '4', cuid: '7', av: '8.4', crcl: 1 },
      { ld: '0', trd: 'other', si: '', smt: '1' },
    ]);
    expect(JSON.stringify(records)).not.toContain('answer');
  });

  test.each([
    ['', ['2']],
    ['LOCAL', ['2', '11']],
    ['LCS', ['2', '7']],
  ])('the router with the channel "%s"', async (channel, nodes) => {
    v2MonitorManage.signLogUpload(signal, 2, channel);
    expect((await sent('plq_sign')).map(({ ro }) => ro)).toEqual(nodes);
  });
});

describe('performance records', () => {
  test('come once a period, however often they are started, until they are ended', async () => {
    memoryData.set('apmEe', '页面加载失败');
    UpLoad.startDetection();
    UpLoad.startDetection();
    expect(await sent('plq_pf', 29_999)).toEqual([]);
    const records = await sent('plq_pf', 30_001);
    expect(records).toMatchObject([{ uid: 7, ld: '-1', cd: '0', sysgpu: 'card', ee: '页面加载失败' }, { ee: '' }]);
    expect(records[0].om).toBe(Number(records[0].memc) / 10);
    UpLoad.closeDetection();
    expect(await sent('plq_pf', 60_000)).toEqual([]);
  });

  test('are followed by the figures of all processes if the school has a service for those', async () => {
    Object.assign(runtimeConfig, { performanceUrl: 'https://figures.test/' });
    onTestFinished(() => void delete (runtimeConfig as { performanceUrl?: string }).performanceUrl);
    UpLoad.startDetection();
    const records = await sent('figures.test', 30_001);
    UpLoad.closeDetection();
    expect(records).toEqual([{ uid: 7, data: expect.stringContaining('"pid":11') as string }]);
  });

  test('name the pupil who is logged in, and are not sent without one', async () => {
    for (const uid of [7, '', 8]) {
      memoryData.set('uid', uid);
      UpLoad.startDetection({ loop: -1, extendData: { hi: 5 } });
    }
    expect((await sent('plq_pf')).map(({ uid }) => uid)).toEqual([7, 8]);
  });

  test('a step of a view has one record, a failure two', async () => {
    const manage = new MonitorManage();
    manage.perfomaceForBWBV({ hookid: 1, name: 'room', type: 'UIBV' });
    manage.perfomaceForBWBV({ hookid: 3, name: 'toast', type: 'UIBV', time: 80 });
    expect(await sent('plq_pf')).toMatchObject([
      { whookid: 1, wbrowerid: 'room_1798310123456', wbus: 5 },
      { whookid: 3, wbrowerid: 'toast_undefined', wbus: 6, wloadtimer: 80 },
    ]);
    manage.perfomaceForBWBV({ hookid: -1, name: 'BW', type: '' });
    expect(await sent('plq_pf')).toMatchObject(Array(2).fill({ whookid: -1, wbus: 9 }));
  });

  test('windows and views have lines and records from `init` on, players at any time', async () => {
    const lines = vi.spyOn(UbsLog, 'info');
    const manage = new MonitorManage();
    const view = { type: 'browserView', name: 'room', extcode: 'x' } as const;
    manage.containerError({ ...view, catch: 1 });
    manage.nodePlayerUbs({ target: '2' });
    manage.nodePlayerError({ catch: 1, extcode: 'no decoder' });
    manage.init();
    manage.containerUbs({ ...view, target: 99 });
    expect(lines.mock.calls.flat()).toEqual([
      '<播放器-初始化成功>,信息如下: , ',
      '<播放器-初始化失败>,信息如下: no decoder, ',
      `<undefined>,信息如下: , ${JSON.stringify({ ...view, target: 99 })}`,
    ]);
    expect((await sent('plq_pf')).map(({ hi }) => hi)).toEqual([7, -7, -6]);
  });
});

describe('measuring points', () => {
  test('carry the common values; early ones wait for the start, and pages have theirs', async () => {
    const tool = new APMTool();
    tool._log2APM({ early: 1 });
    expect(await sent('')).toEqual([]);
    await tool._bootstrap();
    UpLoad.closeDetection();
    tool._SyncCommonArgs({ lessonid: 5 }, { roomType: 11 });
    tool._log2APMV2({ point: 'p', duration: 1200 });
    tool._log2APMV2({ point: 'p', roomType: 12 });
    tool._updatePointCommonData({});
    tool._log2APMV2({ point: 'p' });
    handleMarkPoint('ElectronAPM', { data: { fromPage: 1 } });
    const records = await sent('/eleind');
    expect(records.map(({ uid, lessonid, data }) => [uid, lessonid, data])).toEqual([
      ['7', '', { early: 1 }],
      ['7', 5, { point: 'p', p_roomType: 11, p_duration: 1200 }],
      ['7', 5, { point: 'p', p_roomType: 12 }],
      ['7', 5, { point: 'p' }],
      ['7', 5, { fromPage: 1 }],
    ]);
  });

  test('no failure of their client reaches a caller', async () => {
    const fail = (): never => {
      throw new Error('broken');
    };
    const tool = new APMTool(Object.assign(new ApmClient(), { use: fail, log: fail, updateGoldConfig: fail }));
    expect(await tool._bootstrap()).toBe(true);
    expect(() => [tool._updateCommonArgs({ uid: 1 }), tool._log2APM({})]).not.toThrow();
  });

  test('views of the wanted kinds report their load, and later their process if it still runs', async () => {
    const points = vi.spyOn(apmTool, '_log2APM');
    const list = [{ soucetype: '5', interval: 3000 }, { soucetype: 6 }];
    localData.set('GRAY_CONFIG.BWBV_PERFORMANCE', { list });
    ProcessInfo.getProcessInfo(11, 5, 10);
    SystemPerformanceService._getProcessByPidInfo(11, 5, 20);
    SystemPerformanceService._getProcessByPidInfo(12, 6, 30);
    localData.set('GRAY_CONFIG.BWBV_PERFORMANCE', { open: true, list });
    ProcessInfo.getProcessInfo(11, 5, 0);
    ProcessInfo.getProcessInfo(99, 5, 40);
    ProcessInfo.getProcessInfo(11, 4, 50);
    await vi.advanceTimersByTimeAsync(20_000);
    expect(points.mock.calls.flat()).toMatchObject([
      { pro_bv_sourcetype: 6, pro_bv_loadtime: 30 },
      { pro_bv_soucetype: 5, pro_bv_loadtime: 40 },
      { pro_bv_pid: 11, pro_bv_promemory: 2 },
      { pro_bv_pid: 12, pro_bv_promemory: 2048 },
    ]);
  });
});

test('the watch writes players, window and living views once a minute, and ends also in the middle of a look', async () => {
  const lines = vi.spyOn(ContainerLog, 'info');
  const manage = new MonitorManage();
  const page = (pid: number, isGone = false) => ({ pid: async () => pid, isDestroyed: () => isGone });
  const browserViews = new Map([
    ['room', { bv: { name: 'room', page: page(12) } }],
    ['closed', { bv: { name: 'closed', page: page(12, true) } }],
  ]);
  memoryData.set('PLAYER_PIDS', '13,99');
  manage.openListenTask({ currentWindow: { page: page(11) }, browserViews });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(lines.mock.calls.flat()).toEqual(
    ['player, Nmae: player', 'BW, Nmae: ', 'BV, Nmae: room'].map((one) => `Type:${one}, CPU: 2.5%, Memory: 2.00MB`),
  );
  vi.advanceTimersByTime(60_000);
  manage.closeListenTask();
  await vi.advanceTimersByTimeAsync(180_000);
  expect(lines).toHaveBeenCalledTimes(6);
});
