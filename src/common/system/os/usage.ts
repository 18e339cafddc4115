// What the client's processes use of the machine, and how busy the machine is. Whoever reports these figures takes them
// from here.
import { readFileSync } from 'node:fs';
import os from 'node:os';
import { round, sumBy } from 'lodash-es';
import { SystemInfoLog } from '@/logger';
import { host, type ProcessFigures } from '@/shell';
import { sleep } from '@/utils/timer';

export type ClientProcess = Omit<ProcessFigures, 'type'> & { type: ProcessFigures['type'] | 'main' };

/** Turns kilobytes into megabytes with two decimals. */
export const megabytes = (kilobytes: number): number => round(kilobytes / 1024, 2);

/** The kilobytes that the main process shares with others; 0 on a system that does not tell. */
function ownSharedMemory(): number {
  if (process.platform !== 'linux') return 0;
  const lines = readFileSync('/proc/self/status', 'utf8').matchAll(/^Rss(?:File|Shmem):\s+(\d+)/gm);
  return sumBy([...lines], ([, kilobytes]) => Number(kilobytes));
}

/** The memory of the main process, in kilobytes. */
export function ownMemory(): { residentSet: number; private: number; shared: number } {
  const [residentSet, shared] = [Math.round(process.memoryUsage.rss() / 1024), ownSharedMemory()];
  return { residentSet, private: residentSet - shared, shared };
}

let lastLook = { at: 0, busyMs: 0 };

/** The figures of the main process. `cpu` is the share of one core that it has used since the last call. */
export function ownProcess(): ClientProcess {
  const { userCPUTime, systemCPUTime, maxRSS } = process.resourceUsage();
  const before = lastLook;
  const { at, busyMs } = (lastLook = { at: performance.now(), busyMs: (userCPUTime + systemCPUTime) / 1000 });
  const memory = ownMemory();
  return {
    pid: process.pid,
    type: 'main',
    cpu: at > before.at ? ((busyMs - before.busyMs) / (at - before.at)) * 100 : 0,
    workingSet: memory.residentSet,
    peakWorkingSet: maxRSS,
    privateBytes: memory.private,
  };
}

/** The main process first, then the browser's, which are found as its children: none of them has the client's name. */
export const clientProcesses = async (): Promise<ClientProcess[]> => [ownProcess(), ...(await host.processes())];

/** `cpu` is in percent of one core, the others are in megabytes. */
export interface AppUse {
  cpu: number;
  ram: number;
  peak: number;
  private: number;
}

export const useOf = (processes: readonly ClientProcess[]): AppUse => ({
  cpu: sumBy(processes, 'cpu'),
  ram: megabytes(sumBy(processes, 'workingSet')),
  peak: megabytes(sumBy(processes, 'peakWorkingSet')),
  private: megabytes(sumBy(processes, 'privateBytes')),
});

/**
 * The client's kilobytes divided by the machine's megabytes, which is 1024 times the client's share. The school's
 * records have always held this figure.
 */
export const memoryAppUsed = (processes: readonly ClientProcess[]): number =>
  round(sumBy(processes, 'workingSet') / (os.totalmem() / 1024 ** 2), 2);

const MEMORY_LINE_EVERY_MS = 10_000;

const size = (kilobytes: number): string => `${megabytes(kilobytes).toFixed(2)}MB`;

/** Logs the memory of the machine, whose figures are given in bytes, and that of the main process. */
export function logMemory(total = os.totalmem(), free = os.freemem()): void {
  const own = ownMemory();
  SystemInfoLog.info(
    `总内存=${size(total / 1024)} 闲置内存=${size(free / 1024)} 进程常驻内存=${size(own.residentSet)} ` +
      `其他未共享内存=${size(own.private)} shard=${own.shared}kb`,
  );
}

/** Calls `write` now, and every ten seconds until the process ends. */
export function repeatMemoryLine(write: () => void): void {
  write();
  setInterval(() => write(), MEMORY_LINE_EVERY_MS).unref();
}

/** Milliseconds that all cores of the machine together have spent since its start. */
export interface CpuTimes {
  user: number;
  sys: number;
  idle: number;
  total: number;
}

/** Measures how busy the machine is, from two looks at its cores. */
export class OSUtils {
  readonly cpuUsageMSDefault = 1000;

  constructor(private readonly cores = os.cpus) {}

  /** Returns a share from 0 to 1, or with `percentage` whole percents, rounded up. */
  async getCPUUsage({ cpuUsageMS = 0, percentage = false } = {}): Promise<number> {
    const first = this.getCPUInfo();
    await sleep(cpuUsageMS || this.cpuUsageMSDefault);
    const second = this.getCPUInfo();
    const total = second.total - first.total;
    // The cores' clocks may not have moved.
    const usage = total > 0 ? 1 - (second.idle - first.idle) / total : 0;
    return percentage ? Math.ceil(usage * 100) : usage;
  }

  getCPUInfo(): CpuTimes {
    const sum: CpuTimes = { user: 0, sys: 0, idle: 0, total: 0 };
    for (const { times } of this.cores()) {
      sum.user += times.user;
      sum.sys += times.sys;
      sum.idle += times.idle;
      sum.total += times.user + times.nice + times.sys + times.idle + times.irq;
    }
    return sum;
  }
}

export const osUtils = new OSUtils();
