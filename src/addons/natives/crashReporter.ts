import { appendFileSync, mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import { redact } from '@/logger/redact';

/** What a record tells besides the error. */
export interface CrashParams extends Record<string, unknown> {
  /** Name of the file with this run's records. */
  logId: string;
  /** Folder of the files. */
  rootPath: string;
}

const STARTED = 0;
const FAILED = 1;
const RUNS_ALREADY = 2;

/** Writes a record of each error that nothing in the process has caught. What happens to the process stays the same. */
export class CrashReporter {
  private stop?: () => void;

  /** 0 when it has started, 2 when it runs already, 1 when its folder cannot be made. */
  InitCrashRpt = (params: CrashParams): number => {
    if (this.stop) return RUNS_ALREADY;
    const { rootPath, logId } = params;
    try {
      mkdirSync(rootPath, { recursive: true });
    } catch {
      return FAILED;
    }
    const file = join(rootPath, `${basename(logId)}.log`);
    const write = (error: unknown, origin: string): void => {
      const record = { ...params, time: new Date().toISOString(), pid: process.pid, origin, error };
      try {
        appendFileSync(file, `${JSON.stringify(redact(record))}\n`);
      } catch (reason) {
        // An error thrown here would take the place of the one to be reported.
        console.error('crash record', reason);
      }
    };
    process.on('uncaughtExceptionMonitor', write);
    this.stop = () => process.off('uncaughtExceptionMonitor', write);
    return STARTED;
  };

  UnInitCrashRpt = (): void => {
    this.stop?.();
    this.stop = undefined;
  };
}
