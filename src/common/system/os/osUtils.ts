import { cpus } from 'node:os';
import { sleep } from '@/utils/timer';

/** Milliseconds that the machine's cores have spent since its start, all together. */
export interface CpuTimes {
  user: number;
  sys: number;
  idle: number;
  total: number;
}

/** Measures how busy the machine is, from two looks at its cores. */
export class OSUtils {
  readonly cpuUsageMSDefault = 1000;

  constructor(private readonly cores = cpus) {}

  /** A share from 0 to 1, or with `percentage` whole percents, rounded up. */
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
