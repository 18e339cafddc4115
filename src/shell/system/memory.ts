// The memory that processes use, in kilobytes.
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { promisify } from 'node:util';
import type { ProcessFigures } from '../types';
import { systemProgram } from './windows';

type Memory = Pick<ProcessFigures, 'workingSet' | 'peakWorkingSet' | 'privateBytes'>;

/** Reads a line such as "VmRSS:  1234 kB" in the status of a process. */
const kilobytes = (text: string, name: string): number =>
  Number(new RegExp(`^${name}:\\s+(\\d+) kB`, 'm').exec(text)?.[1] ?? 0);

/**
 * Reads the list of processes that Windows prints, in lines such as "chrome.exe","4321","Console","1","81,300 K". The
 * person's settings decide which sign stands between the digits.
 */
export const memoryInList = (list: string): Map<number, number> =>
  new Map(
    Array.from(list.matchAll(/^"[^"]*","(\d+)",.*"([^"]*)"\r?$/gm), ([, pid, size]) => [
      Number(pid),
      Number(size.replace(/\D/g, '')),
    ]),
  );

async function listed(): Promise<Map<number, number>> {
  if (process.platform !== 'win32') return new Map();
  const options = { encoding: 'latin1', windowsHide: true, timeout: 10_000, maxBuffer: 16 * 1024 * 1024 } as const;
  const list = await promisify(execFile)(systemProgram('tasklist.exe'), ['/fo', 'csv', '/nh'], options).catch(() => ({
    stdout: '',
  }));
  return memoryInList(list.stdout);
}

/** Looks once, and returns the figures by process: zeros if it has ended, or if the system has none. */
export async function lookAtMemory(): Promise<(pid: number) => Memory> {
  const sizes = await listed();
  return (pid) => {
    try {
      const status = readFileSync(`/proc/${pid}/status`, 'utf8');
      const workingSet = kilobytes(status, 'VmRSS');
      const shared = kilobytes(status, 'RssFile') + kilobytes(status, 'RssShmem');
      return { workingSet, peakWorkingSet: kilobytes(status, 'VmHWM'), privateBytes: workingSet - shared };
    } catch {
      const size = sizes.get(pid) ?? 0;
      return { workingSet: size, peakWorkingSet: size, privateBytes: size };
    }
  };
}
