/*
 * Keeps one value for each named part of the client's start and sends such values singly to the
 * collecting service. A timing leaves its seconds in a table shared by the whole process, while a
 * set value goes into the same table and is posted at once. Each post reads the table again and
 * adds the user, lesson and version known at that moment.
 */
import { runtimeConfig } from '@/config/runtimeConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { TracingLog as log } from '@/logger';
import { isMac } from '@/utils/platform';
import { systemModel } from '../system/os/machine';
import { postBatch } from './batch';

export const TraceTimeType = { S: 'S', E: 'E' } as const;
export const TraceSystemType = { WIN: 'windows', MAC: 'macOS' } as const;
export const sysname = isMac ? TraceSystemType.MAC : TraceSystemType.WIN;

const sysmodel = systemModel() || 'windows10_dev';

/**
 * These names start at 0, so one that was never measured reads as 0. Other names are accepted too
 * and join the table on first use.
 */
const modules = [
  ...['launchresult', 'launchtime', 'beforeclassresult', 'beforeclasstime', 'systemInforesult', 'systemInfotime'],
  ...['appupgraderesult', 'appupgradetime'],
  ...['checknetworkresult', 'checknetworkrhttp', 'checknetworkrping', 'checknetworktime'],
  ...['coursewarealllen', 'coursewarecurlen', 'coursewareallsize', 'coursewaredownload', 'coursewareunzip'],
  'coursewareresult',
];

/** Outcomes and times of the client's start. `setTackingData` sends its value, `time` only keeps it. */
export class Tracing {
  private static readonly TackingData: Record<string, unknown> = Object.fromEntries(modules.map((name) => [name, 0]));

  /** "s" begins to time a module. "e" keeps the seconds since then under the module's name. */
  static time(moduleName: string, type: 's' | 'e' | 'S' | 'E'): void {
    const running = `${moduleName}_tmp`;
    // A second start overwrites the first, so the time counts from the latest one.
    const times = (this.TackingData[running] ??= {}) as { StartTime?: number };
    if (type.toUpperCase() === TraceTimeType.S) {
      log.debug(`链路埋点_模块StartTime：${moduleName}`);
      times.StartTime = Date.now();
    } else {
      log.debug(`链路埋点_模块EndtTime：${moduleName}`);
      // A start at 1000 ms and an end at 3500 ms give 2.5. Without a start the result is NaN,
      // which the log line below shows as null.
      this.TackingData[moduleName] = (Date.now() - (times.StartTime ?? NaN)) / 1000;
      delete this.TackingData[running];
    }
    log.info(`链路埋点_模块：${moduleName}：${JSON.stringify(this.TackingData[moduleName])}`);
  }

  /** @offered */
  static getTackingData(): Record<string, unknown> {
    log.debug(`链路埋点_获取链路TackingData：${JSON.stringify(this.TackingData)}`);
    return this.TackingData;
  }

  static setTackingData(moduleName: string, val: unknown): void {
    log.debug(`链路埋点_模块设置：${moduleName}`);
    // Objects become JSON here because the String call in SubmitData would reduce them to "[object
    // Object]". A null becomes the text "null".
    this.TackingData[moduleName] = typeof val === 'object' ? JSON.stringify(val) : val;
    void this.SubmitData(moduleName);
  }

  /** Never fails. A lost record is not sent again. */
  static async SubmitData(moduleName: string): Promise<void> {
    await postBatch('tracing', {
      an: runtimeConfig.appName,
      uid: String(memoryData.get(MemoryKey.UID)),
      lessonid: String(memoryData.get(MemoryKey.lessonId)),
      courseid: String(memoryData.get(MemoryKey.courseId)),
      av: runtimeConfig.appVersion,
      vc: String(runtimeConfig.appVersionCode),
      sysmodel,
      sysname,
      timecr: String(Date.now()),
      [moduleName]: String(this.TackingData[moduleName]),
    }).catch(() => undefined);
  }
}
