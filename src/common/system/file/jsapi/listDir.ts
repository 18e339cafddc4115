import { lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { type EntryKind, exists, kindOf, sizeOf } from '../fs2';
import { pathStrFormat } from './pathStrFormat';

export interface ListedEntry {
  name: string;
  type: EntryKind;
  /** Of a folder everything below it: listing a deep one takes its time. */
  size: number;
  path: string;
}

/** The direct entries of a folder; none for a file or an absent path. */
export function listDir(pathStr: string, opt: { fullPath?: boolean } = {}): ListedEntry[] {
  const folder = pathStrFormat(pathStr);
  if (exists(folder) !== 'dir') return [];
  return readdirSync(folder).flatMap((name) => {
    const stats = lstatSync(join(folder, name), { throwIfNoEntry: false });
    if (!stats) return [];
    const path = opt.fullPath ? join(pathStr, name) : `./${name}`;
    return [{ name, type: kindOf(stats), size: sizeOf(join(folder, name), stats), path }];
  });
}
