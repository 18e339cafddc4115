import { realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { diskPath } from '@/shell/system/disk';
import { isInside } from '@/utils/isInside';

export interface FoundFile {
  path: string;
  size: number;
}

/** Decodes percent-encoded names. The browser does not encode a "%" in an address, so a single "%" stays as it is. */
const decode = (path: string): string =>
  path.replace(/(?:%[0-9a-f]{2})+/gi, (encoded) => {
    try {
      return decodeURIComponent(encoded);
    } catch {
      return encoded;
    }
  });

/**
 * Finds a file below the folder by the path from an address, without query and fragment. Returns null if there is none.
 * Pages choose these paths, so it also returns null if the path, or a link on it, leads out of the folder.
 */
export async function findFile(folder: string, addressPath: string): Promise<FoundFile | null> {
  const path = join(folder, diskPath(decode(addressPath)));
  if (!isInside(folder, path)) return null;
  try {
    const [root, real] = await Promise.all([realpath(folder), realpath(path)]);
    if (!isInside(root, real)) return null;
    const found = await stat(real);
    return found.isFile() ? { path: real, size: found.size } : null;
  } catch {
    return null;
  }
}
