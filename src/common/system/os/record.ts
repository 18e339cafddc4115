import type { SystemRecord } from './facility';

export interface CpuRecord {
  'CPU Name': string;
  'CPU Num': number;
  'Physical Memory': number;
  'Available Physical Memory': number;
  systemVersion: string;
}

/** What is known of the machine. Pages and the school's services read these names, so the odd ones stay too. */
export interface SysInfoRecord {
  osInfo: {
    platform: string;
    arch: string;
    release: string;
    uptime: number;
    totalmem: number;
    freemem: number;
  } | null;
  GpuInfo: string;
  MAC: string;
  ResolutionX: number | 'default';
  ResolutionY: number | 'default';
  /** The size of the part that no taskbar covers. */
  ResolutionHeight: number;
  ResolutionWidth: number;
  SystemInfo: CpuRecord | { ErrorInfo: string };
  VersionName: string;
  versionName: string;
  versionCode: string | number;
  appName: string;
  sp: string;
  sv: string;
  systemVersionCode: string;
  systemTypeName: string;
  systemVersion: string;
  networkType: string;
  uuid?: string;
  deviceModle: string;
  appId: string;
  appOs: string;
  deviceInfo: SystemRecord | 'timeout' | null;
  /** The address under which others see the machine. */
  ip?: string;
}

/** The record before anything is known. */
export const SYS_INFO_DATA = (): SysInfoRecord => ({
  osInfo: null,
  GpuInfo: 'default',
  MAC: 'default',
  ResolutionX: 'default',
  ResolutionY: 'default',
  ResolutionHeight: 0,
  ResolutionWidth: 0,
  SystemInfo: { ErrorInfo: 'systemInfo.SystemInfo ERR' },
  VersionName: 'default',
  versionName: 'default',
  versionCode: 'default',
  appName: 'student',
  sp: 'windows',
  sv: 'default',
  systemVersionCode: 'default',
  systemTypeName: 'default',
  systemVersion: 'default',
  networkType: 'WIFI',
  uuid: 'default',
  deviceModle: 'default',
  appId: 'default',
  appOs: 'default',
  deviceInfo: null,
});

/** What pages and the client's own requests say of the client. */
export interface AppInfoRecord {
  name: 'krvInfo';
  versionCode: string | number;
  version: string;
  os: string;
  appId: string;
  appName: string;
  systemVersion: string;
  systemVersionName: string;
  systemVersionCode: string;
  arch: string;
  cpus: number;
  ram: number;
  uid: string | number;
  /** The phone number of the last login. */
  tel?: string;
}
