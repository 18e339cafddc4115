import os from 'node:os';
import { IPTOOL } from '@/apis';
import { runtimeConfig } from '@/config/runtimeConfig';
import { Tracing } from '@/common/monitor/tracing';
import { netRequest } from '@/common/network/simple/netRequest';
import { localData } from '@/data/localData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { memoryData } from '@/data/memoryData';
import { SystemInfoLog as log } from '@/logger';
import { isWindows } from '@/utils/platform';
import { messageOf } from '@/utils/errors';
import { NO_GPU, siWrapper } from './facility';
import { macAddress, missingSystemFolders, osPart, screenPart, versionPart } from './machine';
import { type AppInfoRecord, type CpuRecord, SYS_INFO_DATA, type SysInfoRecord } from './record';

/** Under this key the store keeps the record of the machine. */
const STORE_KEY = 'IS_SYS_INFO';

/**
 * Checks that the search path has the folders in which Windows finds the programs that the client starts. `tag` names
 * the caller in the log.
 */
export function checkSystemPath(tag: string, path = process.env.PATH ?? ''): void {
  const missing = missingSystemFolders(path);
  Tracing.setTackingData('windowssyspath', missing.length > 0 ? -1 : 1);
  if (missing.length > 0) log.info(`[${tag}]: windows缺少以下环境变量 ${missing.join(';')}`);
  else log.info(`[${tag}]: windows环境变量正常`);
}

/**
 * Collects the record of the machine, once for each version of the client: later starts take the stored record. The
 * start does not wait for slow facts; they are added to the same record when they come.
 */
export class SYSInfo {
  private static instance: SYSInfo | undefined;

  private sysInfo: SysInfoRecord | undefined;
  private appInfo: AppInfoRecord | null = null;
  private needQuery = false;

  constructor(
    private readonly hardware: Pick<typeof siWrapper, 'graphics' | 'systemInfo'> = siWrapper,
    private readonly lookUp = (url: string): Promise<string> => netRequest._request(url),
  ) {}

  static getInstance(): SYSInfo {
    return (this.instance ??= new SYSInfo());
  }

  /** Returns nothing before `init`. */
  getSYSInfo(): SysInfoRecord | undefined {
    return this.sysInfo;
  }

  async init(): Promise<true> {
    this.checkStatus();
    // One write of the store for all of it.
    localData.together(() => this.startQuery());
    if (isWindows) this.CHECK_WINDOWS_SYS_PATH();
    return true;
  }

  checkStatus(): void {
    const stored = localData.get<SysInfoRecord>(STORE_KEY);
    const { appVersion, appVersionCode } = runtimeConfig;
    this.needQuery = stored?.versionCode !== appVersionCode || stored.versionName !== appVersion;
    this.sysInfo = this.needQuery || !stored ? SYS_INFO_DATA() : stored;
    if (!this.needQuery) memoryData.set(MemoryKey.KRV_SYS_INFO, this.sysInfo);
  }

  startQuery(): void {
    if (this.needQuery) {
      Tracing.time('systemInfotime', 's');
      void this.getGPUInfo().then(() => {
        log.debug('getGPUInfo done', this.record().GpuInfo);
        this.checkAllDone();
      });
      void this.getDeviceInfo().then(() => {
        log.debug('getDeviceInfo done', this.record().deviceInfo);
        this.checkAllDone();
      });
      this.getMacInfo();
      this.getScreenInfo();
      this.getOsInfo();
      this.getBasicVersionInfo();
      this.keep();
      this.checkAllDone();
    } else {
      this.getScreenInfo();
      this.keep();
      log.info('sysinfo already exists');
    }
    const appInfo = this.getAPPInfo();
    localData.set(LocalDataKey.APP_INFO, appInfo);
    memoryData.set(MemoryKey.APP_INFO, { ...appInfo });
  }

