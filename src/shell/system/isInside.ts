import { isAbsolute, relative, sep } from 'node:path';

/** Returns whether the path is the folder or lies below it. Looks only at the names, not at links. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
