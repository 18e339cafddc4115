/*
 * Tests the reachability check and both collectors of machine data. The network answers, the
 * tracing and the process list are replaced for the whole module, the hardware through
 * constructors. Some results are read back from memoryData and localData, which outlive a single
 * test, so the last group clears what was kept before each of its tests.
 */
import os from 'node:os';
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { Tracing } from '@/common/monitor';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { host } from '@/shell';
import { browserHost } from '@/shell/host';
import { BaseCheckWork } from './baseCheckWork';
import { SystemInfoService } from './systemInfoService';
import { nativeSystemInfo } from './nativeSystemInfo';
import { SystemInfo } from '../os';
import { type Facility, facility } from '../os/facility';
import { SPI } from './spi';

/**
 * The vi.mock factories are hoisted above ordinary constants, so the answer they share has to be
 * hoisted with them.
 */
const { answer } = vi.hoisted(() => ({ answer: '当前 IP:1\r\n归属地:北京' }));
vi.mock('@/common/network/request/request', () => ({ request: async () => new Response(answer) }));
vi.mock('@/common/network/simple/netRequest', () => ({ netRequest: { _request: async () => answer } }));

const traced = vi.spyOn(Tracing, 'setTackingData').mockReturnValue();
const browser = { pid: 1, type: 'page', cpu: 50, workingSet: 800 * 1024, peakWorkingSet: 0, privateBytes: 0 } as const;
Object.assign(host, { processes: async () => [browser] });

// Each row has the sites' answers, the system's word, the expected result and the two tracked
// values. Two good answers are enough: 10 and 30 give the average 20, then 1. With one good answer
// -1 is tracked first, then the system's word decides, so the third row ends in 1.
test.each<[(number | false | 'timeout')[], boolean, boolean, unknown[]]>([
  [[40, 60, 80, 100], false, true, [70, 1]],
  [[10, 30, 'timeout', 'timeout'], false, true, [20, 1]],
  [[10, false, false, false], true, true, [-1, 1]],
  [['timeout', 'timeout', 'timeout', 'timeout'], false, false, [-1, -1]],
])('sites that answer %j, with the system’s word %s', async (answers, isOnline, expected, values) => {
  browserHost.network.pretend(isOnline);
  traced.mockClear();
  // The copy keeps the row whole, since each probe shifts one answer off.
  const left = [...answers];
  const inetChecksite = async (url: string) => {
    const ms = left.shift() ?? false;
    return ms === 'timeout' ? ms : { url, ok: ms !== false, ms: ms || 5000 };
  };
  expect(await new BaseCheckWork({ inetChecksite }).init()).toBe(expected);
  expect(traced.mock.calls.map(([, value]) => value)).toEqual(values);
});

describe('the older collector', () => {
  const collector = (identity: object) => {
    const hardware = {
      ...facility,
      system: async () => ({ model: 'Desk' }),
      graphics: async () => ({ controllers: [{ model: 'A' }, { model: 'B' }] }),
      uuid: async () => identity,
    };
    return new SystemInfo(hardware as Facility, async () => [browser]);
  };

  test('fills its record when it is asked to', async () => {
    const info = collector({ hardware: 'h', macs: ['aa', 'bb'] });
    // Nothing is collected before initCollect, so these getters have no value yet.
    expect([info.getDeviceModle(), await info.getIp()]).toEqual([undefined, undefined]);
    expect(await info.initCollect()).toMatchObject({ MAC: 'bb', uuid: 'h', GpuInfo: 'A / B', deviceModle: 'Desk' });
    const other = collector({ hardware: 'h' });
    expect([(await other.initCollect()).MAC, await other.GetUuid()]).toEqual(['', undefined]);
  });

  test('and the static helpers each have their own units and words', async () => {
    const total = vi.spyOn(os, 'totalmem').mockReturnValue(16 * 1024 ** 3);
    // Gives the later tests the machine's real size back, even when an assertion here fails.
    onTestFinished(() => total.mockRestore());
    const info = collector({});
    expect([await info.getMemoryAppUsed(), await info.getMenAll()]).toEqual([50, '16384.00']);
    // This process counts too.
    expect(await SPI.GetMemoryAppUsed()).toMatch(/^[5-9]\.\d\d$/);

    await info.initCollect();
    // Emptied so that toEqual sees only what SPI.getIp puts there.
    memoryData.set('KRV_SYS_INFO', {});
    await SPI.getIp();
    // SPI drops the line break and the space of the answer, while the collector below keeps both.
    expect(memoryData.get('KRV_SYS_INFO')).toEqual({ ip: '用户宽带IP:1，宽带归属：:北京' });
    expect(await info.getIp()).toBe('用户宽带 IP:1\r\n，宽带归属：:北京');
  });
});

