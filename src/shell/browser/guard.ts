import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';

/** Seconds that the browser has to write what it keeps. */
const GRACE = 4;

/**
 * A browser ends with the client that drives it, also when that one is killed; but not when it hangs or asks something
 * at that moment. Nobody would ever see it again, and no other client could start: this small process ends it then.
 */
export function guard(browser: number, ended: Promise<unknown>): void {
  // Windows itself ends the children of a program with it, unless they were started to outlive it.
  if (process.platform === 'win32') return;
  const seconds = Array.from({ length: GRACE }, (_, second) => second).join(' ');
  // Its input ends with the client.
  const script = `read _; for _ in ${seconds}; do kill -0 "$1" || exit; sleep 1; done; kill -KILL "$1"`;
  const child = spawn('sh', ['-c', script, 'guard', String(browser)], {
    stdio: ['pipe', 'ignore', 'ignore'],
    // Signals to the client's group are not meant for it.
    detached: true,
  });
  child.on('error', () => {});
  // The number of a process that has ended goes to another one.
  void ended.then(() => child.kill());
  child.unref();
  (child.stdin as Socket).unref();
}
