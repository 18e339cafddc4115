import { lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { type EntryKind, exists, kindOf, sizeOf } from '../fs2';
import { pagePath } from '../pagePath';

export interface ListedEntry {
  name: string;
  type: EntryKind;
  /** Of a folder everything below it: listing a deep one takes its time. */
  size: number;
  path: string;
}

/** The direct entries of a folder; none for a file or an absent path. */
export async function listDir(pathStr: string, opt: { fullPath?: boolean } = {}): Promise<ListedEntry[]> {
  const folder = pagePath(pathStr);
  const list: ListedEntry[] = [];
  for (const name of exists(folder) === 'dir' ? readdirSync(folder) : []) {
    const stats = lstatSync(join(folder, name), { throwIfNoEntry: false });
    if (!stats) continue;
    const path = opt.fullPath ? join(pathStr, name) : `./${name}`;
    list.push({ name, type: kindOf(stats), size: await sizeOf(join(folder, name)), path });
  }
  return list;
}
