// Where the browser keeps what. Processes without a host read this too.
import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { basename, join, relative } from 'node:path';

export const profileIn = (userData: string): string => join(userData, 'browser');

const foldersIn = (folder: string): string[] =>
  existsSync(folder)
    ? readdirSync(folder, { withFileTypes: true })
        .filter((entry) => entry.isDirectory())
        .map(({ name }) => join(folder, name))
    : [];

/** The name of an app's folder may hold slashes: its partitions lie at any depth. */
const partitionsBelow = (folder: string): string[] =>
  foldersIn(folder).flatMap((inner) => [inner, ...(isPartition(inner) ? [] : partitionsBelow(inner))]);

const isPartition = (folder: string): boolean => /^(def|[\dA-F]{12})$/.test(basename(folder));

/** A profile among the system's settings has a twin among the system's caches. */
function twinsOf(profile: string): string[] {
  if (process.platform === 'win32') return [];
  const { XDG_CONFIG_HOME, XDG_CACHE_HOME } = process.env;
  const [settings, caches] =
    process.platform === 'darwin'
      ? [join(homedir(), 'Library/Application Support'), join(homedir(), 'Library/Caches')]
      : [XDG_CONFIG_HOME || join(homedir(), '.config'), XDG_CACHE_HOME || join(homedir(), '.cache')];
  const way = relative(settings, profile);
  return way.startsWith('..') ? [] : [join(caches, way)];
}

/** The folders that may hold a "Cache" and a "Code Cache": the browser's own, and those of the client's pages. */
export const cacheHolders = (profile: string): string[] =>
  [profile, ...twinsOf(profile)]
    .map((root) => join(root, 'Default'))
    .flatMap((own) => [own, ...partitionsBelow(join(own, 'Storage/ext'))]);
