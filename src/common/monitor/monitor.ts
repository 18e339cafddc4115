import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { ContainerLog, flushLogs, UbsLog } from '@/logger';
import { LOG_PATHS } from '@/logger/paths';
import { clientProcesses, megabytes } from '../system/os/usage';
import { courier } from './courier';

export interface ContainerUse {
  type: 'player' | 'BV' | 'BW';
  /** Percent of one core. */
  cpu: number;
  /** In kB. */
  memory: number;
  name: string;
}

/** Writes the log lines of the monitoring. Tools read these lines, so their odd spelling must stay. */
export const monitor = {
  log: (tag: string | undefined, msg = '', extendCode = ''): void =>
    UbsLog.info(`<${tag}>,信息如下: ${msg}, ${extendCode}`),

  containerLog: ({ type, name, cpu, memory }: ContainerUse): void =>
    ContainerLog.info(`Type:${type}, Nmae: ${name}, CPU: ${cpu}%, Memory: ${megabytes(memory).toFixed(2)}MB`),

  getAppPerformance: (): void => {},

  /** Returns the lines about windows and views from this run's log. */
  async getSimpleLog(): Promise<string[]> {
    await flushLogs();
    const { location } = LOG_PATHS.SIMPLE_LOG_PATH;
    // If the log has just begun a new file, most lines are in the one before.
    const files = [`${location}.1`, location].filter((path) => existsSync(path));
    const texts = await Promise.all(files.map((path) => readFile(path, 'utf8')));
    return texts.flatMap((text) => text.split('\n')).filter((line) => /BWM|BVM/.test(line));
  },

  /** Sends the figures of all processes if the school has a service for them. Waits for its answer, and never fails. */
  async uploadPerformance(): Promise<void> {
    const uid = memoryData.get(MemoryKey.UID);
    const { performanceUrl } = runtimeConfig;
    if (!uid || !performanceUrl) return;
    await clientProcesses()
      .then((figures) => ({ data: JSON.stringify(figures), uid }))
      .then((record) => courier.post(performanceUrl, record, { 'Content-Type': 'application/json' }))
      .catch(() => undefined);
  },
};
