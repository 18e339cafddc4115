import { type ChildProcess as Child, spawn } from 'node:child_process';
import { join } from 'node:path';
import { APP_DATA_PATH, CODE_SRC_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { ChildProcessLog as log } from '@/logger';
import { print } from '@/utils/print';

const CLEANER = join(CODE_SRC_PATH, 'common/application/child-process/clearCache.child.js');

/** What becomes of the client's processes and caches when it quits. */
export class ChildProcess {
  private static instance: ChildProcess | undefined;

  clearPID: number | undefined;
  private readonly children = new Set<Child>();

  static getInstance(): ChildProcess {
    return (this.instance ??= new ChildProcess());
  }

  /** For every process that runs the client's own code, the cleaner aside. */
  endAtExit(child: Child): void {
    this.children.add(child);
    child.once('exit', () => this.children.delete(child));
  }

  /** The browser holds its caches open: a process that outlives it deletes them. */
  clearCache(): void {
    const failed = (error: unknown): void => log.error('清理缓存错误', error);
    try {
      const child = spawn(process.execPath, [CLEANER, APP_DATA_PATH, runtimeConfig.appName], {
        detached: true,
        // Nothing is written to it: its input ends with the client.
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
   * By their ids: other people's programs bear the same name. The host ends the browser right after this, and lets it
   * write cookies and page storage first.
   */
  exit(): void {
    for (const child of this.children) {
      if (!child.kill('SIGKILL')) log.error('[ChildProcess]:结束程序错误', child.pid);
    }
  }
}

export const childProcess = ChildProcess.getInstance();
