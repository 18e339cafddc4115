// The folder of front-end module packages: MODULE/HASH holds one unpacked version, MODULE.tar the last package.
import { open, readdir, readFile, stat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { writeWhole } from '../writeWhole';

export interface ModuleVersion {
  hash: string;
  /** Full paths of its pages. A version without pages is useless. */
  pages: string[];
}

const notModules = /\.(?:tar|json|txt)$|temp|\.DS_Store/;

/** Names come from a service and become parts of paths. They must not lead elsewhere: Windows reads ".. " as "..". */
export const isPlainName = (name: unknown): name is string =>
  typeof name === 'string' && /^[^/\\:\0]+$/.test(name) && !/^[. ]+$/.test(name);

async function filterLocalPath(dest: string, name: string, hash: string): Promise<string[]> {
  const entries = await readdir(join(dest, name, hash)).catch(() => []);
  return entries.filter((entry) => entry.includes('.html')).map((entry) => `${dest}/${name}/${hash}/${entry}`);
}

/** Returns the size of each file below a folder. The names have slashes on every system. */
async function sizesIn(folder: string): Promise<Record<string, number>> {
  const entries = await readdir(folder, { withFileTypes: true, recursive: true });
  const paths = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  const sizes = await Promise.all(
    paths.map(async (path) => [relative(folder, path).split(sep).join('/'), (await stat(path)).size] as const),
  );
  return Object.fromEntries(sizes);
}

/** In each version's folder, this file lists the sizes of all others. The build writes it for the shipped version. */
const LIST = '.files.json';

export const writeList = async (version: string): Promise<void> =>
  writeWhole(join(version, LIST), JSON.stringify(await sizesIn(version)));

/** How much of a file is read to find out whether it holds anything. */
const BEGINNING_BYTES = 4096;

async function isBlank(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { bytesRead, buffer } = await file.read(Buffer.alloc(BEGINNING_BYTES));
    return bytesRead > 0 && buffer.every((byte) => byte === 0);
  } finally {
    await file.close();
  }
}

/**
 * Returns whether all files of a version are there with their sizes and contents. After a power cut they may be empty, or
 * hold only zeros. Older clients wrote no list, and did not flush the files either, so a version without a list is not
 * whole.
 */
export async function isWhole(version: string): Promise<boolean> {
  try {
    const listed = Object.entries(JSON.parse(await readFile(join(version, LIST), 'utf8')) as Record<string, number>);
    const found = await sizesIn(version);
    if (!listed.every(([name, size]) => found[name] === size)) return false;
    for (const [name] of listed) if (await isBlank(join(version, name))) return false;
    return true;
  } catch {
    return false;
  }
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

/** Returns the paths of everything that has not changed for long, but only if the whole folder has grown large. */
export async function oldModules(dest: string): Promise<string[]> {
  const entries = await readdir(dest);
  const sizes = Object.values(await sizesIn(dest));
  if (sizes.reduce((sum, size) => sum + size, 0) <= MAX_SIZE) return [];
  const old: string[] = [];
  for (const entry of entries) {
    const path = join(dest, entry);
    const age = Math.floor((Date.now() - (await stat(path)).mtimeMs) / DAY);
    if (age > EXPIRE) old.push(path);
  }
  return old;
}
