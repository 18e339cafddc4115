/*
 * Tells which operating system the process runs on, as flags and as a short version name. The
 * flags are worked out once, when the module loads, from what Node.js reports. The macOS version
 * comes from a command that runs only when the version is asked for, and a successful answer is
 * kept.
 */
import { execFileSync } from 'node:child_process';
import os from 'node:os';
import { print } from './print';

export interface System {
  /** "Darwin", "Linux", "Windows_NT" */
  type: string;
  /** "darwin", "linux", "win32" */
  platform: string;
  /** "10.0.19045" */
  release: string;
}

export function systemFlags({ type, platform, release }: System) {
  const isWindows = platform === 'win32';
  // Without the check for Windows, a Linux kernel 6.1 would pass for Windows 7.
  const windows = (...beginnings: string[]) => isWindows && beginnings.some((text) => release.startsWith(text));
  return {
    isMac: type === 'Darwin',
    isWindows,
    isXP: windows('5.'),
    isVista: windows('6.0'),
    isWin7: windows('6.1'),
    isWin8: windows('6.2', '6.3'),
    /** Also true for Windows 11, whose releases begin with 10 too. */
    isWin10: windows('10'),
    isWin11: windows('10.0.2'),
    isWinLowerThan7: windows('6.0', '5.'),
  };
}

export function osVersionOf(system: System): string {
  const flags = systemFlags(system);
  if (flags.isMac) return `Mac${macVersion()}`;
  if (!flags.isWindows) return 'unknown';
  // Must be asked before Windows 10: release 10.0.22631 begins with "10.0.2" and with "10", so it
  // sets both flags.
  if (flags.isWin11) return 'win11';
  if (flags.isWin10) return 'win10';
  if (flags.isWin7) return 'win7';
  if (flags.isXP) return 'winXP';
  if (flags.isWin8) return 'win8';
  if (flags.isVista) return 'winVista';
  return `win${system.release}`;
}

const system: System = { type: os.type(), platform: process.platform, release: os.release() };

export const { isMac, isWindows, isXP, isVista, isWin7, isWin8, isWin10, isWin11, isWinLowerThan7 } =
  systemFlags(system);

export const getOSVersion = (): string => osVersionOf(system);

/**
 * Empty means not known yet, so after a failure the next call runs the command again.
 */
let knownMacVersion = '';

/** Returns the product version of macOS, such as "12.6", or "" if the system does not tell it. */
export function macVersion(): string {
  if (knownMacVersion) return knownMacVersion;
  try {
    // Blocks the process until the command ends. Its output ends with a line break, which must not
    // get into the version name.
    knownMacVersion = execFileSync('sw_vers', ['-productVersion'], { encoding: 'utf8' }).replaceAll('\n', '');
  } catch (error) {
    print('[获取mac版本号失败]]', error);
  }
  return knownMacVersion;
}

/**
 * Only the major number: "12.6" gives "12", and an unknown version gives "".
 */
export const macSystemVersion = (): string => macVersion().split('.')[0];
