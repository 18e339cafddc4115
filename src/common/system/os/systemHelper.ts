import { MAX_RETRY_COUNTER } from '@/utils/constants';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { type Host, host, type HostView, type HostWindow, type ProcessFigures } from '@/shell';
import { SystemInfoLog, SystemPerformanceLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { checkSite, ping, tracert, type PingRecord, probeSites } from './probes';
import { osUtils } from './usage';
import { audibleVolume, systemVolume } from './volume';

/** What one process of the client uses, as a measuring point. The service knows the type under this odd name. */
export interface ProcessSample {
  pro_bv_pid: number;
  pro_bv_protyep: string;
  pro_bv_cpu: number;
  pro_bv_promemory: number;
  pro_bv_peakmemory: number;
}

export type ProcessStatus = ProcessFigures & { customType: 'BrowserWindow' | 'BrowserView' };

interface SourceTypeEntry {
  soucetype: string | number;
  interval?: number;
}

/** What the client asks about the machine and the network. */
export class SystemHelper {
  private static instance: SystemHelper | undefined;

  /** Counts the failed checks by HTTP. A success does not lower it; it starts again when it has passed its limit. */
  checkNetworkCounter = 0;

  constructor(
    private readonly machine: Host = host,
    private readonly volume = systemVolume,
    private readonly probe = checkSite,
  ) {}

  static getInstance(): SystemHelper {
    return (this.instance ??= new SystemHelper());
  }

  retainDecimal = (value: number, digits = 2): number => Number(value.toFixed(digits));

  /** Asks the school's sites. When they do not answer, it returns what the system says of the network. */
  async checkNetWork(): Promise<boolean> {
    const isConnected = this.checkNetWorkAsNet();
    const hasAnswered = await this.checkNetWorkAsHttp();
    if (this.checkNetworkCounter > MAX_RETRY_COUNTER) {
      this.checkNetworkCounter = 0;
      return isConnected;
    }
    if (hasAnswered) return true;
    this.checkNetworkCounter++;
    return isConnected;
  }

  checkNetWorkAsNet = (): boolean => this.machine.network.isOnline();

  /** Returns whether all of the school's sites answer. */
  async checkNetWorkAsHttp(): Promise<boolean> {
    const answers = await Promise.all(probeSites.map((url) => this.probe(url)));
    const silent = answers.filter(({ ok }) => !ok).length;
    if (silent > 0) {
      SystemInfoLog.info(`HTTP检测 ${silent}次检测不在线`);
      return false;
    }
    const total = answers.reduce((sum, { ms }) => sum + ms, 0);
    const average = (total / answers.length).toFixed(2);
    const text = `${answers.length}个接口总耗时 ${total.toFixed(2)}ms, 接口请求平均耗时:`;
    SystemInfoLog.info(text, `${average}ms`);
    return true;
  }

  /** Measures for one second, and returns percents. */
  getCpuUsage = (): Promise<number> => osUtils.getCPUUsage({ cpuUsageMS: 1000, percentage: true });

  _ping = (target: string): Promise<PingRecord> => ping(target);
  _tracert = (target: string): Promise<string | null> => tracert(target);

  async _getProcessPid(pid: number): Promise<ProcessSample | undefined> {
    const found = (await this.machine.processes()).find((one) => one.pid === pid);
    return (
      found && {
        pro_bv_pid: pid,
        pro_bv_protyep: found.type || 'Unknown',
        pro_bv_cpu: this.retainDecimal(found.cpu),
        pro_bv_promemory: this.retainDecimal(found.workingSet),
        pro_bv_peakmemory: this.retainDecimal(found.peakWorkingSet),
      }
    );
  }

  // @offered: all that follows.

  /** Returns the entry of the remote configuration for a kind of course-ware. */
  _matchBv(sourceType: string | number): SourceTypeEntry | undefined {
    const record = ApmSwitchMatch.getConfigFromLocalData<{ list?: SourceTypeEntry[] }>(
      GRAY_SWITCH_KEYS.BWBV_PERFORMANCE,
    );
    return record?.list?.find(({ soucetype }) => soucetype === sourceType);
  }

  formatSystemToMB = (bytes: number): string => (bytes / 1024 ** 2).toFixed(2);
  formatKbToMb = (kilobytes: number): string => (kilobytes / 1024).toFixed(2);
  formatSpace = (text: string): string => text.replace(/\s+/g, '');

  /** Returns 0 when the machine is muted or has no sound. */
  async getAudioVolume(): Promise<number> {
    return audibleVolume(this.volume).catch(() => 0);
  }

  async setAudioVolume(volume: number): Promise<void> {
    try {
      await this.volume.set(volume);
      SystemInfoLog.info(`设置设备音量为: ${volume}`);
    } catch (error) {
      SystemInfoLog.error(`设置设备音量失败: ${errorJson(error)}`);
    }
  }

  getRenderProcessId = (target: HostWindow | HostView): Promise<number> => target.page.pid().catch(() => 0);

  /** Returns the process of the window's own page first, then those of its views. */
  async getWindowProcessPid(window: HostWindow): Promise<number[]> {
    const own = await this.getRenderProcessId(window);
    SystemPerformanceLog.info(`获取BW OsPid: ${own}`);
    if (!own) return [];
    const views = await Promise.all(window.views().map(this.getRenderProcessId));
    SystemPerformanceLog.info(`获取BV OsPid:${views.join(',')}`);
    return [own, ...views];
  }

  /** Returns what the pages of all windows use, or only those of the focused window. */
  async getBwAndBvProcessInfo(all: boolean): Promise<ProcessStatus[]> {
    const figures = await this.machine.processes();
    const focused = this.machine.windows.focused();
    const windows = all ? this.machine.windows.all() : focused ? [focused] : [];
    const pids = await Promise.all(windows.map((window) => this.getWindowProcessPid(window)));
    return pids.flatMap((list) =>
      list.flatMap((pid, index): ProcessStatus[] => {
        const found = figures.find((one) => one.pid === pid);
        return found ? [{ ...found, customType: index === 0 ? 'BrowserWindow' : 'BrowserView' }] : [];
      }),
    );
  }
}

export const systemHelper = SystemHelper.getInstance();
