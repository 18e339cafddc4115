import type { AppEvents } from '../types';

export type LostHelper = AppEvents['child-gone'][0];

/** The status of a process that SIGINT, SIGKILL or SIGTERM has ended. */
const KILLED = [2, 9, 15];

/**
 * The helper process whose loss a line of the browser's error output tells. Its protocol knows only of pages, and of its
 * other helpers it says nothing at all.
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
