import path from 'node:path';
import { fileURLToPath } from 'node:url';

/** A path or a file's address, as a page sends it, as a path of this system. What cannot be one stays as it is. */
export function pathStrFormat(pathStr: string, windows = process.platform === 'win32'): string {
  try {
    if (!pathStr.startsWith('file:')) return (windows ? path.win32 : path.posix).normalize(pathStr);
    // Pages write any number of slashes, and backslashes too.
    return fileURLToPath(pathStr.replace(/^file:[\\/]*/, 'file:///'), { windows });
  } catch {
    return pathStr;
  }
}
