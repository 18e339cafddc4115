// The parts of performance records. The collecting service defines the short names.
import os from 'node:os';
import { commonData } from '@/data/commonData';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import type { SysInfoRecord } from '../system/os/record';
import { adapterNames } from '../system/os/facility';
import { clientProcesses, megabytes, useOf } from '../system/os/usage';

/** Returns what the client has found out about the machine so far. */
export const knownMachine = (): Partial<SysInfoRecord> | undefined => memoryData.get(MemoryKey.KRV_SYS_INFO);

export const getUserInfo = () => ({
  uid: memoryData.get(MemoryKey.UID),
  ld: String(memoryData.get(MemoryKey.lessonId) || -1),
  crt: memoryData.get(MemoryKey.roomType) || commonData.getRoomType() || 0,
  cd: String(memoryData.get(MemoryKey.courseId) || 0),
});

export async function getDeviceInfo() {
  const known = knownMachine() ?? {};
  const cores = os.cpus();
  return {
    an: known.appName,
    av: known.versionName,
    vc: known.versionCode,
    i: known.uuid,
    sp: known.sp,
    sv: known.systemTypeName,
    n: known.networkType,
    syscpu: cores[0]?.model ?? '',
    syscpunum: cores.length,
    sysgpu: known.GpuInfo || (await adapterNames()),
  };
}

/** Returns how much processor time and memory the client uses now, and the times of its start. */
export async function getHostDevice() {
  const { cpu, ram } = useOf(await clientProcesses());
  const now = String(Date.now());
  return {
    st: memoryData.get(MemoryKey.Time_LaunchShow),
    mh: memoryData.get(MemoryKey.Time_MainShow),
    crcl: memoryData.get(MemoryKey.crcl),
    li: now,
    cp: Math.trunc(cpu),
    om: Math.trunc(ram) / 10,
    memt: Math.trunc(megabytes(os.totalmem() / 1024)),
    memc: Math.trunc(ram),
    t: now,
    ee: memoryData.get(MemoryKey.apmEe),
  };
}

/** @offered */
export const getmemoryData = (): Record<string, never> => ({});
