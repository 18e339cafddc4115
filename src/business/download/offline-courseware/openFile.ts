import { constants } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';

/**
 * Opens a file of a kept lesson for reading. The folder may lie on a stick or a shared drive, where others can put anything
 * in the file's place. A pipe there would block the client's access to all files until somebody writes to it.
 */
export async function openFile(path: string): Promise<FileHandle> {
  // Windows has neither this flag nor such pipes.
  const file = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  if ((await file.stat()).isFile()) return file;
  await file.close();
  throw new Error(`not a file: ${path}`);
}
