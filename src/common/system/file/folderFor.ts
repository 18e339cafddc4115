import { existsSync } from 'node:fs';

/**
 * The folder of a path that a page has made up, with "/" on every system. Folders that are there keep their names; new
 * ones lose the given signs.
 */
export function folderFor(path: string, signs: RegExp): string {
  const [first = '', ...names] = path.replaceAll('\\', '/').split('/').slice(0, -1);
  return names.reduce((above, name) => {
    const folder = `${above}/${name}`;
    return existsSync(folder) ? folder : `${above}/${name.replace(signs, '')}`;
  }, first);
}
