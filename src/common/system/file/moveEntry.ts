import { existsSync } from 'node:fs';
import { cp, mkdir, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { removal, takeName } from '@/shell/system/disk';
import { removable } from './remove';

/** Moves a file or folder to another place, which it takes over. What was there goes only when the move is done. */
export async function moveEntry(source: string, target: string): Promise<void> {
  const [from, to] = [removable(source), removable(target)];
  await mkdir(dirname(to), { recursive: true });
  const aside = `${to}.${process.pid}.old`;
  const isTaken = existsSync(to);
  if (isTaken) await takeName(to, aside);
  try {
    await takeName(from, to).catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'EXDEV') throw error;
      // Another disk.
      await cp(from, to, { recursive: true, verbatimSymlinks: true });
      // All of it is in its new place: what other programs hold open of the old one stays behind.
      await rm(from, removal).catch(() => undefined);
    });
  } catch (error) {
    await rm(to, removal);
    if (isTaken) await takeName(aside, to);
    throw error;
  }
  await rm(aside, removal);
}
