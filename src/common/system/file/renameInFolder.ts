import { renameSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { removable } from './remove';

/** Gives a file or folder another bare name, in place of whatever has that name. */
export function renameInFolder(path: string, name: string): void {
  if (name !== basename(name) || ['', '.', '..'].includes(name)) throw new Error(`Not a bare file name: ${name}`);
  const from = removable(path);
  renameSync(from, removable(join(dirname(from), name)));
}
