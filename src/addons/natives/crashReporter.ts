import { randomBytes } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { redact } from '@/logger/redact';
import { host } from '@/shell';
import { reportFullMemory, takeMemoryReport } from './memoryReport';

/** What a crash record contains besides the error. */
export interface CrashParams extends Record<string, unknown> {
  /** The names of the records' files begin with this. */
  logId: string;
  /** Folder of the files. */
  rootPath: string;
}

export const CRASH_START_SUCCESS = 0;
const FAILED = 1;
export const CRASH_EXITS = 2;

/** The name of a record's file ends with this until the school has the record. */
export const UNSENT = '.unsent.log';

/** The limit is there because an error in a timer may repeat for ever. */
const MOST_RECORDS = 20;

/** Reports the crashes of one process until the returned function is called. Without a time, the crash is a present one. */
export type Watch = (crashed: (error: unknown, origin: string, time?: string) => void) => () => void;

/**
 * Reports errors that nothing has caught, an end with a failure code, and that the last run has ended for lack of memory.
 * The process itself is not affected.
 */
const ownProcess: Watch = (crashed) => {
  // Higher codes stand for signals, with which somebody has ended the process.
  const ended = (exitCode: number): void => {
    if (exitCode > 0 && exitCode < 128) crashed({ exitCode, message: host.app.failure }, 'exit');
  };
  const uncaught = (error: unknown, origin: string): void => crashed(error, origin);
  process.on('uncaughtExceptionMonitor', uncaught).on('exit', ended);
  const last = takeMemoryReport();
  if (last) crashed(last.error, 'memory', last.time);
  reportFullMemory(true);
  return () => {
    reportFullMemory(false);
    process.off('uncaughtExceptionMonitor', uncaught).off('exit', ended);
  };
};

/** Writes a file for each crash of the process that it watches. */
export class CrashReporter {
  /** Called after each new record. */
  onRecord?: () => void;
  private stop?: () => void;

  constructor(private readonly watch = ownProcess) {}

  /** Returns 0 if it has started, 2 if it runs already, and 1 if the folder cannot be made. */
  InitCrashRpt = (params: CrashParams): number => {
    if (this.stop) return CRASH_EXITS;
    try {
      mkdirSync(params.rootPath, { recursive: true });
    } catch {
      return FAILED;
    }
    let count = 0;
    this.stop = this.watch((error, origin, time = new Date().toISOString()) => {
      if (++count <= MOST_RECORDS) this.write({ ...params, time }, { error, origin });
    });
    return CRASH_START_SUCCESS;
  };

  UnInitCrashRpt = (): void => {
    this.stop?.();
    this.stop = undefined;
  };

  private write(params: CrashParams, crash: object): void {
    const name = `${basename(params.logId).replace(/[^\w{}.-]/g, '-')}-${randomBytes(4).toString('hex')}`;
    const file = join(params.rootPath, name + (params.isUpLoad && params.uploadCrash ? UNSENT : '.log'));
    try {
      // Only the crash itself is masked, because a user's id may look like a phone number.
      const record = { ...params, ...(redact(crash) as object) };
      writeFileSync(file, `${JSON.stringify(record)}\n`);
      this.onRecord?.();
    } catch (reason) {
      // An error thrown here would replace the one that is to be reported.
      console.error('crash record', reason);
    }
  }
}
