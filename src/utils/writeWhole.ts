// Writes all files that must survive a killed client and a power cut. The whole content is first written and flushed to
// a new file, which then gets the file's name. (The packages for this do not notice if a full disk cuts a file short.)
import { open, rm, stat } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { freshName, removal, takeName, type WriteOptions } from '@/shell/system/disk';
import { inTurn } from './inTurn';

export { type WriteOptions, writeWholeSync } from '@/shell/system/disk';

/** Flushes the names in a folder. Windows does this by itself and has no call for it. Some network drives refuse it. */
export async function flushFolder(folder: string): Promise<void> {
  const handle = await open(folder).catch(() => undefined);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

/** Whoever reads the file finds either the old content or the new one. Of several writes, the last call counts. */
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
      await rm(fresh, removal);
      throw error;
    }
    await flushFolder(dirname(path));
  });
}
