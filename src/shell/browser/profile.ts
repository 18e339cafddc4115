// Where the browser keeps its files. Processes that run no host use this file, too.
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

/** Returns all partitions below a folder, at any depth: the name of an app's folder may contain slashes. */
const partitionsBelow = (folder: string): string[] =>
  foldersIn(folder).flatMap((inner) => [inner, ...(isPartition(inner) ? [] : partitionsBelow(inner))]);

const isPartition = (folder: string): boolean => /^(def|[\dA-F]{12})$/.test(basename(folder));

/** For a profile in the system's folder for settings the browser has another one in the folder for caches. */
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

/** The folders that may contain a "Cache" and a "Code Cache": the browser's own, and those of the client's pages. */
export const cacheHolders = (profile: string): string[] =>
  [profile, ...twinsOf(profile)]
    .map((root) => join(root, 'Default'))
    .flatMap((own) => [own, ...partitionsBelow(join(own, 'Storage/ext'))]);
