import os from 'node:os';
import { round, sumBy } from 'lodash-es';
import { IPTOOL, runtimeConfig } from '@/config';
import { request } from '@/common/network';
import { SystemInfoLog as log } from '@/logger';
import { host, type HostWindow } from '@/shell';
import { systemHelper } from './systemHelper';
import { addressText, cpuRecord } from './machine';
import { type CpuRecord, SYS_INFO_DATA } from './record';
import { facility } from './facility';
import { type AppUse, type ClientProcess, clientProcesses, useOf } from './usage';

const MB = 1024 ** 2;

/** Two letters, whatever they are: "Windows6." on Windows 7. */
const releaseStart = (): string => os.release().slice(0, 2);

interface Info extends Record<string, unknown> {
  uuid?: string;
  deviceModle?: string;
  ip?: string;
}

type ProcessStatus = Partial<ClientProcess> & { customType: 'BrowserWindow' | 'BrowserView' };

/** The older collector: it measures when it is asked, and keeps nothing in a store. */
export class SystemInfo {
  private info: Info | undefined;

  constructor(
    private readonly hardware = facility,
    private readonly processes = clientProcesses,
  ) {}

  async initCollect(): Promise<Info> {
    const info: Info = (this.info = { appName: SYS_INFO_DATA().appName, networkType: 'WIFI' });
    const { appVersion, appVersionCode } = runtimeConfig;
    return Object.assign(info, {
      ...(await this.getScreenInfo()),
      cpu: this.getCpus(),
      deviceModle: (await this.getSystemInfo()).model,
      MAC: await this.getMacAddress(),
      audioVolume: await this.getAudioVolume(),
      GpuInfo: await this.getGraphics(),
      sp: os.type(),
      sv: releaseStart(),
      VersionName: appVersion,
      versionCode: appVersionCode,
      VersionCode: appVersionCode,
    });
  }

  getDeviceModle = (): string | undefined => this.info?.deviceModle;
  GetUuid = async (): Promise<string | undefined> => this.info?.uuid;
  getNetworkType = async (): Promise<string> => 'WLAN';

  /** In megabytes. */
  getFreemem = async (): Promise<number> => os.freemem() / MB;
  getMenAll = async (): Promise<string> => systemHelper.formatSystemToMB(os.totalmem());

  /** Kilobytes of the client by megabytes of the machine: 1024 times the client's share. */
  getMemoryAppUsed = async (): Promise<number> =>
    round(sumBy(await this.processes(), 'workingSet') / (os.totalmem() / MB), 2);

  getAppUseInfo = async (): Promise<AppUse> => useOf(await this.processes());
  getMemoryappUserNum = async (): Promise<number> => (await this.getAppUseInfo()).ram;
  getCpu = async (): Promise<number> => (await this.getAppUseInfo()).cpu;

  GetDeviceModle = this.getDeviceModle;
  GetWorkType = this.getNetworkType;
  GetFreemem = this.getFreemem;
  GetMenAll = this.getMenAll;
  GetMemoryAppUsed = this.getMemoryAppUsed;

  getCpuUsage = (): Promise<number> => systemHelper.getCpuUsage();
  getAudioVolume = (): Promise<number> => systemHelper.getAudioVolume();
  setAudioVolume = (volume: number): Promise<void> => systemHelper.setAudioVolume(volume);
  getOSProcessId = (target: Parameters<typeof systemHelper.getRenderProcessId>[0]): Promise<number> =>
    systemHelper.getRenderProcessId(target);

  getSystemInfo = () => this.hardware.system();
  getNetwork = () => this.hardware.networkInterfaces();
  getCpus = (): CpuRecord => cpuRecord(`${os.type().replace('_NT', '')}${releaseStart()}`);
  traceRoutes = async (_host: string): Promise<void> => {};

  async getScreenInfo(): Promise<{ ResolutionX: number; ResolutionY: number }> {
    const { width, height } = host.displays.primary().size;
    return { ResolutionX: width, ResolutionY: height };
  }

  /** The machine's id comes with it. */
  async getMacAddress(): Promise<string> {
    const { macs, hardware } = await this.hardware.uuid();
    if (!macs) return '';
    if (this.info) this.info.uuid = hardware;
    return macs.at(-1) ?? '';
  }

  async getGraphics(): Promise<string> {
    const { controllers = [] } = await this.hardware.graphics();
    return controllers.map(({ model }) => model).join(' / ');
  }

  async getIp(): Promise<string | undefined> {
    const { info } = this;
    return info && (info.ip = addressText(await (await request(IPTOOL, { size: MB })).text()));
  }

  /** The window's own page first, then those of its views. */
  async getCurrentBrowserWindowAndBrowserViewsProcessStatus(window: HostWindow): Promise<number[]> {
    const pids = await Promise.all([window, ...window.views()].map(this.getOSProcessId));
    pids.forEach((pid, index) => log.info(`[获取系统进程]_遍历获取${index === 0 ? 'BW' : 'BV'}_执行结果PID:`, pid));
    return pids;
  }

  async getProcessInfo(onlyFocus: boolean): Promise<ProcessStatus[]> {
    const figures = await this.processes();
    log.info('[获取系统进程]_appMetrics_getAllProcessStatusj:执行结果', figures);
    const statuses: ProcessStatus[] = [];
    for (const window of host.windows.all()) {
      if (onlyFocus && window !== host.windows.focused()) continue;
      for (const [index, pid] of (await this.getCurrentBrowserWindowAndBrowserViewsProcessStatus(window)).entries()) {
        const customType = index === 0 ? 'BrowserWindow' : 'BrowserView';
        statuses.push({ ...figures.find((one) => one.pid === pid), customType });
      }
    }
    log.info('[获取系统进程信息]_执行成功', JSON.stringify(statuses));
    return statuses;
  }
}
