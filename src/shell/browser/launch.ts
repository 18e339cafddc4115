import { spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { removalSync } from '../system/disk';
import type { AppEvents } from '../types';
import { earlierBrowserGone, isInUse } from './earlier';
import { guard } from './guard';
import { withoutIcons } from './icons';
import { ANSWERS_WITHIN_MS, HANGS_AFTER_MS } from './patience';
import type { Pipe } from './pipe';
import { type LaunchOptions, switches } from './switches';

type LostHelper = AppEvents['child-gone'][0];

/** A browser that starts itself again frees the profile within this time, since the new process has no pipe and ends. */
const FREES_WITHIN_MS = 2000;

/** The exit codes after SIGINT, SIGKILL and SIGTERM. */
const KILLED = [2, 9, 15];

/**
 * Returns the helper process whose loss this line of the browser's error output reports. The browser's protocol reports
 * only lost pages, and no other helpers.
 */
function lostHelper(line: string): LostHelper | undefined {
  const [, status] = /\] GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line) ?? [];
  if (status) {
    const exitCode = Number(status);
    return { type: 'gpu', name: '', reason: KILLED.includes(exitCode) ? 'killed' : 'crashed', exitCode };
  }
  if (!line.includes('] Network service crashed')) return undefined;
  return { type: 'utility', name: 'Network Service', reason: 'crashed', exitCode: -1 };
}

export interface Browser {
  /** Resolves when the browser's process ends, with its exit code, or with null if a signal has ended it. */
  ended: Promise<number | null>;
  /** Asks the browser to save its data and to end, and kills it if it hangs. */
  close(): Promise<void>;
  kill(): Promise<unknown>;
  /** Whether a policy keeps the client from driving the browser, which then runs or ends without a word to it. */
  isRefusing(): boolean;
  /** Whether the browser was killed because it had given no first answer. */
  isSilent(): boolean;
  /** Resolves with the browser's last error messages once it has ended. */
  lastFaults(): Promise<string>;
}

/** Starts one process of the browser. */
function startProcess(pipe: Pipe, options: LaunchOptions, helperLost?: (helper: LostHelper) => void): Browser {
  const dumps = join(options.profile, 'Crash Reports');
  const dropDumps = (): void => {
    try {
      rmSync(dumps, removalSync);
    } catch {
      // The crash reporter still writes there. What is left goes when the browser ends, or before it starts again.
    }
  };
  dropDumps();
  const child = spawn(options.browser.path, switches(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Every crash leaves a dump of the memory, in which a page's texts and its login can be read. The browser does not
    // work without its crash reporter, so it gets a folder for the dumps that can be deleted.
    env: {
      ...process.env,
      // With this, Edge would start itself again and lose the client's pipe.
      __COMPAT_LAYER: undefined,
      ...withoutIcons(options.profile),
      BREAKPAD_DUMP_LOCATION: dumps,
      ...options.env,
    },
    // In a process group of its own the browser does not get Ctrl-C, so that the client can first run the closing
    // events of its pages. On Windows there is no guard process, and the browser has to get Ctrl-C itself.
    detached: process.platform !== 'win32',
  });
  pipe.connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const faults: string[] = [];
  let [isRefusing, isSilent] = [false, false];
  const allSaid = new Promise((done) => child.stderr!.once('close', done));
  createInterface(child.stderr!).on('line', (line) => {
    const helper = lostHelper(line);
    if (helper) {
      dropDumps();
      helperLost?.(helper);
    }
    isRefusing ||= line.startsWith('DevTools remote debugging is disallowed');
    // The crash reporter complains after each crash, and a browser that ends at once cannot reach its helpers any more.
    // Both would hide the reason.
    const [, fault] = /:(?:ERROR|FATAL):(?!third_party\/crashpad)[^\]]+\] (?!.*Broken pipe)(.+)/.exec(line) ?? [];
    if (fault) faults.push(fault);
    if (faults.length > 2) faults.shift();
  });
  const ended = new Promise<number | null>((done) => {
    child.once('error', () => done(null));
    child.once('exit', (code) => done(code));
  });
  pipe.on('Target.targetCrashed', dropDumps);
  // Of a frame inside a page, only its own session tells.
  pipe.on('Inspector.targetCrashed', dropDumps);
  void ended.then(dropDumps);
  // A helper process that outlives the browser keeps this stream open. The short delay is for the last messages.
  void ended.then(() => setTimeout(() => child.stderr?.destroy(), 300).unref());
  if (child.pid !== undefined) guard(child.pid, child.stderr!, ended);
  const kill = (): Promise<unknown> => {
    child.kill('SIGKILL');
    return ended;
  };
  const unanswered = setTimeout(() => {
    isSilent = true;
    void kill();
  }, ANSWERS_WITHIN_MS);
  child.stdio[4]?.once('data', () => clearTimeout(unanswered));
  void ended.then(() => clearTimeout(unanswered));
  const close = async (): Promise<void> => {
    const late = setTimeout(() => void kill(), HANGS_AFTER_MS);
    pipe.tell('Browser.close');
    await ended;
    clearTimeout(late);
  };
  return {
    ended,
    close,
    kill,
    isRefusing: () => isRefusing,
    isSilent: () => isSilent,
    lastFaults: () => allSaid.then(() => faults.join(' ')),
  };
}

/**
 * Starts the browser. If it ends before its first answer, it is started once more: after an update, some browsers only
 * exchange their files at the first start, start themselves again without the client's pipe, and end.
 */
export function launch(pipe: Pipe, options: LaunchOptions, helperLost?: (helper: LostHelper) => void): Browser {
  let current = startProcess(pipe, options, helperLost);
  let isUnwanted = false;
  const again = async (code: number | null): Promise<number | null> => {
    if (pipe.isAnswered || isUnwanted || current.isSilent()) return code;
    // A refusal can be the last thing that it says.
    await current.lastFaults();
    if (current.isRefusing()) return code;
    await earlierBrowserGone(options.profile, FREES_WITHIN_MS);
    // If another browser has the profile, this one would end again.
    if (isUnwanted || isInUse(options.profile)) return code;
    current = startProcess(pipe, options, helperLost);
    return current.ended;
  };
  const ended = current.ended.then(again);
  void ended.then(() => pipe.close());
  return {
    ended,
    close: async () => {
      isUnwanted = true;
      await current.close();
      await ended;
    },
    kill: () => {
      isUnwanted = true;
      void current.kill();
      return ended;
    },
    isRefusing: () => current.isRefusing(),
    isSilent: () => current.isSilent(),
    lastFaults: () => ended.then(() => current.lastFaults()),
  };
}
