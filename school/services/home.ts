// The school's main site: the home application, online and as a package that clients keep on disk.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { hosts } from '../names';
import { announcement, MODULE_PREFIX, moduleFile, type ModulePackage, packageArchive } from './modulePackages';
import type { Route } from './route';

const name = 'velk-win-page';
const BUILT = `dist/client/preload/${name}`;
const base = `${MODULE_PREFIX}/${name}/`;

let last: ModulePackage | undefined;

/** Returns the latest build. */
async function built(): Promise<ModulePackage> {
  const { hash, files } = JSON.parse(await readFile(`${BUILT}.json`, 'utf8')) as { hash: string; files: string[] };
  if (last?.hash === hash) return last;
  const read = files.map(async (file) => [file, await readFile(join(BUILT, hash, file))] as const);
  return (last = { name, hash, files: Object.fromEntries(await Promise.all(read)) });
}

export const home: readonly Route[] = [
  { host: hosts.www, method: 'GET', path: /^\/(home)?$/, answer: async () => moduleFile(await built(), 'index.html') },
  {
    host: hosts.www,
    method: 'GET',
    path: new RegExp(`^${base}`),
    answer: async ({ path }) => moduleFile(await built(), path.slice(base.length)),
  },
  { host: hosts.api, method: 'GET', path: '/talvik/modules', answer: async () => announcement([await built()]) },
  {
    host: hosts.static,
    method: 'GET',
    path: new RegExp(`^/talvik/packages/${name}-\\w+\\.tar$`),
    answer: async () => ({ body: packageArchive(await built()) }),
  },
];
