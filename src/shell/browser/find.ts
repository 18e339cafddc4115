import { execFileSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync, realpathSync, statSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';
import { registryTexts } from '../system/windows';
import { type Facts, type FoundBrowser, LastBrowser, type StampedBrowser } from './lastBrowser';
import { HANGS_AFTER_MS } from './patience';
import { askAdministrator, policiesAgainst, type Policy } from './policies';

/** The oldest version with which anybody has tried the client. */
export const OLDEST_BROWSER = 150;

/** Names the Linux distribution. */
const SYSTEM = '/etc/os-release';

/** The message is for the person who starts the client, and says what to do. */
export class NoBrowser extends Error {}

/** The person can help by installing a browser. */
export class BrowserNeeded extends NoBrowser {}

const isProgram = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
};

const inPath = (names: readonly string[]): string[] => {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  return names.flatMap((name) => folders.map((folder) => join(folder, name)));
};

/** Edge comes last, because nobody has tried the client in it yet. */
const ofWindows = [
  { program: 'chrome.exe', folders: ['Google\\Chrome\\Application', 'Chromium\\Application'] },
  { program: 'msedge.exe', folders: ['Microsoft\\Edge\\Application'] },
];

/** Program folders for all accounts, as 32-bit and 64-bit programs see them, and for this account alone. */
const windowsFolders = ['ProgramFiles', 'ProgramW6432', 'ProgramFiles(x86)', 'LOCALAPPDATA'];

const APP_PATHS = 'Software\\Microsoft\\Windows\\CurrentVersion\\App Paths';

/** Places where browsers lie, the likeliest first. The registry knows browsers that were installed elsewhere. */
function* places(): Iterable<string> {
  if (process.platform === 'win32') {
    const roots = windowsFolders.flatMap((name) => process.env[name] || []);
    for (const { program, folders } of ofWindows) {
      for (const folder of folders) for (const root of roots) yield join(root, folder, program);
      for (const hive of ['HKCU', 'HKLM']) {
        const [path = ''] = registryTexts(`${hive}\\${APP_PATHS}\\${program}`, 'unnamed').values();
        yield path.replaceAll('"', '');
      }
    }
    return;
  }
  yield* inPath(['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']);
  if (process.platform === 'darwin') {
    yield '/Applications/Chromium.app/Contents/MacOS/Chromium';
    yield '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';
  }
  yield* inPath(['brave-browser', 'microsoft-edge', 'microsoft-edge-stable']);
}

const PRODUCT = Buffer.from('ProductName\0', 'utf16le');

/** Reads the facts from the file of a Windows program. A browser there would open a window if it were asked. */
export function factsInside(program: Buffer): Facts | undefined {
  // These bytes begin the record: its mark, and the version of its format.
  const at = program.indexOf(Buffer.from('bd04effe00000100', 'hex'));
  if (at < 0 || at + 16 > program.length) return undefined;
  // The version is in two 32-bit words with two parts each, the higher part last.
  const version = [10, 8, 14, 12].map((offset) => program.readUInt16LE(at + offset)).join('.');
  const named = program.indexOf(PRODUCT, at);
  const from = named + PRODUCT.length;
  // Zeros may stand before the name, and always end it.
  const [name = ''] = named < 0 ? [] : (/[^\0]+/.exec(program.toString('utf16le', from, from + 100)) ?? []);
  return { name, version, isSnap: false };
}

function ask(path: string): Facts | undefined {
  const known = /\.exe$/i.test(path) ? factsInside(readFileSync(path)) : undefined;
  if (known) return known;
  try {
    const answer = execFileSync(path, ['--version'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: HANGS_AFTER_MS,
    });
    const [, name, version, rest] = /^(.*?) ?\b(\d+(?:\.\d+){3})\b(.*)/m.exec(answer) ?? [];
    return version ? { name, version, isSnap: /\bsnap\b/.test(rest) } : undefined;
  } catch {
    // The program prints no version, or does not end: it is no Chromium.
    return undefined;
  }
}

