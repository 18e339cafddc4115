import { join } from 'node:path';
import { decodePath, findInside, type FoundFile } from '@/shell/session/fileAnswer';
import { diskPath } from '@/shell/system/disk';
import { isInside } from '@/shell/system/isInside';

/**
 * Returns the place below the folder to which the path from an address leads, without query and fragment. Pages choose
 * these paths, so it returns null if the path leads out of the folder.
 */
export function placeIn(folder: string, addressPath: string): string | null {
  const path = join(folder, diskPath(decodePath(addressPath)));
  return isInside(folder, path) ? path : null;
}

/** Finds a file below the folder by the path from an address. Returns null if there is none. */
export async function findFile(folder: string, addressPath: string): Promise<FoundFile | null> {
  const path = placeIn(folder, addressPath);
  return path === null ? null : findInside(folder, path);
}
