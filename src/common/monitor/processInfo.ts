// Reports how long a view's page took to load and, a while later, what its process uses. The school's configuration
// names the kinds of views that are reported.
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { SystemInfoLog } from '@/logger';
import { timerMs } from '@/utils/timer';
import { ApmSwitchMatch } from '../network/switches/apmSwitchMatch';
import { type ProcessSample, systemHelper } from '../system/os/systemHelper';
import { logMemory, repeatMemoryLine, megabytes } from '../system/os/usage';
import { apmTool } from './apmTool';

type SourceType = number | string;

interface Wanted {
  open?: boolean;
  list?: { soucetype: SourceType; interval?: number }[];
}

const wanted = (): Wanted => ApmSwitchMatch.getConfigFromLocalData<Wanted>(GRAY_SWITCH_KEYS.BWBV_PERFORMANCE) ?? {};

/** If the process has ended by then, no sample is sent. */
function sampleLater(ms: number, sample: () => Promise<ProcessSample | undefined>): void {
  const send = (): void =>
    void sample().then(
      (found) => found && apmTool._log2APM(found),
      (error: unknown) => SystemInfoLog.error('process sample', error),
    );
  setTimeout(send, timerMs(ms)).unref();
}

export const ProcessInfo = {
  /** After this call, the log regularly gets a line about the memory. */
  init: (): void => ProcessInfo.LogTimmer(),
  LogTimmer: (): void => repeatMemoryLine(logMemory),
  /** @offered */
  showMem: (): void => logMemory(),
  /** @offered */
  WriteSystemLog: (): void => {},

  /** Returns whether views of this kind are reported at all. */
  isWatched: (sourceType: SourceType): boolean =>
    wanted().open === true && ProcessInfo.matchedCode(sourceType) !== undefined,

  getProcessInfo(pid: number, sourceType: SourceType | undefined, loadTime: number): void {
    if (!pid || !sourceType || !this.isWatched(sourceType)) return;
    this.probvLoadTime(sourceType, loadTime);
    sampleLater(this.matchedCode(sourceType)?.interval ?? 0, () => this.getProcessInfoSelf(pid));
  },

  probvLoadTime(sourceType: SourceType, loadTime: number): void {
    if (sourceType && loadTime) apmTool._log2APM({ pro_bv_soucetype: sourceType, pro_bv_loadtime: loadTime });
  },

  matchedCode: (sourceType: SourceType) =>
    wanted().list?.find(({ soucetype }) => String(soucetype) === String(sourceType)),

  /** Returns the memory in megabytes. */
  async getProcessInfoSelf(pid: number): Promise<ProcessSample | undefined> {
    const found = await systemHelper._getProcessPid(pid);
    return (
      found && {
        pro_bv_cpu: found.pro_bv_cpu,
        pro_bv_promemory: megabytes(found.pro_bv_promemory),
        pro_bv_pid: pid,
        pro_bv_protyep: found.pro_bv_protyep,
        pro_bv_peakmemory: megabytes(found.pro_bv_peakmemory),
      }
    );
  },
};

const USUAL_DELAY_MS = 20_000;

/**
 * It sends the same report in a second form: the number 1 and the text "1" are different kinds, memory is in kilobytes,
 * and `pro_bv_sourcetype` is spelt correctly. @offered
 */
export const SystemPerformanceService = {
  _getProcessByPidInfo(pid: number, sourceType: SourceType | undefined, loadTime: number): void {
    if (!pid || !sourceType || wanted().open === false) return;
    const entry = systemHelper._matchBv(sourceType);
    if (!entry) return;
    this.bvLoadTime(sourceType, loadTime);
    sampleLater(entry.interval ?? USUAL_DELAY_MS, () => systemHelper._getProcessPid(pid));
  },

  bvLoadTime(sourceType: SourceType, loadTime: number): void {
    if (sourceType && loadTime) apmTool._log2APM({ pro_bv_sourcetype: sourceType, pro_bv_loadtime: loadTime });
  },
};
