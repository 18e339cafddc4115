// Disks of their own for tests, because a full disk cannot be simulated. Only root may mount them.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';

const mounted: string[] = [];

/** Mounts a disk in memory with these options, such as "size=8m", or changes one that is there already. */
export function mount(path: string, options: string): void {
  mkdirSync(path, { recursive: true });
  execFileSync('mount', ['-t', 'tmpfs', '-o', options, 'tmpfs', path], { stdio: 'pipe' });
  if (!mounted.includes(path)) mounted.unshift(path);
}

/** Mounts a disk, and returns why that is not possible here, or an empty text. */
export function tryToMount(path: string, options: string): string {
  try {
    mount(path, options);
    return '';
  } catch (error) {
    return `no small disk can be mounted: ${(error as Error).message}`;
  }
}

/** Call this before the folder around the disks is removed. */
export function unmountAll(): void {
  // Lazily: after a test that ran out of time the disk is still in use.
  for (const path of mounted.splice(0)) execFileSync('umount', ['-l', path]);
}
