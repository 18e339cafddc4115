import { beforeEach, expect, test, vi } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { memoryData } from '@/data/memoryData';
import { macAddress, missingSystemFolders } from './machine';
import type { SysInfoRecord } from './record';
import { SYSInfo } from './sysInfo';

const stored = () => localData.get<SysInfoRecord>('IS_SYS_INFO');

function pending() {
  let resolve: (value: unknown) => void = () => {};
  const promise = new Promise<unknown>((done) => (resolve = done)) as Promise<never>;
  return { promise, resolve };
}

/** Hardware that answers when told, and a service that knows the address. */
function machine(ip = '当前IP : 1.2.3.4 :x\r\nmore') {
  const gpu = pending();
  const device = pending();
  const hardware = { graphics: vi.fn(() => gpu.promise), systemInfo: vi.fn(() => device.promise) };
  return { gpu, device, hardware, info: new SYSInfo(hardware, async () => ip) };
}

beforeEach(() => {
  localData.reset(['IS_SYS_INFO', LocalDataKey.APP_INFO]);
  memoryData.set(MemoryKey.UID, undefined);
});

test('the start does not wait for slow facts; the store has the record again once they are there', async () => {
  const { info, gpu, device } = machine();
  expect(await info.init()).toBe(true);
  const { appVersion, appVersionCode } = runtimeConfig;
  const early = { versionName: appVersion, versionCode: appVersionCode, GpuInfo: 'default', deviceModle: 'default' };
  expect(stored()).toMatchObject(early);
  expect(localData.get(LocalDataKey.APP_INFO)).toMatchObject({ name: 'krvInfo', uid: '', version: appVersion });

  gpu.resolve({ controllers: [{ model: 'GX', vram: 512 }] });
  await expect.poll(() => info.getSYSInfo()?.GpuInfo).toBe('GX(512)MB');
  expect(stored()).toMatchObject(early);
  device.resolve('timeout');
  await expect.poll(() => stored()).toMatchObject({ GpuInfo: 'GX(512)MB', deviceModle: 'unknown' });
  await info.getIP();
  expect(stored()).toMatchObject({ deviceInfo: 'timeout', ip: '1.2.3.4' });
  expect(memoryData.get(MemoryKey.KRV_SYS_INFO)).toBe(info.getSYSInfo());
});

test('a machine without a graphics card counts as looked at', async () => {
  const { info, gpu, device } = machine('no address');
  await info.init();
  gpu.resolve({ controllers: [] });
  device.resolve({ model: 'Box', uuid: 'u1' });
  await info.getIP();
  await expect.poll(() => stored()).toMatchObject({ GpuInfo: '获取GPU信息失败', deviceModle: 'Box', uuid: 'u1' });
  expect(stored()).not.toHaveProperty('ip');
});

test('a later start of the same version looks at the screen alone, and the last login stays known', async () => {
  await machine().info.init();
  localData.set('IS_SYS_INFO', { ...stored(), MAC: 'kept', ResolutionX: 1 });
  localData.set('appInfo.tel', '13800000000');
  memoryData.set(MemoryKey.UID, 77);
  const same = machine();
  await same.info.init();
  expect(same.hardware.graphics).not.toHaveBeenCalled();
  expect(stored()).toMatchObject({ MAC: 'kept', ResolutionX: 1920 });
  expect(localData.get(LocalDataKey.APP_INFO)).toMatchObject({ uid: 77, tel: '13800000000' });

  // Of a damaged record only the version may be left.
  const { versionCode, versionName } = stored()!;
  localData.set('IS_SYS_INFO', { versionCode, versionName });
  await machine().info.init();
  expect(localData.get(LocalDataKey.APP_INFO)).toMatchObject({ uid: 77, cpus: 0 });

  // The same digits as another kind of value are another version.
  localData.set('IS_SYS_INFO.versionCode', String(runtimeConfig.appVersionCode));
  const other = machine();
  await other.info.init();
  expect(other.hardware.graphics).toHaveBeenCalled();
});

test('network cards and search paths', () => {
  const card = (mac: string) => [{ mac }, { mac: 'ff:ff:ff:ff:ff:ff' }] as never;
  const none = '00:00:00:00:00:00';
  expect(
    macAddress({ lo: card(none), a: card('0a:00:00:00:00:01'), b: card('02:00:00:00:00:02'), c: card(none) }),
  ).toBe('02-00-00-00-00-02');
  expect(macAddress({ lo: card(none) })).toBe('默认地址');
  expect(missingSystemFolders('C:\\Windows\\System32;C:\\Windows;C:\\Windows\\System32\\Wbem')).toEqual([
    'C:\\Windows\\system32',
  ]);
});
