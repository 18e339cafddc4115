import { existsSync } from 'node:fs';
import { normalize } from 'node:path';
import { isWindows } from '@/utils/platform';
import { givenPath } from './guard';
import { pathStrFormat } from './jsapi/pathStrFormat';

/**
 * The path that a page means by a path or a file's address. Pages join folders and names the Windows way, wherever they
 * run. Throws when it names none.
 */
export function pagePath(path: unknown): string {
  const given = pathStrFormat(givenPath(path));
  return isWindows || existsSync(given) ? given : normalize(given.replaceAll('\\', '/'));
}
