import { lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { type EntryKind, exists, kindOf, sizeOf } from '../fs2';
import { pagePath } from '../pagePaths';

export interface ListedEntry {
  name: string;
  type: EntryKind;
  /** A folder's size is that of everything below it, so a deep folder takes long. */
  size: number;
  path: string;
}

/** Lists the direct entries of a folder. A file or an absent path has none. */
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
