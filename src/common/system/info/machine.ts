/*
 * Builds fragments of `SysInfoRecord` from the operating system, the primary display and the
 * runtime configuration, and looks up the network address and gaps in a Windows search path. The
 * functions keep no state and need no order. Values are read at each call, so free memory and
 * uptime hold only for that moment.
 */
import os from 'node:os';
import { runtimeConfig } from '@/config';
import { host } from '@/shell';
import { getOSVersion, isMac, macSystemVersion, macVersion } from '@/utils/platform';
import type { SysInfoRecord } from './record';

type Part = Partial<SysInfoRecord>;

/** What the operating system tells at once. */
export function osPart(): Part & { systemTypeName: string } {
  const release = isMac ? macVersion() : os.release();
  // Two characters without the dot give the major version: "10.0.19045" becomes "10", and
  // "6.1.7601" becomes "6".
  const sv = release.slice(0, 2).replace('.', '');
  // Empty off a Mac, so that both uses of `||` below fall through to the other name.
  const mac = isMac ? `macOS${macSystemVersion()}` : '';
  const systemVersion = mac || `${os.type().replace('_NT', '')}${sv}`;
  // The list of processors can be empty, which is why the model below has a fallback.
  const [totalmem, freemem, cores] = [os.totalmem(), os.freemem(), os.cpus()];
  return {
    osInfo: {
      platform: isMac ? 'macOS' : os.platform(),
      arch: os.arch(),
      release,
      uptime: os.uptime(),
      totalmem,
      freemem,
    },
    SystemInfo: {
      'CPU Name': cores[0]?.model ?? '',
      'CPU Num': cores.length,
      'Physical Memory': totalmem,
      'Available Physical Memory': freemem,
      systemVersion,
    },
    sp: isMac ? 'macOS' : 'windows',
    sv,
    systemVersionCode: release,
    systemTypeName: mac || getOSVersion(),
    systemVersion,
  };
}

export function screenPart(): Part {
  // The first pair of values is the whole screen, the second its work area, so the two can differ.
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

/** The last address of the machine's network cards that is one; each card counts with its first. */
export function macAddress(interfaces = os.networkInterfaces()): string {
  const cards = Object.values(interfaces).flatMap((addresses) => addresses?.[0]?.mac ?? []);
  // An address of zeros and colons alone, such as the loopback's, is passed over. Otherwise
  // "0a:1b:2c:3d:4e:5f" is returned as "0a-1b-2c-3d-4e-5f".
  return cards.findLast((mac) => /[^0:]/.test(mac))?.replaceAll(':', '-') ?? NO_MAC;
}

const systemFolders = ['C:\\Windows\\system32', 'C:\\Windows', 'C:\\Windows\\System32\\Wbem'];

/** Folders that a Windows search path lacks, compared letter by letter. */
export function missingSystemFolders(path: string): string[] {
  const present = path.split(';');
  // The comparison is exact: `c:\windows` or a trailing backslash leaves `C:\Windows` reported as
  // missing.
  return systemFolders.filter((folder) => !present.includes(folder));
}
