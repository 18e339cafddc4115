import { existsSync } from 'node:fs';
import { cp, mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { removable } from './remove';

/** Moves a file or folder to another place, which it takes over. What was there goes only when the move is done. */
export async function moveEntry(source: string, target: string): Promise<void> {
  const [from, to] = [removable(source), removable(target)];
  await mkdir(dirname(to), { recursive: true });
  const aside = `${to}.${process.pid}.old`;
  const isTaken = existsSync(to);
  if (isTaken) await rename(to, aside);
  try {
    await rename(from, to).catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EXDEV') throw error;
      // Another disk.
      await cp(from, to, { recursive: true, verbatimSymlinks: true });
      await rm(from, { recursive: true });
    });
  } catch (error) {
    if (isTaken) {
      await rm(to, { recursive: true, force: true });
      await rename(aside, to);
    }
    throw error;
  }
  await rm(aside, { recursive: true, force: true });
}
