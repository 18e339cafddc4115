import { existsSync } from 'node:fs';
import { normalize } from 'node:path';
import { isWindows } from '@/utils/platform';
import { givenPath } from './guard';

/** The path that a page means: pages join folders and names the Windows way, wherever they run. */
export function pagePath(path: unknown): string {
  const given = givenPath(path);
  return isWindows || existsSync(given) ? given : normalize(given.replaceAll('\\', '/'));
}
