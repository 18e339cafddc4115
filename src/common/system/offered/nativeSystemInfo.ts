// Our own in place of the native package that describes the machine, under its names. Sizes are bytes.
import { readFileSync, realpathSync, statfsSync } from 'node:fs';
import os from 'node:os';
import { basename, parse } from 'node:path';
import { host } from '@/shell';
import { isMac, isWindows, macVersion } from '@/utils/platform';
import { facility } from '../os/facility';
import { type ClientProcess, clientProcesses } from '../os/usage';

export interface ProcessRecord {
  pid: number;
  /** Percent of one core. */
  cpuUsage: number;
  memoryUsage: number;
}

/** Nothing on a system without such a file. */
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

/** The device behind the root folder, and whether it has turning disks. A partition's disk is the folder above it. */
function rootDevice(): { diskName?: string; diskType?: string } {
  const number = /^\d+ \d+ (\d+:\d+) \S+ \/ /m.exec(textOf('/proc/self/mountinfo') ?? '')?.[1];
  const device = number && systemFile(() => realpathSync(`/sys/dev/block/${number}`));
  if (!device) return {};
  const turns = textOf(`${device}/queue/rotational`) ?? textOf(`${device}/../queue/rotational`);
  return { diskName: basename(device), diskType: turns && (Number(turns) ? 'HDD' : 'SSD') };
}

/** The first card by which other machines are reached. */
function networkCard(): { ip?: string; name?: string; mac?: string } {
  for (const [name, addresses] of Object.entries(os.networkInterfaces())) {
    const found = addresses?.find(({ family, internal }) => family === 'IPv4' && !internal);
    if (found) return { ip: found.address, name, mac: found.mac };
  }
  return {};
}

/** 1 is built into the processor, 2 is a card of its own, 0 is neither or not known. */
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
    const { root } = parse(process.env.SystemRoot ?? '/');
    const { blocks, bavail, bsize } = statfsSync(root);
    return { diskName: root, ...rootDevice(), diskTotal: blocks * bsize, diskAvailable: bavail * bsize };
  },

  getGraphics: async (): Promise<{ name: string; deviceType: number }[]> =>
    (await facility.graphics()).controllers.map((one) => ({ name: one.model, deviceType: adapterKind(one) })),

  /** In the screen's own dots. */
  getScreenInfo(): { width: number; height: number } {
    const { size, scaleFactor } = host.displays.primary();
    return { width: Math.round(size.width * scaleFactor), height: Math.round(size.height * scaleFactor) };
  },

  getLocalIp: (): { ip?: string; name?: string } => networkCard(),
  getLocalIpMacAddress: (): { mac?: string } => networkCard(),

  getSystemInfo: () => ({
    name: os.type(),
    version: isMac ? macVersion() : os.release(),
    // On Windows the number of the build.
    kernelVersion: isWindows ? os.release().split('.')[2] : os.release(),
    fullVersion: os.version(),
    hostName: os.hostname(),
    arch: os.arch(),
    family: isWindows ? 'windows' : 'unix',
    os: isMac ? 'macOS' : os.type().replace('_NT', ''),
  }),

  /** The client's own, whatever the system calls them: their names are those of the runtime and of the browser. */
  processes: async (_name: string): Promise<ProcessRecord[]> => (await clientProcesses()).map(recordOf),

  getProcessInfoByPid: async (pid: number): Promise<ProcessRecord | undefined> =>
    (await clientProcesses()).map(recordOf).find((one) => one.pid === pid),
};

export type NativeSystemInfo = typeof nativeSystemInfo;
