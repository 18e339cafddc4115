// Facts that the system tells without delay. The collectors of the machine's record take them from here.
import os from 'node:os';
import { runtimeConfig } from '@/config/runtimeConfig';
import { host } from '@/shell';
import { getOSVersion, isMac, macSystemVersion, macVersion } from '@/utils/platform';
import type { CpuRecord, SysInfoRecord } from './record';

type Part = Partial<SysInfoRecord>;

const shortRelease = (release: string): string => release.slice(0, 2).replace('.', '');

/** For example "Windows10". */
export const systemModel = (): string => `${os.type().replace('_NT', '')}${shortRelease(os.release())}`;

export function cpuRecord(systemVersion: string): CpuRecord {
  const cores = os.cpus();
  return {
    'CPU Name': cores[0]?.model ?? '',
    'CPU Num': cores.length,
    'Physical Memory': os.totalmem(),
    'Available Physical Memory': os.freemem(),
    systemVersion,
  };
}

/** Turns the answer of the address look-up into the words of the school's records. @offered */
export const addressText = (answer: string): string =>
  answer.replace('当前', '用户宽带').replace('归属地', '，宽带归属：');

export function osPart(): Part & { systemTypeName: string } {
  const release = isMac ? macVersion() : os.release();
  const sv = shortRelease(release);
  const mac = isMac ? `macOS${macSystemVersion()}` : '';
  const systemVersion = mac || systemModel();
  const [totalmem, freemem] = [os.totalmem(), os.freemem()];
  return {
    osInfo: {
      platform: isMac ? 'macOS' : os.platform(),
      arch: os.arch(),
      release,
      uptime: os.uptime(),
      totalmem,
      freemem,
    },
    SystemInfo: cpuRecord(systemVersion),
    sp: isMac ? 'macOS' : 'windows',
    sv,
    systemVersionCode: release,
    systemTypeName: mac || getOSVersion(),
    systemVersion,
  };
}

export function screenPart(): Part {
  const { size, workArea } = host.displays.primary();
  return {
    ResolutionX: size.width,
    ResolutionY: size.height,
    ResolutionWidth: workArea.width,
    ResolutionHeight: workArea.height,
  };
}

export const versionPart = (): Part => ({
  VersionName: runtimeConfig.appVersion,
  versionName: runtimeConfig.appVersion,
  versionCode: runtimeConfig.appVersionCode,
  appName: runtimeConfig.appName,
  appId: runtimeConfig.appId,
  appOs: runtimeConfig.appOs,
});

const NO_MAC = '默认地址';

/** Looks at the first address of each network card, and returns the last one that is not all zeros. */
export function macAddress(interfaces = os.networkInterfaces()): string {
  const cards = Object.values(interfaces).flatMap((addresses) => addresses?.[0]?.mac ?? []);
  return cards.findLast((mac) => /[^0:]/.test(mac))?.replaceAll(':', '-') ?? NO_MAC;
}

const systemFolders = ['C:\\Windows\\system32', 'C:\\Windows', 'C:\\Windows\\System32\\Wbem'];

/** Returns the folders that a Windows search path lacks. Upper and lower case count as different. */
export function missingSystemFolders(path: string): string[] {
  const present = path.split(';');
  return systemFolders.filter((folder) => !present.includes(folder));
}
