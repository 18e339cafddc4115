import { execFileSync } from 'node:child_process';
import { accessSync, constants, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';
import { registryTexts } from '../system/windows';
import { HANGS_AFTER_MS } from './patience';

/** The oldest version that works. Version 150 never finishes the installation of the windows' document. */
const OLDEST_BROWSER = 156;

/** The message is for the person who starts the client, and says what to do. */
export class NoBrowser extends Error {}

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

const ofWindows = [
  ['chrome.exe', 'Google\\Chrome\\Application'],
  ['msedge.exe', 'Microsoft\\Edge\\Application'],
  ['chrome.exe', 'Chromium\\Application'],
];

/** Program folders for all accounts, as 32-bit and 64-bit programs see them, and for this account alone. */
const windowsFolders = ['ProgramFiles', 'ProgramW6432', 'ProgramFiles(x86)', 'LOCALAPPDATA'];

const APP_PATHS = 'Software\\Microsoft\\Windows\\CurrentVersion\\App Paths';

/** Places where browsers lie, the likeliest first. The registry knows browsers that were installed elsewhere. */
function* places(): Iterable<string> {
  if (process.platform === 'win32') {
    const roots = windowsFolders.flatMap((name) => process.env[name] ?? []);
    for (const [program, folder] of ofWindows) for (const root of roots) yield join(root, folder, program);
    for (const program of ['chrome.exe', 'msedge.exe']) {
      for (const hive of ['HKCU', 'HKLM']) {
        const [path = ''] = registryTexts(`${hive}\\${APP_PATHS}\\${program}`, 'unnamed').values();
        yield path.replaceAll('"', '');
      }
    }
    return;
  }
  yield* inPath(['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']);
  yield* inPath(['microsoft-edge', 'microsoft-edge-stable', 'brave-browser']);
  if (process.platform !== 'darwin') return;
  yield '/Applications/Chromium.app/Contents/MacOS/Chromium';
  yield '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';
}

/** Reads a Windows program's version from its file. A browser there would open a window if it were asked. */
export function versionInside(program: Buffer): string | undefined {
  // These bytes begin the record: its mark, and the version of its format.
  const at = program.indexOf(Buffer.from('bd04effe00000100', 'hex'));
  if (at < 0 || at + 16 > program.length) return undefined;
  // The version is in two 32-bit words with two parts each, the higher part last.
  return [10, 8, 14, 12].map((offset) => program.readUInt16LE(at + offset)).join('.');
}

function askVersion(path: string): string | undefined {
  const known = process.platform === 'win32' ? versionInside(readFileSync(path)) : undefined;
  if (known) return known;
  try {
    const answer = execFileSync(path, ['--version'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: HANGS_AFTER_MS,
    });
    return /\b\d+(?:\.\d+){3}\b/.exec(answer)?.[0];
  } catch {
    // The program prints no version, or does not end: it is no Chromium.
    return undefined;
  }
}

/** Versions by the browser's file, its time and its size, since some browsers are needed again and again. */
const told = new Map<string, string>();

/** Returns "156.0.8078.73", for example, and keeps it in `noteFile` until the browser changes. */
export function browserVersion(path: string, noteFile?: string): string {
  const file = realpathSync(path);
  const { mtimeMs, size } = statSync(file);
  const stamp = `${file} ${mtimeMs} ${size}`;
  try {
    const note = JSON.parse(readFileSync(noteFile ?? '', 'utf8')) as { stamp: string; version: string };
    if (note.stamp === stamp) return note.version;
  } catch {
    // No note yet.
  }
  const version = told.get(stamp) ?? askVersion(path);
  if (!version) throw new NoBrowser(`"${path}" is no Chromium: name an installed one in CLIENT_BROWSER.`);
  told.set(stamp, version);
  try {
    if (noteFile) writeFileSync(noteFile, JSON.stringify({ stamp, version }));
  } catch {
    // On a full disk the next start asks again.
  }
  return version;
}

function checkAge(path: string, noteFile?: string): void {
  if (Number.parseInt(browserVersion(path, noteFile)) >= OLDEST_BROWSER) return;
  throw new NoBrowser(`"${path}" is too old to show the client: install Chromium ${OLDEST_BROWSER} or newer.`);
}

/** Returns the browser that the setting names, or else the first one on this machine that can show the client. */
export function findBrowser(setting?: string, noteFile?: string): string {
  if (setting) {
    const named = (isAbsolute(setting) ? [setting] : inPath([setting])).find(isProgram);
    if (!named) throw new NoBrowser(`No browser at "${setting}": name an installed Chromium in CLIENT_BROWSER.`);
    checkAge(named, noteFile);
    return named;
  }
  let unfit: NoBrowser | undefined;
  for (const path of places()) {
    if (!isProgram(path)) continue;
    try {
      checkAge(path, noteFile);
      return path;
    } catch (error) {
      if (!(error instanceof NoBrowser)) throw error;
      unfit ??= error;
    }
  }
  if (unfit) throw unfit;
  const which =
    process.platform === 'linux' ? 'it (Debian: "apt-get install chromium")' : 'Google Chrome or Microsoft Edge';
  throw new NoBrowser(`No Chromium found: install ${which} or name one in CLIENT_BROWSER.`);
}
