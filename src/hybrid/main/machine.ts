// What pages of both generations can make the machine do.
import type { SpawnOptions } from 'node:child_process';
import { DELIVERY, KRV } from '@/apis';
import { isWebAddress } from '@/common/application/windows/open';
import { pagePath } from '@/common/system/file/pagePaths';
import type { PingRecord } from '@/common/system/os/probes';
import { systemHelper } from '@/common/system/os/systemHelper';
import { trySpawn } from '@/common/system/os/childProcess';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host } from '@/shell';

interface Command {
  cmd: string;
  args?: string[];
  options?: SpawnOptions;
}

/** Starts a program, given by its name or as a `Command`. The page does not learn what becomes of the program. */
export async function spawnCommand(command: unknown): Promise<void> {
  const { cmd, args, options } = (typeof command === 'string' ? { cmd: command } : (command ?? {})) as Command;
  await trySpawn(cmd, args, options);
}

/** Opens a web address in the pupil's browser, and anything else as a path. */
export async function openInSystem(target: string): Promise<void> {
  await (isWebAddress(target) ? host.system.openAddress(target) : host.system.openPath(pagePath(target)));
}

/** Pings the host of the course-ware, then the school's. Health records use both results; the second is returned. */
export async function pingSchool(): Promise<PingRecord> {
  const delivery = await systemHelper._ping(new URL(DELIVERY).hostname);
  memoryData.set(MemoryKey.pingCdnPktLoss, delivery.lost);
  memoryData.set(MemoryKey.pingCdnAvgTime, delivery.time);
  const site = await systemHelper._ping(new URL(KRV).hostname);
  memoryData.set(MemoryKey.pingHostPktLoss, site.lost);
  memoryData.set(MemoryKey.pingHostAvgTime, site.time);
  return site;
}
