// @offered: this file.
import { sumBy } from 'lodash-es';
import { appInfoDefault, MAC_RETRY_COUNTER, PROCESS_NAME, systemDefault } from '@/config/system';
import { IP_LOCATION } from '@/apis';
import { runtimeConfig } from '@/config/runtimeConfig';
import { apmTool } from '@/common/monitor/apmTool';
import { Tracing } from '@/common/monitor/tracing';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { textOf } from '@/common/network/transport/collect';
import { localData } from '@/data/localData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { memoryData } from '@/data/memoryData';
import { IAPMToolPointName } from '@/enum/common';
import { SystemInfoLog as log } from '@/logger';
import { tryCatchDecorator } from '@/utils/decorators';
import { isMac } from '@/utils/platform';
import { screenPart } from '../os/machine';
import type { AppInfoRecord, CpuRecord, SysInfoRecord } from '../os/record';
import { checkSystemPath } from '../os/sysInfo';
import { logMemory, repeatMemoryLine, type AppUse, clientProcesses, useOf } from '../os/usage';
import { adaptersText, nativeSystemInfo, type ProcessRecord, systemFields } from './nativeSystemInfo';

type MachineRecord = typeof systemDefault & { SystemInfo: Partial<CpuRecord> };

const STORED = 'SYSTEM_INFO';
const IS_STORED = 'SYSTEM_INFO_COLLECTED';

const unknownMachine = (): MachineRecord => ({ ...systemDefault, SystemInfo: {} });

/**
 * A second collector of the machine's record, with its own cache. It writes to the same place in the memory as
 * `SYSInfo`, so readers get the record that was written last. A step that fails leaves its fields as they were.
 */
export class SystemInfoService {
  private systemInfo = unknownMachine();
  private appInfo: typeof appInfoDefault & { uid?: string | number } = { ...appInfoDefault };
  private collectStartTime = 0;
  private requestRetryCount = 0;

  constructor(
    private readonly addon = nativeSystemInfo,
    private readonly platform = process.platform,
  ) {}

  /** Starts again. Drops the cache when `SYSInfo` has filled the record, or when the settings ask for that. */
  init(): void {
    const device = (memoryData.get(MemoryKey.KRV_SYS_INFO) as Partial<SysInfoRecord> | undefined)?.deviceInfo;
    if ((typeof device === 'object' && device?.model) || runtimeConfig.clearSystemCache) this._clear();
    this.collectStartTime = Date.now();
    this.systemInfo = unknownMachine();
    this.appInfo = { ...appInfoDefault };
  }

  async _bootstrap(): Promise<void> {
    if (!this.collectStartTime) this.init();
    if (localData.get(IS_STORED)) {
      this.systemInfo = { ...unknownMachine(), ...localData.get<MachineRecord>(STORED) };
      memoryData.set(MemoryKey.KRV_SYS_INFO, this.systemInfo);
      log.info('数据来自缓存: ', this.systemInfo);
    } else {
      await this._query();
      log.info('本机无缓存信息或未收集完毕, 执行查询');
    }
    this._getAppInfo();
    if (this.platform === 'win32') this._checkSystemPath();
  }

  getSystemINfo = (): MachineRecord => this.systemInfo;

  async _query(): Promise<void> {
    const costTime = Date.now() - this.collectStartTime;
    this.appInfo.uid = memoryData.get(MemoryKey.UID);
    this._getCpuInfo();
    this._getMemoryInfo();
    this._getDiskInfo();
    await this._getGpuInfo();
    this._getDisplayInfo();
    this._getLocalIp();
    this._getMacAddress();
    this._getSystemInfo();
    this._report({ costTime, type: 'native' });
    this._getAppScreenInfo();
    await this._getLocation();
    this._done();
  }

  @tryCatchDecorator()
  _getCpuInfo(): void {
    const { name = 'default', coreCount = 0, logicCount = 0 } = this.addon.getCpuInfo();
    this.fill(
      { cpuName: name, cpuNum: coreCount, cpuLogicNumber: logicCount },
      { 'CPU Name': name, 'CPU Num': logicCount },
    );
  }

  @tryCatchDecorator()
  _getMemoryInfo(): void {
    const { total = 0, used = 0, free = 0 } = this.addon.getMemoryUsage();
    this.fill(
      { totalMemory: total, usedMemory: used, freeMemory: free },
      { 'Physical Memory': total, 'Available Physical Memory': free },
    );
  }

  @tryCatchDecorator()
  _getDiskInfo(): void {
    const { diskName = 'windows', diskType = 'HDD', diskTotal = 0, diskAvailable = 0 } = this.addon.getDiskInfo();
    this.fill({ diskName, diskType, diskTotal, diskAvailable });
  }

  async _getGpuInfo(): Promise<void> {
    this.fill({ gpu: adaptersText(await this.addon.getGraphics()) });
  }

