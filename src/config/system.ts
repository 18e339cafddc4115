// @offered: this file.
import { basename } from 'node:path';
import { isDev } from './devMode';
import { APP_EXE_PATH } from './paths';
import { runtimeConfig } from './runtimeConfig';

const { appName, appId, appOs, appVersion, appVersionCode, appTitle, appExeName } = runtimeConfig;

/** Attempts of the request for the machine's location. */
export const MAC_RETRY_COUNTER = 3;

export const appInfoDefault = {
  appName,
  appId,
  appOs,
  VersionName: appVersion,
  versionName: appVersion,
  versionCode: appVersionCode,
};

/** Facts about the machine that count until the client has looked at it. */
export const systemDefault = {
  gpu: 'default',
  mac: 'default',
  ResolutionX: 0,
  ResolutionY: 0,
  ResolutionWidth: 0,
  ResolutionHeight: 0,
  ip: 'default',
  networkType: 'WIFI',
  networkName: 'default',
  platform: 'windows',
  arch: 'x64',
  release: '10.0.0',
  totalMemory: 0,
  usedMemory: 0,
  freeMemory: 0,
  cpuName: 'default',
  cpuNum: 0,
  cpuLogicNumber: 0,
  systemVersion: '10.0.0',
  systemTypeName: 'win10',
  sp: 'windows',
  systemVersionCode: '10',
  sv: '10',
  screenResolutionX: 0,
  screenResolutionY: 0,
  diskName: 'default',
  diskType: 'HDD',
  diskTotal: 0,
  diskAvailable: 0,
  ipAddress: 'default',
  hostname: 'default',
  fullVersion: 'default',
  ...appInfoDefault,
};

/** Name of the client's processes in the system's list. */
export const PROCESS_NAME = isDev
  ? { mac: basename(APP_EXE_PATH), windows: basename(APP_EXE_PATH) }
  : { mac: appTitle, windows: `${appExeName}.exe` };

export const GPU_TYPE: Readonly<Record<number, string>> = { 0: '其他', 1: '集成显卡', 2: '独立显卡' };
