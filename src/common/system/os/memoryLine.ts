import os from 'node:os';
import { SystemInfoLog } from '@/logger';
import { megabytes, ownMemory } from './usage';

const EVERY_MS = 10_000;

const size = (kilobytes: number): string => `${megabytes(kilobytes).toFixed(2)}MB`;

/** The machine's memory, given in bytes, and the main process's. */
export function logMemory(total = os.totalmem(), free = os.freemem()): void {
  const own = ownMemory();
  SystemInfoLog.info(
    `总内存=${size(total / 1024)} 闲置内存=${size(free / 1024)} 进程常驻内存=${size(own.residentSet)} ` +
      `其他未共享内存=${size(own.private)} shard=${own.shared}kb`,
  );
}

/** Now, and then for as long as the process lives. */
export function repeatMemoryLine(write: () => void): void {
  write();
  setInterval(() => write(), EVERY_MS).unref();
}
