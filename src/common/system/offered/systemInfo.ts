// @offered: this file.
import os from 'node:os';
import { IPTOOL } from '@/apis';
import { runtimeConfig } from '@/config/runtimeConfig';
import { request } from '@/common/network/request/request';
import { SystemInfoLog as log } from '@/logger';
import { host, type HostWindow } from '@/shell';
import { adapterNames, facility } from '../os/facility';
import { addressText, cpuRecord } from '../os/machine';
import { type CpuRecord, SYS_INFO_DATA } from '../os/record';
import { systemHelper } from '../os/systemHelper';
import { type AppUse, type ClientProcess, clientProcesses, memoryAppUsed, useOf } from '../os/usage';

const MB = 1024 ** 2;

/** The first two characters of the version, whatever they are: "6." on Windows 7. */
const releaseStart = (): string => os.release().slice(0, 2);

interface Info extends Record<string, unknown> {
  uuid?: string;
  deviceModle?: string;
  ip?: string;
}

type ProcessStatus = Partial<ClientProcess> & { customType: 'BrowserWindow' | 'BrowserView' };

/** The older collector of facts about the machine. It measures when it is asked, and stores nothing. */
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

  getMemoryAppUsed = async (): Promise<number> => memoryAppUsed(await this.processes());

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

  /** Keeps the machine's id too, which comes in the same answer. */
  async getMacAddress(): Promise<string> {
    const { macs, hardware } = await this.hardware.uuid();
    if (!macs) return '';
    if (this.info) this.info.uuid = hardware;
    return macs.at(-1) ?? '';
  }

  getGraphics = (): Promise<string> => adapterNames(this.hardware);

  async getIp(): Promise<string | undefined> {
    const { info } = this;
    return info && (info.ip = addressText(await (await request(IPTOOL, { size: MB })).text()));
  }

  /** Returns the process of the window's own page first, then those of its views. */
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

export const systemInfo = new SystemInfo();
