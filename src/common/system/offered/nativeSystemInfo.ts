// @offered: this file. It stands in for a native add-on that describes the machine, and has the add-on's names. Sizes
// are in bytes.
import { readFileSync, realpathSync, statfsSync } from 'node:fs';
import os from 'node:os';
import { basename, parse } from 'node:path';
import { GPU_TYPE } from '@/config/system';
import { host } from '@/shell';
import { getOSVersion, isMac, isWindows, macSystemVersion, macVersion } from '@/utils/platform';
import { facility } from '../os/facility';
import { type ClientProcess, clientProcesses } from '../os/usage';

export interface ProcessRecord {
  pid: number;
  /** In percent of one core. */
  cpuUsage: number;
  memoryUsage: number;
}

/** Returns nothing on a system without such a file. */
function systemFile<Value>(read: () => Value): Value | undefined {
  try {
    return read();
  } catch {
    return undefined;
  }
}

const textOf = (path: string): string | undefined => systemFile(() => readFileSync(path, 'utf8'));

/** Processors that share a core name the same one. */
const physicalCores = (): number =>
  new Set(
    textOf('/proc/cpuinfo')
      ?.match(/^physical id.*\n(?:.+\n)*?core id.*/gm)
      ?.map(coreOf),
  ).size;
const coreOf = (lines: string): string => lines.replace(/\n[^]*\n/, ' ');

/**
 * Finds the device of the root folder, and whether it has turning disks. A partition's folder lies in that of its disk.
 */
function rootDevice(): { diskName?: string; diskType?: string } {
  const number = /^\d+ \d+ (\d+:\d+) \S+ \/ /m.exec(textOf('/proc/self/mountinfo') ?? '')?.[1];
  const device = number && systemFile(() => realpathSync(`/sys/dev/block/${number}`));
  if (!device) return {};
  const turns = textOf(`${device}/queue/rotational`) ?? textOf(`${device}/../queue/rotational`);
  return { diskName: basename(device), diskType: turns && (Number(turns) ? 'HDD' : 'SSD') };
}

/** Finds the first card that leads to other machines. */
function networkCard(): { ip?: string; name?: string; mac?: string } {
  for (const [name, addresses] of Object.entries(os.networkInterfaces())) {
    const found = addresses?.find(({ family, internal }) => family === 'IPv4' && !internal);
    if (found) return { ip: found.address, name, mac: found.mac };
  }
  return {};
}

/** 1 is an adapter in the processor, 2 is a separate card, 0 is unknown. */
const adapterKind = ({ vramDynamic, vram }: { vramDynamic: boolean; vram: number | null }): number =>
  vramDynamic ? 1 : vram ? 2 : 0;

const recordOf = ({ pid, cpu, workingSet }: ClientProcess): ProcessRecord => ({
  pid,
  cpuUsage: cpu,
  memoryUsage: workingSet * 1024,
});

export const nativeSystemInfo = {
  getCpuInfo(): { name?: string; coreCount?: number; logicCount?: number } {
    const cpus = os.cpus();
    return { name: cpus[0]?.model, coreCount: physicalCores() || cpus.length, logicCount: cpus.length };
  },

  getMemoryUsage(): { total?: number; used?: number; free?: number } {
    const [total, free] = [os.totalmem(), os.freemem()];
    return { total, used: total - free, free };
  },

  getDiskInfo(): { diskName?: string; diskType?: string; diskTotal?: number; diskAvailable?: number } {
    const { root } = parse(process.env.SystemRoot || '/');
    const { blocks, bavail, bsize } = statfsSync(root);
    return { diskName: root, ...rootDevice(), diskTotal: blocks * bsize, diskAvailable: bavail * bsize };
  },

  getGraphics: async (): Promise<{ name: string; deviceType: number }[]> =>
    (await facility.graphics()).controllers.map((one) => ({ name: one.model, deviceType: adapterKind(one) })),

  /** Counts the screen's real dots, whatever the scale. */
  getScreenInfo(): { width: number; height: number } {
    const { size, scaleFactor } = host.displays.primary();
    return { width: Math.round(size.width * scaleFactor), height: Math.round(size.height * scaleFactor) };
  },

  getLocalIp: (): { ip?: string; name?: string } => networkCard(),
  getLocalIpMacAddress: (): { mac?: string } => networkCard(),

  getSystemInfo: () => ({
    name: os.type(),
    version: isMac ? macVersion() : os.release(),
    // On Windows this is the number of the build.
    kernelVersion: isWindows ? os.release().split('.')[2] : os.release(),
    fullVersion: os.version(),
    hostName: os.hostname(),
    arch: os.arch(),
    family: isWindows ? 'windows' : 'unix',
    os: isMac ? 'macOS' : os.type().replace('_NT', ''),
  }),

  /** Returns the client's processes whatever the name: they are called after the runtime and the browser. */
  processes: async (_name: string): Promise<ProcessRecord[]> => (await clientProcesses()).map(recordOf),

  getProcessInfoByPid: async (pid: number): Promise<ProcessRecord | undefined> =>
    (await clientProcesses()).map(recordOf).find((one) => one.pid === pid),
};

export type NativeSystemInfo = typeof nativeSystemInfo;

/** Turns what the add-on tells of the operating system into fields of the machine's record. */
export function systemFields(told: ReturnType<NativeSystemInfo['getSystemInfo']>, platform: NodeJS.Platform) {
  const isOnWindows = platform === 'win32';
  const number = isOnWindows ? (/\d+/.exec(told.fullVersion)?.[0] ?? '10') : told.version.replace(/ \(\d+\)/, '');
  const code = isOnWindows ? `${number}.0.${told.kernelVersion}` : number;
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
