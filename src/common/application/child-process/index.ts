import { type ChildProcess as Child, spawn } from 'node:child_process';
import { join } from 'node:path';
import { APP_DATA_PATH, CODE_SRC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { ChildProcessLog as log } from '@/logger';
import { print } from '@/utils/print';

const CLEANER = join(CODE_SRC_PATH, 'common/application/child-process/clearCache.child.js');

/** Ends the client's processes and has the browser's caches deleted when the client quits. */
export class ChildProcess {
  private static instance: ChildProcess | undefined;

  clearPID: number | undefined;
  private readonly children = new Set<Child>();

  static getInstance(): ChildProcess {
    return (this.instance ??= new ChildProcess());
  }

  /** Call this for every process that runs the client's own code, except the one that deletes the caches. */
  endAtExit(child: Child): void {
    this.children.add(child);
    child.once('exit', () => this.children.delete(child));
  }

  /** A running browser holds its caches open, so this starts a process that outlives the browser and deletes them. */
  clearCache(): void {
    const failed = (error: unknown): void => log.error('清理缓存错误', error);
    try {
      const child = spawn(process.execPath, [CLEANER, APP_DATA_PATH, runtimeConfig.appName], {
        detached: true,
        // The process notices the client's end by the end of its input. Nothing is written to it.
        stdio: ['pipe', 'ignore', 'ignore'],
        windowsHide: true,
      });
      child.on('error', failed).unref();
      this.clearPID = child.pid ?? this.clearPID;
      print(CLEANER);
    } catch (error) {
      failed(error);
    }
  }

  /**
   * Ends the processes by their ids, because programs of others may have the same name. The host ends the browser right
   * after this, and lets it write cookies and page storage first.
   */
  exit(): void {
    for (const child of this.children) {
      if (!child.kill('SIGKILL')) log.error('[ChildProcess]:结束程序错误', child.pid);
    }
  }
}

export const childProcess = ChildProcess.getInstance();
