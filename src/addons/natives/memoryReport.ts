// When the memory of the process is full, no code of ours runs any more. But Node.js can write a report, from which the
// next start makes a crash record.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { APP_LOCAL_TEMP_PATH } from '@/config/paths';

const NAME = 'out-of-memory.json';

/** The parts of the report that support needs. */
interface MemoryReport {
  header: { event: string; dumpEventTime: string };
  javascriptHeap: { usedMemory: number; memoryLimit: number };
  resourceUsage: { rss: number };
}

export interface FullMemory {
  error: { message: string; usedHeap?: number; heapLimit?: number; rss?: number };
  /** When it happened. */
  time?: string;
}

/** Returns what the last run has reported, and deletes the report, since the command line in it may contain secrets. */
export function takeMemoryReport(folder = APP_LOCAL_TEMP_PATH): FullMemory | undefined {
  const file = join(folder, NAME);
  if (!existsSync(file)) return undefined;
  try {
    const { header, javascriptHeap, resourceUsage } = JSON.parse(readFileSync(file, 'utf8')) as MemoryReport;
    const { usedMemory: usedHeap, memoryLimit: heapLimit } = javascriptHeap;
    return {
      error: { message: header.event, usedHeap, heapLimit, rss: resourceUsage.rss },
      time: header.dumpEventTime,
    };
  } catch {
    return { error: { message: 'a fatal error, whose report is damaged' } };
  } finally {
    rmSync(file, { force: true });
  }
}

/**
 * Lets Node.js write the report. It ignores `excludeEnv` if the memory is full, so the starters of the client also pass
 * `--report-exclude-env`.
 */
export function reportFullMemory(isOn: boolean, directory = APP_LOCAL_TEMP_PATH): void {
  mkdirSync(directory, { recursive: true });
  const settings = { directory, filename: NAME, compact: true, excludeNetwork: true, excludeEnv: true };
  Object.assign(process.report, settings, { reportOnFatalError: isOn });
}
