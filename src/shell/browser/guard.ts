import { spawn } from 'node:child_process';
import type { Socket } from 'node:net';
import type { Readable } from 'node:stream';

/** How many seconds the browser has to save its data. */
const GRACE = 4;

/**
 * Usually the browser ends with its client, even if that is killed. It does not if it hangs, or shows a question at
 * that moment. Nobody would ever see that browser again, and no other client could start. So this starts a small
 * process that ends it then.
 *
 * The process also keeps the browser's error output open. If nobody could read that any more, the browser's crash
 * reporter would end at its first message, and the browser would wait for it for seconds, and the next client too.
 */
export function guard(browser: number, errorOutput: Readable, ended: Promise<unknown>): void {
  // On Windows child processes end with their parent, unless they were started to outlive it.
  if (process.platform === 'win32') return;
  const seconds = Array.from({ length: GRACE }, (_, second) => second).join(' ');
  // `read` ends when the client has gone, because its input then ends.
  const script = `read _; for _ in ${seconds}; do kill -0 "$1" || exit; sleep 1; done; kill -KILL "$1"`;
  const child = spawn('sh', ['-c', script, 'guard', String(browser)], {
    stdio: ['pipe', 'ignore', 'ignore', errorOutput],
    // In a process group of its own it does not get the signals for the client's group.
    detached: true,
  });
  child.on('error', () => {});
  // Node.js stops reading a stream that another process has as well, but this one does not read it.
  errorOutput.resume();
  // Once the browser has ended, another process may get its number.
  void ended.then(() => child.kill());
  child.unref();
  (child.stdin as Socket).unref();
}
