import { renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/** Gives a file or folder another bare name, in place of whatever has that name. */
export function renameInFolder(path: string, name: string): void {
  if (name !== basename(name) || ['', '.', '..'].includes(name)) throw new Error(`Not a bare file name: ${name}`);
  renameSync(path, join(dirname(path), name));
}
