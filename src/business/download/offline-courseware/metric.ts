/*
 * Measures a finished download, combines its duration, size and speed with the load of the
 * machine, and sends the same values to the log and to the monitoring.
 */
import { round } from 'lodash-es';
import { apmTool } from '@/common/monitor';
import { systemHelper } from '@/common/system/os/systemHelper';
import { clientProcesses, memoryAppUsed } from '@/common/system/os/usage';
import { DownloadEngine } from '@/config/records/offlineLecture';
import { IAPMToolPointName } from '@/enum/common';
import { OfflineLog } from '@/logger';
import { type LectureDownloadTask, ThreadNum } from './types';

/** Reports how fast a lesson was downloaded and how busy the machine is. Takes a second and never rejects. */
export async function reportMetric(request: LectureDownloadTask, startTime: number, bytes: number): Promise<void> {
  const name = IAPMToolPointName.LECTURE_DOWNLOAD_METRICS;
  const engine = request.nativeDownload ? 'NATIVE' : 'NORMAL';
  // `startTime` must also come from `performance.now()`, as its milliseconds do not count from the
  // same moment as those of `Date.now()`.
  const costTime = round((performance.now() - startTime) / 1000, 2);
  const totalSize = round(bytes / 1024 ** 2, 2);
  try {
    const [cpu, memory] = await Promise.all([systemHelper.getCpuUsage(), clientProcesses().then(memoryAppUsed)]);
    // The speed is in megabytes per second. A time rounded to 0 counts as 0.01, so 3 MB give 300
    // instead of infinity.
    const values = {
      lessonId: request.extInfo?.lessonId,
      name,
      downloadType: DownloadEngine[engine],
      costTime,
      totalSize,
      avgSpeed: round(totalSize / Math.max(costTime, 0.01), 2),
      cpu,
      memory,
      threadNum: ThreadNum[engine],
    };
    OfflineLog.info(`${name} data`, values);
    apmTool._log2APMV2({ point: name, ...values });
  } catch (error) {
    // A failed measurement is only logged, so it cannot disturb the download.
    OfflineLog.error(`${name} error`, error);
  }
}
