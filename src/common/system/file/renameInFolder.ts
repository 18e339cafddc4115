import { lstatSync, mkdtempSync, rmdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { takeNameSync } from '@/shell/system/disk';
import { removable, removeSync } from './remove';

/** How systems say that they do not replace what is there: a folder with content, or an entry of another kind. */
const inTheWay = ['ENOTEMPTY', 'EEXIST', 'EISDIR', 'ENOTDIR', 'EPERM'];

/** Gives a file or folder another bare name, in place of whatever has that name. */
export function renameInFolder(path: string, name: string): void {
  if (name !== basename(name) || ['', '.', '..'].includes(name)) throw new Error(`Not a bare file name: ${name}`);
  const from = removable(path);
  const to = removable(join(dirname(from), name));
  try {
    takeNameSync(from, to);
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException;
    if (!inTheWay.includes(code) || !lstatSync(to, { throwIfNoEntry: false })) throw error;
    replace(from, to);
  }
}

/** What was there goes only when its place is taken. */
function replace(from: string, to: string): void {
  const aside = mkdtempSync(`${to}.temp-`);
  const old = join(aside, 'old');
  try {
    takeNameSync(to, old);
    takeNameSync(from, to);
  } catch (error) {
    if (lstatSync(old, { throwIfNoEntry: false })) takeNameSync(old, to);
    rmdirSync(aside);
    throw error;
  }
  removeSync(aside);
}
