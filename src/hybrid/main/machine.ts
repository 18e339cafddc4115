// What pages of both generations can make the machine do.
import type { SpawnOptions } from 'node:child_process';
import { DELIVERY, KRV } from '@/apis';
import { isWebAddress } from '@/common/application/windows/open';
import { pagePath } from '@/common/system/file/pagePaths';
import type { PingRecord } from '@/common/system/os/probes';
import { systemHelper } from '@/common/system/os/systemHelper';
import { tryExec, tryExecFile, trySpawn } from '@/common/system/os/childProcess';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { host, type Sender } from '@/shell';
import { IpcLog } from '@/logger';

interface Command {
  cmd: string;
  args?: string[];
  options?: SpawnOptions;
}

/** Opens a web address in the pupil's browser. `open` is for everything else, which is a path. */
const openAs = (target: string, open: (path: string) => Promise<boolean>): Promise<boolean> =>
  isWebAddress(target) ? host.system.openAddress(target) : open(pagePath(target));

/** The ways in which pages start programs. */
const starts = {
  /** Starts a program, given by its name or as a `Command`. */
  spawn(given: unknown) {
    const { cmd, args, options } = (typeof given === 'string' ? { cmd: given } : (given ?? {})) as Command;
    return trySpawn(cmd, args, options);
  },
  exec: (line: unknown) => tryExec(line as string),
  execFile: (file: unknown) => tryExecFile(file as string),
  /** Opens something with the program that belongs to it. */
  open: (target: unknown) => openAs(target as string, (path) => host.system.openPath(path)),
  /** Shows where a file is. */
  show: (target: unknown) => openAs(target as string, (path) => host.system.showInFolder(path)),
};

/** Returns the program's name without its arguments, which are the page's own business. */
function programOf(way: keyof typeof starts, given: unknown): unknown {
  if (typeof given !== 'string') return (given as Partial<Command> | undefined)?.cmd;
  return way === 'exec' ? /"[^"]*"|\S+/.exec(given)?.[0] : given;
}

/**
 * Starts what a page names: that is the page's own choice, and it does not learn what becomes of the program. Each
 * start leaves a line in the log, so that it can be found out which page has started what.
 */
export async function startForPage({ frame }: Sender, way: keyof typeof starts, given: unknown): Promise<void> {
  IpcLog.info('a page starts a program', frame.url, way, programOf(way, given));
  await starts[way](given);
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
