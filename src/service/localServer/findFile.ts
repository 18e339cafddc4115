import { realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { diskPath } from '@/shell/system/disk';
import { isInside } from '@/utils/isInside';

export interface FoundFile {
  path: string;
  size: number;
}

/** Names come percent-encoded, but the browser leaves a "%" alone that a page has written into an address. */
const decode = (path: string): string =>
  path.replace(/(?:%[0-9a-f]{2})+/gi, (encoded) => {
    try {
      return decodeURIComponent(encoded);
    } catch {
      return encoded;
    }
  });

/**
 * The file that an address names by its path below a folder, the path alone: no query, no fragment. Null when there is none, and when the path or a link on it
 * leads out of the folder: pages choose these paths.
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
