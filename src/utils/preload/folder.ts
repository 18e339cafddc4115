// The folder of front-end module packages: MODULE/HASH holds one unpacked version, MODULE.tar the last package.
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

export interface ModuleVersion {
  hash: string;
  /** Full paths of its pages. A version without pages is useless. */
  pages: string[];
}

const notModules = /\.(?:tar|json|txt)$|temp|\.DS_Store/;

/** Names come from a service and become parts of paths. They must not lead elsewhere: Windows reads ".. " as "..". */
export const isPlainName = (name: unknown): name is string =>
  typeof name === 'string' && /^[^/\\:\0]+$/.test(name) && !/^[. ]+$/.test(name);

export async function filterLocalPath(dest: string, name: string, hash: string): Promise<string[]> {
  const entries = await readdir(join(dest, name, hash)).catch(() => []);
  return entries.filter((entry) => entry.includes('.html')).map((entry) => `${dest}/${name}/${hash}/${entry}`);
}

/** A module's versions, the oldest first. */
async function versionsOf(dest: string, name: string): Promise<ModuleVersion[]> {
  const hashes = (await readdir(join(dest, name)).catch(() => [])).filter((entry) => !entry.endsWith('.DS_Store'));
  const versions = await Promise.all(
    hashes.map(async (hash) => {
      const [pages, found] = await Promise.all([
        filterLocalPath(dest, name, hash),
        stat(join(dest, name, hash)).catch(() => null),
      ]);
      return { hash, pages, time: found?.mtimeMs ?? 0 };
    }),
  );
  return versions.sort((one, other) => one.time - other.time);
}

export async function readModules(dest: string): Promise<Map<string, ModuleVersion[]>> {
  const names = (await readdir(dest)).filter((entry) => !notModules.test(entry));
  return new Map(await Promise.all(names.map(async (name) => [name, await versionsOf(dest, name)] as const)));
}

const MAX_SIZE = 200 * 1024 * 1024;
const DAY = 86_400_000;
/** Days. */
const EXPIRE = 14;

async function sizeOf(path: string): Promise<number> {
  const entries = await readdir(path, { withFileTypes: true, recursive: true });
  const files = entries.filter((entry) => entry.isFile());
  const sizes = await Promise.all(files.map((file) => stat(join(file.parentPath, file.name))));
  return sizes.reduce((sum, { size }) => sum + size, 0);
}

/** Returns the paths of everything that has not changed for long, but only if the whole folder has grown large. */
export async function oldModules(dest: string): Promise<string[]> {
  const entries = await readdir(dest);
  if ((await sizeOf(dest)) <= MAX_SIZE) return [];
  const old: string[] = [];
  for (const entry of entries) {
    const path = join(dest, entry);
    const age = Math.floor((Date.now() - (await stat(path)).mtimeMs) / DAY);
    if (age > EXPIRE) old.push(path);
  }
  return old;
}
