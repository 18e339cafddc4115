import { renameSync, rmSync, writeFileSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import { inTurn } from './inTurn';

let lastNumber = 0;
const freshName = (path: string): string => `${path}.${process.pid}-${++lastNumber}.new`;

/** Others read the file at any time: they find the old content or the new one. The last write asked for stays. */
export function writeWhole(path: string, content: string): Promise<void> {
  return inTurn(resolve(path), async () => {
    const fresh = freshName(path);
    try {
      await writeFile(fresh, content);
      await rename(fresh, path);
    } catch (error) {
      await rm(fresh, { force: true });
      throw error;
    }
  });
}

export function writeWholeSync(path: string, content: string, mode?: number): void {
  const fresh = freshName(path);
  try {
    writeFileSync(fresh, content, { mode });
    renameSync(fresh, path);
  } catch (error) {
    rmSync(fresh, { force: true });
    throw error;
  }
}
