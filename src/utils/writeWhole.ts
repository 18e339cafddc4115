// The one way in which the client writes files that must outlast a killed client and a power cut: whole and flushed to the
// disk under another name first. (The packages for this take a file that a full disk has cut short for written.)
import { open, rm, stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { freshName, takeName, type WriteOptions } from '@/shell/system/disk';
import { inTurn } from './inTurn';

export { type WriteOptions, writeWholeSync } from '@/shell/system/disk';

/** Flushes the names in a folder. Windows has no such call and writes them down by itself; some network drives refuse. */
export async function flushFolder(folder: string): Promise<void> {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** Others read the file at any time: they find the old content or the new one. The last write asked for stays. */
export function writeWhole(path: string, content: string | Uint8Array, { mode }: WriteOptions = {}): Promise<void> {
  return inTurn(resolve(path), async () => {
    const fresh = freshName(path);
    try {
      const file = await open(fresh, 'w', mode ?? (await stat(path).catch(() => undefined))?.mode);
      try {
        await file.writeFile(content);
        await file.sync();
      } finally {
        await file.close();
      }
      await takeName(fresh, path);
    } catch (error) {
      await rm(fresh, { force: true });
      throw error;
    }
    await flushFolder(dirname(path));
  });
}
