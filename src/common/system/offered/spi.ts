// @offered: this file.
import os from 'node:os';
import { round } from 'lodash-es';
import { IPTOOL } from '@/apis';
import { netRequest } from '@/common/network/simple/netRequest';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { SystemPerformanceLog as log } from '@/logger';
import { consoleDecoder } from '@/shell/system/windows';
import { errorJson } from '@/utils/errors';
import { ping, type PingLines, type PingRecord, wholeRoute } from '../os/probes';
import { addressText } from '../os/machine';
import { systemInfo } from '../os';
import type { AppUse } from '../os/usage';

const pingLines: PingLines = {
  begun: (host) => `开始健康度，ping任务${host}`,
  output: (_host, text) => text,
  notStarted: (host, { code }) => `${host},ping失败{error},code:${code}`,
  failed: (host) => `${host},ping失败{exit}`,
  ended: (host) => `${host},ping End{exit}`,
  closed: (host) => `${host}，ping任务结束，关闭进程`,
};

/** Returns percents of the whole machine, at least 1, or 0 when the processes cannot be asked. */
async function share<Shown>(of: (use: AppUse) => number, show: (percent: number) => Shown): Promise<Shown | number> {
  const use = await systemInfo.getAppUseInfo().catch(() => undefined);
  if (!use) return 0;
  return of(use) < 1 ? 1 : show(of(use));
}

/** Helpers for checks of performance and health. Each returns the form that its readers know. */
export const SPI = {
  GetMenAll: (): Promise<string> => systemInfo.getMenAll(),
  GetFreemem: (): Promise<number> => systemInfo.getFreemem(),

  GetMemoryAppUsed: (): Promise<string | number> =>
    share(
      ({ ram }) => ((ram * 1024 ** 2) / os.totalmem()) * 100,
      (percent) => percent.toFixed(2),
    ),

  Getcup: (): Promise<number> =>
    share(
      ({ cpu }) => cpu / os.availableParallelism(),
      (percent) => round(percent, 2),
    ),

  /** Removes spaces and line ends, but not tabs. */
  R: (text: string): string => text.replace(/[ \r\n]/g, ''),

  pingCheck: (host: string): Promise<PingRecord> =>
    ping(host, pingLines).catch((error: unknown) => {
      log.error(`${host},ping失败{try error},error:${errorJson(error)}`);
      return { host, time: 0, lost: 0, success: false };
    }),

  /** Writes the address into the record of the machine, if there is a record. */
  async getIp(): Promise<void> {
    try {
      const ip = addressText(SPI.R(await netRequest._request(IPTOOL)));
      const record = memoryData.get(MemoryKey.KRV_SYS_INFO);
      if (record) record.ip = ip;
    } catch {
      log.error(`[获取用户IP]，${IPTOOL}，结果：（request.error）`);
    }
  },

  /** Returns all that the program has written, even when it has failed. */
  async traceRoutes(host: string): Promise<string> {
    log.info(`开始健康度，traceRoutes 任务${host}`);
    try {
      const output = await wholeRoute(host);
      const text = consoleDecoder().decode(output);
      log.info('开始健康度 stdout', output);
      log.info('开始健康度 res', text);
      return text;
    } catch (error) {
      log.error(`${host},开始健康度失败,error:${errorJson(error)}`);
      return 'tracert出错';
    }
  },
};