/** Facts by the browser's file, its time and its size, since some browsers are needed again and again. */
const told = new Map<string, Facts>();

/** Returns what is known about a browser. Fails if it is none, or too old to show the client. */
export function examine(path: string, last?: StampedBrowser): StampedBrowser {
  const file = realpathSync(path);
  const { mtimeMs, size } = statSync(file);
  const stamp = `${file} ${mtimeMs} ${size}`;
  // All snaps are started by the same file, so that an update does not change it. Earlier notes do not tell whether the
  // browser is one.
  const isKnown = last?.path === path && last.stamp === stamp && last.isSnap === false;
  const facts = isKnown ? last : (told.get(stamp) ?? ask(path));
  if (!facts) throw new BrowserNeeded(`"${path}" is no Chromium: name an installed one in CLIENT_BROWSER.`);
  const { name, version, isSnap } = facts;
  told.set(stamp, { name, version, isSnap });
  if (Number.parseInt(version) < OLDEST_BROWSER)
    throw new BrowserNeeded(`"${path}" is too old to show the client: install Chromium ${OLDEST_BROWSER} or newer.`);
  return { path, name, version, isSnap, stamp };
}

function named(setting: string): string {
  const path = (isAbsolute(setting) ? [setting] : inPath([setting])).find(isProgram);
  if (path) return path;
  throw new BrowserNeeded(`No browser at "${setting}": name an installed Chromium in CLIENT_BROWSER.`);
}

/** A profile belongs to the browser that has made it, so the browser of the last start comes first. */
function* candidates({ browser, refusing }: LastBrowser): Iterable<string> {
  if (browser && !refusing.includes(browser.path)) yield browser.path;
  for (const path of places()) if (!refusing.includes(path)) yield path;
  // Their policies may have changed.
  yield* refusing;
}

/**
 * Notes that the browser of this start refuses the client. That happens if the browser gets its policies from a server.
 * Returns the error for the person.
 */
export function noteRefusal(last: LastBrowser, policy: Policy): NoBrowser {
  last.judge('refuses');
  return new NoBrowser(askAdministrator([policy], last.browser?.name));
}

/** Ubuntu's package "chromium" only brings the snap. Systems that are made from Ubuntu often have a real one. */
export const isUbuntu = (system = existsSync(SYSTEM) ? readFileSync(SYSTEM, 'utf8') : ''): boolean =>
  /^ID=["']?ubuntu["']?$/m.test(system);

/** Whether the system's package "chromium" would help. What a policy forbids stays forbidden after an installation. */
export const isPackageUseful = (): boolean => !isUbuntu() && policiesAgainst('Chromium').length === 0;

/**
 * Returns the browser that the setting names, or else the first one on this machine that can show the client. It is
 * noted in `noteFile`, and stays the first one as long as it is there. Only a snap gives way to any other, which can use
 * its profile.
 */
export function findBrowser(setting?: string, noteFile?: string): FoundBrowser {
  const last = new LastBrowser(noteFile);
  let unfit: NoBrowser | undefined;
  let snap: StampedBrowser | undefined;
  for (const path of setting ? [named(setting)] : candidates(last)) {
    if (!isProgram(path)) continue;
    try {
      const found = examine(path, last.browser);
      const policies = policiesAgainst(found.name);
      if (policies.length > 0) throw new NoBrowser(askAdministrator(policies, found.name));
      if (found.isSnap && !setting) {
        snap ??= found;
        continue;
      }
      last.replace(found);
      return found;
    } catch (error) {
      if (!(error instanceof NoBrowser)) throw error;
      unfit ??= error;
    }
  }
  if (snap) {
    last.replace(snap);
    return snap;
  }
  if (unfit) throw unfit;
  const hasPackage = process.platform === 'linux' && isPackageUseful();
  const which = hasPackage ? 'it (Debian: "apt-get install chromium")' : 'Google Chrome';
  throw new BrowserNeeded(`No Chromium found: install ${which} or name one in CLIENT_BROWSER.`);
}
