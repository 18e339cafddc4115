/*
 * Marks go onto the process's performance timeline, and an observer copies their times into one
 * static map. When the mark for the visible home window arrives, the map is sent to monitoring
 * together with figures about the machine. Loading the module creates the single instance, which
 * begins observing and sets the first mark, so appStart is the moment of that load.
 */
import { PerformanceObserver, performance } from 'node:perf_hooks';
import { apmTool } from '@/common/monitor';
import { systemInfoV2 } from '@/common/system/os/sysInfo';

/** Points that the start passes, in their order. */
export const pointName = {
  appStart: 'appStart',
  importEnd: 'importEnd',
  initHookAndStage: 'initHookAndStage',
  appSetupStart: 'appSetupStart',
  dataBootstrapEnd: 'dataBootstrapEnd',
  electronBootstrapEnd: 'electronBootstrapEnd',
  initAppManagerEnd: 'initAppManagerEnd',
  appReady: 'appReady',
  loadLanuch: 'loadLanuch',
  timeBootstrap: 'timeBootstrap',
  sysv2Init: 'sysv2Init',
  baseCheckWork: 'baseCheckWork',
  initCourseRules: 'initCourseRules',
  beforeClassStart: 'beforeClassStart',
  beforeClassCreated: 'beforeClassCreated',
  beforeClassDomReady: 'beforeClassDomReady',
  showBeforeClass: 'showBeforeClass',
} as const;
export type pointName = (typeof pointName)[keyof typeof pointName];

interface Mark {
  name: string;
  /** Milliseconds since the process began. */
  startTime?: number;
}

/** Collects the times of the start on the process's own timeline, and reports them once the home window is visible. */
export class PerformanceManager {
  /**
   * Holds the latest time for each name: a point marked twice keeps only its second time.
   */
  static readonly timeMap: Record<string, number> = {};
  private static _instance: PerformanceManager | undefined;

  static getInstance(): PerformanceManager {
    if (!this._instance) {
      this._instance = new PerformanceManager();
      this.init();
    }
    return this._instance;
  }

  static init(): void {
    // Observing has to begin before appStart is marked, because the observer is told only of marks
    // made after it was registered.
    new PerformanceObserver((list) => this.observer(list.getEntries())).observe({ entryTypes: ['mark'] });
    performance.mark(pointName.appStart);
  }

  mark(point: pointName): void {
    performance.mark(point);
  }

  /** Gets all marks of one turn of the event loop together. */
  static observer(items: readonly Mark[]): void {
    for (const { name, startTime = 0 } of items) this.timeMap[name] = startTime;
    // This check follows the loop, so that marks delivered in the same batch as showBeforeClass
    // are already in the map when the report is built.
    if (items.some(({ name }) => name === pointName.showBeforeClass)) this.gatherMark();
  }

  static gatherMark(): void {
    const { SystemInfo, sp, systemTypeName } = systemInfoV2.getSYSInfo() ?? {};
    // System information may be absent or lack the processor count. The report is sent even then,
    // with 0 for both figures.
    const cpu = SystemInfo && 'CPU Num' in SystemInfo ? SystemInfo : undefined;
    apmTool._log2APMV2({
      point: 'setup_app_perfromance_time',
      ...this.timeMap,
      CPUNum: cpu?.['CPU Num'] ?? 0,
      totalmem: cpu?.['Physical Memory'] ?? 0,
      platformName: sp ?? '',
      systemVer: systemTypeName ?? '',
    });
  }
}

export const perfManager = PerformanceManager.getInstance();