  @tryCatchDecorator()
  _getDisplayInfo(): void {
    const { width, height } = this.addon.getScreenInfo();
    this.fill({ screenResolutionX: width, screenResolutionY: height });
  }

  @tryCatchDecorator()
  _getLocalIp(): void {
    const { ip = '127.0.0.1', name = 'WLAN' } = this.addon.getLocalIp();
    this.fill({ ip, networkName: name });
  }

  @tryCatchDecorator()
  _getMacAddress(): void {
    const { mac = 'default' } = this.addon.getLocalIpMacAddress();
    this.fill({ mac: this.platform === 'win32' ? mac.replaceAll(':', '-') : mac });
  }

  @tryCatchDecorator()
  _getSystemInfo(): void {
    const fields = systemFields(this.addon.getSystemInfo(), this.platform);
    this.fill(fields, { systemVersion: fields.systemVersion });
    localData.set('systemTypeName', fields.systemTypeName);
  }

  @tryCatchDecorator()
  _getAppScreenInfo(): void {
    this.fill(screenPart());
  }

  /** Waits for the first attempt only. When it fails, further attempts follow in the background. */
  async _getLocation(): Promise<void> {
    const answer = await urlLibRequest._request(IP_LOCATION).catch(() => undefined);
    if (answer) {
      const { region = 'default', org = 'default' } = JSON.parse(textOf(answer.data)) as Record<string, string>;
      return this.fill({ ipAddress: `当前用户所在城市:${region},使用宽带:${org}` });
    }
    log.error(`request ${IP_LOCATION} 查询用户ip信息失败`);
    if (++this.requestRetryCount > MAC_RETRY_COUNTER) return;
    this._getLocation().catch((error: unknown) => log.error('_getLocation', error));
  }

  _getAppInfo(): void {
    const { systemInfo: machine, appInfo: app } = this;
    const record: AppInfoRecord = {
      name: 'krvInfo',
      versionCode: app.versionCode,
      version: app.versionName,
      os: app.appOs,
      appId: app.appId,
      appName: app.appName,
      systemVersion: machine.systemVersion,
      systemVersionName: machine.systemVersion,
      systemVersionCode: machine.systemVersionCode,
      arch: machine.arch,
      cpus: machine.cpuLogicNumber,
      ram: machine.totalMemory,
      uid: app.uid ?? '',
    };
    localData.set(LocalDataKey.APP_INFO, record);
    memoryData.set(MemoryKey.APP_INFO, record);
  }

  /** Returns the first process, with the sums of all processes. */
  async _getCurrentAppUsedByName(): Promise<ProcessRecord> {
    const name = isMac ? PROCESS_NAME.mac : PROCESS_NAME.windows;
    const all = await this.addon.processes(name);
    if (all.length === 0) throw new Error(`no process of ${name}`);
    return { ...all[0], cpuUsage: sumBy(all, 'cpuUsage'), memoryUsage: sumBy(all, 'memoryUsage') };
  }

  _getCurrentAppUsedByPid = async (): Promise<Partial<ProcessRecord>> =>
    (await this.addon.getProcessInfoByPid(process.pid)) ?? {};

  getAppUseInfo = async (): Promise<AppUse> => useOf(await clientProcesses());
  _getAppCpuUsaged = async (): Promise<number> => (await this.getAppUseInfo()).cpu;
  /** In kilobytes. */
  _getMemoryUsaged = async (): Promise<number> => sumBy(await clientProcesses(), 'workingSet');

  show = (): void => this._showProcessMemoryInfo();

  _showProcessMemoryInfo(): void {
    repeatMemoryLine(() => logMemory(this.systemInfo.totalMemory, this.systemInfo.freeMemory));
  }

  _checkSystemPath = (): void => checkSystemPath('环境变量检查');

  _report({ costTime, type }: { costTime: number; type: string }): void {
    apmTool._log2APMV2({ point: IAPMToolPointName.SYSTEM_INFO_METRICS, costTime, type });
  }

  /** A record without the graphics adapters is not stored, so the next start collects it again. */
  _done(): void {
    if (this.systemInfo.gpu !== 'default') {
      const record = { ...this.systemInfo, ...this.appInfo };
      this.store(true, record);
      memoryData.set(MemoryKey.KRV_SYS_INFO, record);
      Tracing.time('systemInfotime', 'e');
    }
    log.info('收集系统信息完成,信息如下', this.systemInfo);
  }

  _clear = (): void => this.store(false, systemDefault);

  private store(isWhole: boolean, record: object): void {
    localData.together(() => {
      localData.set(IS_STORED, isWhole);
      localData.set(STORED, record);
    });
  }

  private fill(fields: object, ofCpu: Partial<CpuRecord> = {}): void {
    Object.assign(this.systemInfo, fields);
    Object.assign(this.systemInfo.SystemInfo, ofCpu);
  }
}

export const systemInfoService = new SystemInfoService();
