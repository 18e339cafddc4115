import type { Stats } from 'node:fs';
import { lstat, readdir } from 'node:fs/promises';
import { basename, join } from 'node:path';

/** A file or folder with its times, and everything below it. */
export interface TreeRecord {
  name: string;
  type: 'file' | 'dir';
  /** Of a folder the total of its content. */
  size: number;
  modifyTime: Date;
  accessTime: Date;
  changeTime: Date;
  birthTime: Date;
  children?: TreeRecord[];
}

const timesOf = ({ mtime, atime, ctime, birthtime }: Stats) => ({
  modifyTime: mtime,
  accessTime: atime,
  changeTime: ctime,
  birthTime: birthtime,
});

async function childrenOf(folder: string): Promise<TreeRecord[]> {
  const children: TreeRecord[] = [];
  for (const name of await readdir(folder)) {
    const child = await inspectTree(join(folder, name));
    if (child) children.push(child);
  }
  return children;
}

/** Nothing for what is absent, and for what is neither a file nor a folder. */
export async function inspectTree(path: string): Promise<TreeRecord | undefined> {
  const stats = await lstat(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined;
    throw error;
  });
  if (!stats?.isFile() && !stats?.isDirectory()) return undefined;
  const record = { name: basename(path), ...timesOf(stats) };
  if (stats.isFile()) return { ...record, type: 'file', size: stats.size };
  const children = await childrenOf(path);
  return { ...record, type: 'dir', size: children.reduce((sum, { size }) => sum + size, 0), children };
}
