import type { AppEvents } from '../types';

export type LostHelper = AppEvents['child-gone'][0];

/** The exit codes after SIGINT, SIGKILL and SIGTERM. */
const KILLED = [2, 9, 15];

/**
 * Returns the helper process whose loss this line of the browser's error output reports. The browser's protocol reports
 * only lost pages, and no other helpers.
 */
export function lostHelper(line: string): LostHelper | undefined {
  const [, status] = /\] GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line) ?? [];
  if (status) {
    const exitCode = Number(status);
    return { type: 'gpu', name: '', reason: KILLED.includes(exitCode) ? 'killed' : 'crashed', exitCode };
  }
  if (!line.includes('] Network service crashed')) return undefined;
  return { type: 'utility', name: 'Network Service', reason: 'crashed', exitCode: -1 };
}
