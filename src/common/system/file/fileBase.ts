// Archives by their extension, and two older folder operations.
import { readdirSync, statSync } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { print } from '@/utils/print';
import { archiveKinds, pack, unpack, type ArchiveExtension, type ArchiveKind } from '../archive';
import { copyEntrySync, type CopyChoice, keptFolders, remove } from './entries';
import { givenPath, isKept } from './guard';

const kindOf = (extension: string): ArchiveKind | undefined =>
  Object.hasOwn(archiveKinds, extension) ? archiveKinds[extension as ArchiveExtension] : undefined;

/** Unpacks an archive into the folder `target`. An unknown extension unpacks nothing. */
export async function decompress(
  source: string,
  target: string,
  { ignoreBase = false }: { ignoreBase?: boolean } = {},
): Promise<void> {
  const kind = kindOf(extname(source).slice(1));
  if (kind) await unpack(source, target, { kind, lift: ignoreBase });
}

// @offered: all that follows.

/** Packs a file, or a folder as the archive's top entry. An unknown kind writes nothing. */
export async function compress(source: string, target: string, ext = 'zip'): Promise<void> {
  const kind = kindOf(ext);
  if (kind) await pack(source, target, { kind });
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

/**
 * Removes a folder, and returns whether that worked in one step. It leaves files alone, and folders that have to stay.
 */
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
