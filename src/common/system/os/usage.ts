// What the client's processes use of the machine. Every collector takes its figures from here.
import { readFileSync } from 'node:fs';
import { round, sumBy } from 'lodash-es';
import { host, type ProcessFigures } from '@/shell';

export type ClientProcess = Omit<ProcessFigures, 'type'> & { type: ProcessFigures['type'] | 'main' };

/** Of kilobytes, to two decimals. */
export const megabytes = (kilobytes: number): number => round(kilobytes / 1024, 2);

/** Kilobytes that the main process has in common with others; 0 on a system that does not tell. */
function ownSharedMemory(): number {
  if (process.platform !== 'linux') return 0;
  const lines = readFileSync('/proc/self/status', 'utf8').matchAll(/^Rss(?:File|Shmem):\s+(\d+)/gm);
  return sumBy([...lines], ([, kilobytes]) => Number(kilobytes));
}

/** Of the main process, in kilobytes. */
export function ownMemory(): { residentSet: number; private: number; shared: number } {
  const [residentSet, shared] = [Math.round(process.memoryUsage.rss() / 1024), ownSharedMemory()];
  return { residentSet, private: residentSet - shared, shared };
}

let lastLook = { at: 0, busyMs: 0 };

/** The main process, with the share of one core that it has used since the last question. */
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

/** The main process first, then the browser's. They are known by descent: none of them bears the client's name. */
export const clientProcesses = async (): Promise<ClientProcess[]> => [ownProcess(), ...(await host.processes())];

/** Percent of one core, and megabytes. */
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
