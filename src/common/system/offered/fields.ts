// From the add-on's records to the fields of the machine's record.
import { GPU_TYPE } from '@/config';
import { getOSVersion, macSystemVersion } from '@/utils/platform';
import type { NativeSystemInfo } from './nativeSystemInfo';

export function systemFields(told: ReturnType<NativeSystemInfo['getSystemInfo']>, platform: NodeJS.Platform) {
  const isWindows = platform === 'win32';
  // On Windows the first number of the full version counts: 'Windows 10 Pro' gives 10, and so does
  // a text without a number. Elsewhere a number in brackets is cut off, so '1.2 (3)' gives '1.2'.
  const number = isWindows ? (/\d+/.exec(told.fullVersion)?.[0] ?? '10') : told.version.replace(/ \(\d+\)/, '');
  // With build 19045 the code is 10.0.19045.
  const code = isWindows ? `${number}.0.${told.kernelVersion}` : number;
  // Stays empty off macOS, so that || below falls through to the other wording.
  const mac = platform === 'darwin' ? `macOS${macSystemVersion()}` : '';
  return {
    sp: told.os,
    sv: number,
    systemVersionCode: code,
    release: code,
    arch: told.arch,
    hostname: told.hostName,
    fullVersion: told.fullVersion,
    platform: `${told.family}_${told.arch}`,
    systemVersion: mac || `${told.os}${number}`,
    systemTypeName: mac || getOSVersion(),
  };
}

export const adaptersText = (adapters: readonly { name: string; deviceType: number }[]): string =>
  adapters.map(({ name, deviceType }) => `${name}-${GPU_TYPE[deviceType]}`).join(' | ');
