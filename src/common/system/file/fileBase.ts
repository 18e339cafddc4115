import { readdirSync, statSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { print } from '@/utils/print';
import { archiveKinds, pack, unpack, type ArchiveExtension, type ArchiveKind } from '../archive';
import { copyEntrySync, type CopyChoice } from './copyEntry';
import { givenPath, isKept } from './guard';
import { keptFolders, remove } from './remove';

const kindOf = (extension: string): ArchiveKind | undefined =>
  Object.hasOwn(archiveKinds, extension) ? archiveKinds[extension as ArchiveExtension] : undefined;

/** Packs a file, or a folder as the archive's top entry. Other kinds of archives write nothing. */
export async function compress(source: string, target: string, ext = 'zip'): Promise<void> {
  const kind = kindOf(ext);
  if (kind) await pack(source, target, { kind });
}

/** Unpacks into the folder `target`, by the archive's extension; one that is not known unpacks nothing. */
export async function decompress(
  source: string,
  target: string,
  { ignoreBase = false }: { ignoreBase?: boolean } = {},
): Promise<void> {
  const kind = kindOf(extname(source).slice(1));
  if (kind) await unpack(source, target, { kind, lift: ignoreBase });
}

/** Copies a file, or the content of a folder into the target. Stops at the first child that fails. */
export function copyFile(source: string, target: string, opts: CopyChoice = {}): void {
  givenPath(target);
  if (statSync(source).isFile()) return copyEntrySync(source, target, opts);
  for (const name of readdirSync(source)) {
    const [from, to] = [join(source, name), join(target, name)];
    try {
      copyEntrySync(from, to, opts);
    } catch (error) {
      print('复制失败', error, `${from}_${to}`);
      throw error;
    }
  }
}

/** Removes a folder; true when it went away in one piece. Files, and folders that have to stay, are left alone. */
export async function removePath(path: string): Promise<boolean> {
  const stats = await stat(path).catch(() => undefined);
  if (!stats?.isDirectory() || isKept(path, keptFolders)) return false;
  try {
    await remove(path);
    return true;
  } catch (error) {
    print('移除文件夹失败，尝试移除子文件', error);
  }
  for (const name of await readdir(path).catch(() => [])) {
    const entry = join(path, name);
    await remove(entry).then(
      () => print('移除', entry),
      (error: unknown) => print('删除失败', error, entry),
    );
  }
  return false;
}