  /** Stores the record once more when its slow facts have come. */
  checkAllDone(): void {
    const record = this.record();
    if (record.GpuInfo === 'default' || record.deviceModle === 'default') return;
    log.info('【SYSTEM INFO】', record);
    localData.set(STORE_KEY, record);
    Tracing.time('systemInfotime', 'e');
  }

  getOsInfo(): void {
    if (this.record().osInfo) return;
    this.fill('getOsInfo', () => {
      const part = osPart();
      localData.set('systemTypeName', part.systemTypeName);
      return part;
    });
  }

  getScreenInfo = (): void => this.fill('getScreenInfo', screenPart);
  getBasicVersionInfo = (): void => this.fill('getBasicVersionInfo', versionPart);
  getMacInfo = (): void => this.fill('getMacInfo', () => ({ MAC: macAddress() }));

  async getGPUInfo(): Promise<void> {
    const graphics = await this.hardware.graphics();
    const [first] = typeof graphics === 'string' ? [] : graphics.controllers;
    if (!first && typeof graphics !== 'string') log.error('getGPUInfo error', 'no controller');
    this.record().GpuInfo = first ? `${first.model}(${first.vram})MB` : NO_GPU;
  }

  async getDeviceInfo(): Promise<void> {
    const device = await this.hardware.systemInfo();
    const { model, uuid } = typeof device === 'string' ? {} : device;
    Object.assign(this.record(), { deviceModle: model || 'unknown', deviceInfo: device, uuid });
  }

  /**
   * Adds the machine's address to the record, if that is new. The service belongs to somebody else, so call this only
   * when the start no longer depends on the network. It answers in lines, and the first of them is "name:address".
   */
  async getIP(): Promise<void> {
    if (!this.needQuery) return;
    try {
      const lines = (await this.lookUp(IPTOOL)).split('\r\n').filter((line) => line !== '');
      const ip = lines[0]?.split(':')[1]?.trim();
      log.info('ip ', ip);
      if (!ip) return;
      this.record().ip = ip;
      this.keep();
    } catch (error) {
      log.error(`[获取用户IP]，${IPTOOL}，结果：（request.error）`, messageOf(error));
    }
  }

  /** Every call returns the same record. */
  getAPPInfo(): AppInfoRecord | null {
    if (this.appInfo) return this.appInfo;
    const record = this.record();
    const uid = memoryData.get(MemoryKey.UID);
    if (uid) log.debug(`将内存里的uid:${uid}更新到本地和appinfo中`);
    const tel = localData.get<AppInfoRecord>(LocalDataKey.APP_INFO)?.tel;
    this.appInfo = {
      name: 'krvInfo',
      versionCode: runtimeConfig.appVersionCode,
      version: runtimeConfig.appVersion,
      os: record.appOs,
      appId: record.appId,
      appName: record.appName,
      systemVersion: record.systemVersion,
      systemVersionName: record.systemVersion,
      systemVersionCode: record.systemVersionCode,
      arch: os.arch(),
      // A stored record may be damaged, and the start waits for this.
      cpus: (record.SystemInfo as Partial<CpuRecord> | undefined)?.['CPU Num'] ?? 0,
      ram: os.totalmem(),
      uid: uid || '',
      ...(tel && { tel }),
    };
    log.info('getAppInfo数据：', this.appInfo);
    return this.appInfo;
  }

  CHECK_WINDOWS_SYS_PATH = (path?: string): void => checkSystemPath('环境变量', path);

  private record(): SysInfoRecord {
    return (this.sysInfo ??= SYS_INFO_DATA());
  }

  /** The memory holds the record itself, not a copy, so it has the facts that come later too. */
  private keep(): void {
    memoryData.set(MemoryKey.KRV_SYS_INFO, this.record());
    localData.set(STORE_KEY, this.record());
  }

  private fill(name: string, look: () => Partial<SysInfoRecord>): void {
    try {
      Object.assign(this.record(), look());
    } catch (error) {
      log.error(`${name} error`, messageOf(error));
    }
    log.info(`${name} done`);
  }
}

export const systemInfoV2 = SYSInfo.getInstance();
