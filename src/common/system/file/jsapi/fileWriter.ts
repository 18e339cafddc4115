/*
 * Writes first and makes folders only when that fails with ENOENT, so the usual write costs no
 * extra step. File errors come back as a record with their message.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { pagePath } from '../pagePath';

export interface WriteOptions {
  encoding?: BufferEncoding;
  mode?: number | string;
  /** "a" appends. */
  flag?: string;
}

/** Writes text or bytes; missing folders on the way are made. */
export async function fileWriter(
  path: string,
  content: string | Uint8Array,
  { encoding, mode, flag }: WriteOptions = {},
): Promise<{ result: boolean; message: string }> {
  // This stands outside the try, so wrong content rejects the promise instead of giving a record.
  if (typeof content !== 'string' && !ArrayBuffer.isView(content))
    throw new TypeError('content is no text and no bytes');
  try {
    const file = pagePath(path);
    const write = (): Promise<void> => writeFile(file, content, { encoding, mode, flag });
    await write().catch(async (error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error;
      await mkdir(dirname(file), { recursive: true });
      // There is one more attempt; its error reaches the outer catch.
      await write();
    });
    return { result: true, message: '' };
  } catch (error) {
    return { result: false, message: (error as Error).message };
  }
}