describe('the collector with the add-on', () => {
  const location = vi.spyOn(urlLibRequest, '_request');
  const getGraphics = vi.fn(async () => [1, 2].map((deviceType) => ({ name: `G${deviceType}`, deviceType })));
  const service = (addon: Partial<typeof nativeSystemInfo> = {}, platform = process.platform) =>
    new SystemInfoService({ ...nativeSystemInfo, getGraphics, ...addon }, platform);

  beforeEach(() => {
    // What a service keeps outlives the instance, so a fresh one can clear it.
    service()._clear();
    memoryData.set('uid', 7);
    getGraphics.mockClear();
    location.mockClear().mockResolvedValue({ status: 200, headers: {}, data: Buffer.from('{"region":"Beijing"}') });
  });

  test('measures this machine once; the next start takes what was kept', async () => {
    await service()._bootstrap();
    const record = memoryData.get('KRV_SYS_INFO');
    expect(record).toMatchObject({
      totalMemory: os.totalmem(),
      hostname: os.hostname(),
      gpu: 'G1-集成显卡 | G2-独立显卡',
      ipAddress: '当前用户所在城市:Beijing,使用宽带:default',
      SystemInfo: { 'CPU Num': os.cpus().length },
    });
    expect(record?.diskTotal).toBeGreaterThan(0);
    expect(memoryData.get('APP_INFO')).toMatchObject({ uid: 7, ram: os.totalmem() });
    // A second instance finds the kept record: the adapters are not asked for again, and APP_INFO
    // now has an empty uid.
    await service()._bootstrap();
    expect(getGraphics).toHaveBeenCalledOnce();
    expect(memoryData.get('APP_INFO')).toMatchObject({ uid: '', ram: os.totalmem() });
  });

  test('words Windows in its own way, and goes on past a step and a look-up that fail', async () => {
    location.mockRejectedValue(new Error('down'));
    const told = { ...nativeSystemInfo.getSystemInfo(), os: 'Windows', fullVersion: 'Windows 10 Pro' };
    const addon = {
      getSystemInfo: () => ({ ...told, kernelVersion: '19045' }),
      getLocalIpMacAddress: () => ({ mac: 'aa:bb:cc' }),
      // Without a processor record this step fails, and cpuName ends up as default.
      getCpuInfo: () => undefined as never,
    };
    await service(addon, 'win32')._bootstrap();
    expect(localData.get('SYSTEM_INFO')).toMatchObject({
      systemVersionCode: '10.0.19045',
      systemVersion: 'Windows10',
      mac: 'aa-bb-cc',
      cpuName: 'default',
      ipAddress: 'default',
    });
    // The look-up is repeated after a failure, and the calls may still be going on when _bootstrap
    // has returned, hence the poll.
    await expect.poll(() => location.mock.calls.length).toBe(4);
    expect(traced).toHaveBeenLastCalledWith('windowssyspath', -1);
  });

  test('keeps nothing without the graphics adapters', async () => {
    // Unlike the processor's step above, this one is not passed over: _bootstrap rejects, and the
    // record is not marked as collected.
    await expect(service({ getGraphics: () => Promise.reject(new Error('none')) })._bootstrap()).rejects.toThrow();
    expect(localData.get('SYSTEM_INFO_COLLECTED')).toBe(false);
  });

  test('adds the client’s processes up', async () => {
    const processes = async () => [100, 50].map((memoryUsage) => ({ pid: memoryUsage, cpuUsage: 1, memoryUsage }));
    // The pid is that of the first process; the usages are sums, 1 + 1 and 100 + 50.
    expect(await service({ processes })._getCurrentAppUsedByName()).toEqual({
      pid: 100,
      cpuUsage: 2,
      memoryUsage: 150,
    });
    await expect(service({ processes: async () => [] })._getCurrentAppUsedByName()).rejects.toThrow('no process');
  });
});
