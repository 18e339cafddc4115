// Where the browser keeps its files. Processes that run no host use this file, too.
// On a slow server, copying and removing a profile takes many seconds. Meanwhile the client must answer other computers that
// ask for the data folder. Otherwise they take it, and work on the same profile. So the client gets a turn after each file.
// `cp` of "node:fs/promises" takes several times as long, and `rm` gives the threads that work on files so much to do that
// the look at the claim has to wait, too.
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { basename, join, relative, resolve } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { checkClaim } from '../app/claim';
import { removalSync } from '../system/disk';

/** Folders that the browser can fill again. They may be deleted whenever it does not run. */
export const CACHES: readonly string[] = ['Cache', 'Code Cache'];

const nameIn = (userData: string): string => join(userData, 'browser');

/** Returns the link's target if the profile has moved. */
export function profileIn(userData: string): string {
  try {
    return resolve(userData, readlinkSync(nameIn(userData)));
  } catch {
    return nameIn(userData);
  }
}

/** Removes a profile, if there is one. */
async function removeProfile(profile: string): Promise<void> {
  // What a link leads to stays.
  const isFolder = lstatSync(profile, { throwIfNoEntry: false })?.isDirectory();
  for (const name of isFolder ? readdirSync(profile) : []) await removeProfile(join(profile, name));
  rmSync(profile, removalSync);
  await nextTurn();
}

async function copyFolder(from: string, to: string, isWanted: (name: string) => boolean): Promise<void> {
  mkdirSync(to, { recursive: true, mode: statSync(from).mode });
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    if (!isWanted(entry.name)) continue;
    const [source, target] = [from, to].map((folder) => join(folder, entry.name));
    if (entry.isDirectory()) await copyFolder(source, target, isWanted);
    else if (entry.isSymbolicLink()) symlinkSync(resolve(from, readlinkSync(source)), target);
    else cpSync(source, target);
    await nextTurn();
  }
}

/** Copies a profile without its locks, which name processes that have ended. */
async function copyProfile(from: string, to: string, isWanted: (name: string) => boolean = () => true): Promise<void> {
  try {
    await copyFolder(from, to, (name) => !name.startsWith('Singleton') && isWanted(name));
  } catch (error) {
    // Otherwise each further start would put another incomplete copy on a full disk.
    await removeProfile(to);
    throw error;
  }
}

const formerOf = (profile: string): string => `${profile}.former`;

/** Gives a profile its name back, if the client has ended while it replaced that profile by a copy. */
export function restoreProfile(profile: string): void {
  if (!existsSync(profile) && existsSync(formerOf(profile))) renameSync(formerOf(profile), profile);
}

/**
 * Replaces all files of the profile by copies. The browser of a sleeping computer still locks the old ones, and a new
 * browser would wait for them with an empty screen. After the network's loss, a server can keep such locks for good.
 * Returns false if that fails.
 */
export async function renewProfile(profile: string): Promise<boolean> {
  if (!existsSync(profile)) return true;
  const [fresh, former] = [`${profile}.new`, formerOf(profile)];
  try {
    for (const left of [fresh, former]) await removeProfile(left);
    await copyProfile(profile, fresh, (name) => !CACHES.includes(name));
    // If this computer has slept meanwhile, another one may use the profile now.
    checkClaim();
    renameSync(profile, former);
    renameSync(fresh, profile);
    await removeProfile(former);
    return true;
  } catch {
    // On a full disk, for example, the browser can still be lucky with the old files.
    restoreProfile(profile);
    return false;
  }
}

/**
 * Ubuntu's Chromium, a snap, may write in no hidden folder of the home folder. So the profile moves to the snap's own
 * folder and leaves a link, which other browsers can follow. Call this only while no browser uses the profile.
 */
export async function moveForSnap(userData: string): Promise<void> {
  const name = nameIn(userData);
  if (profileIn(userData) !== name) return;
  const folder = join(homedir(), 'snap/chromium/common');
  mkdirSync(folder, { recursive: true });
  // The name is new, since the profile of a client that was removed may still be there.
  const place = mkdtempSync(join(folder, 'client-'));
  const former = `${name}.moved`;
  // An earlier client has ended before it could make the link.
  if (existsSync(former) && !existsSync(name)) renameSync(former, name);
  if (existsSync(name)) {
    // The home folder can be on another disk.
    await copyProfile(name, place);
    await removeProfile(former);
    renameSync(name, former);
  }
  symlinkSync(place, name);
  await removeProfile(former);
}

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

/** Contains a folder for each installed app. */
export const appsIn = (profile: string): string => join(profile, 'Default/Web Applications/Manifest Resources');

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
