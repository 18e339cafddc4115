import { execFileSync } from 'node:child_process';
import { accessSync, constants, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';
import { isEqual } from 'lodash-es';
import { registryTexts } from '../system/windows';
import { HANGS_AFTER_MS } from './patience';
import { askAdministrator, policiesAgainst, type Policy } from './policies';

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
    const roots = windowsFolders.flatMap((name) => process.env[name] ?? []);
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

/** What a browser says about itself, such as "Google Chrome" and "156.0.8078.73". */
interface Facts {
  name: string;
  version: string;
}

export interface FoundBrowser extends Facts {
  path: string;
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
  return { name, version };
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
    const [, name, version] = /^(.*?) ?\b(\d+(?:\.\d+){3})\b/m.exec(answer) ?? [];
    return version ? { name, version } : undefined;
  } catch {
    // The program prints no version, or does not end: it is no Chromium.
    return undefined;
  }
}

/** Facts by the browser's file, its time and its size, since some browsers are needed again and again. */
const told = new Map<string, Facts>();

/** The browser of the last start. */
interface Note extends FoundBrowser {
  /** Changes with the browser. */
  stamp: string;
  /** Paths of browsers that have refused the client, though it knew of no policy against that, or did not start. */
  refusing?: string[];
  /** Whether the last start of this browser has failed. */
  hasFailed?: boolean;
}

/** How a start of the browser has ended. "refuses" is certain, but "fails" may have any reason, such as a busy machine. */
type Verdict = 'works' | 'fails' | 'refuses';

function readNote(file = ''): Note | undefined {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Note;
  } catch {
    return undefined;
  }
}

function keepNote(file: string, note: Note): void {
  try {
    writeFileSync(file, JSON.stringify(note));
  } catch {
    // On a full disk the next start asks again.
  }
}

/** Returns what is known about a browser. Fails if it is none, or too old to show the client. */
export function examine(path: string, last?: Note): Note {
  const file = realpathSync(path);
  const { mtimeMs, size } = statSync(file);
  const stamp = `${file} ${mtimeMs} ${size}`;
  const facts = last?.path === path && last.stamp === stamp ? last : (told.get(stamp) ?? ask(path));
  if (!facts) throw new NoBrowser(`"${path}" is no Chromium: name an installed one in CLIENT_BROWSER.`);
  const { name, version } = facts;
  told.set(stamp, { name, version });
  if (Number.parseInt(version) < OLDEST_BROWSER)
    throw new NoBrowser(`"${path}" is too old to show the client: install Chromium ${OLDEST_BROWSER} or newer.`);
  return { path, name, version, stamp };
}

function named(setting: string): string {
  const path = (isAbsolute(setting) ? [setting] : inPath([setting])).find(isProgram);
  if (path) return path;
  throw new NoBrowser(`No browser at "${setting}": name an installed Chromium in CLIENT_BROWSER.`);
}

/** A profile belongs to the browser that has made it, so the browser of the last start comes first. */
function* candidates({ path: former, refusing = [] }: Partial<Note> = {}): Iterable<string> {
  if (former && !refusing.includes(former)) yield former;
  for (const path of places()) if (!refusing.includes(path)) yield path;
  // Their policies may have changed.
  yield* refusing;
}

/**
 * Notes how this start has ended. After a refusal, or a second failure in a row, the next start prefers any other browser.
 * Returns the browser's name.
 */
export function judge(noteFile: string, verdict: Verdict): string | undefined {
  const note = readNote(noteFile);
  if (!note) return undefined;
  const { path, refusing = [], hasFailed = false } = note;
  const isOut = verdict === 'refuses' || (verdict === 'fails' && (hasFailed || refusing.includes(path)));
  const others = refusing.filter((one) => one !== path);
  const judged = { ...note, refusing: isOut ? [...others, path] : others, hasFailed: verdict === 'fails' };
  if (!isEqual(judged, { ...note, refusing, hasFailed })) keepNote(noteFile, judged);
  return note.name;
}

/**
 * Notes that the browser of this start refuses the client. That happens if the browser gets its policies from a server.
 * Returns the error for the person.
 */
export const refusal = (noteFile: string, policy: Policy): NoBrowser =>
  new NoBrowser(askAdministrator([policy], judge(noteFile, 'refuses')));

/**
 * Returns the browser that the setting names, or else the first one on this machine that can show the client. It is
 * noted in `noteFile`, and stays the first one as long as it is there.
 */
export function findBrowser(setting?: string, noteFile?: string): FoundBrowser {
  const last = readNote(noteFile);
  let unfit: NoBrowser | undefined;
  for (const path of setting ? [named(setting)] : candidates(last)) {
    if (!isProgram(path)) continue;
    try {
      const found = examine(path, last);
      const policies = policiesAgainst(found.name);
      if (policies.length > 0) throw new NoBrowser(askAdministrator(policies, found.name));
      if (noteFile && (found.path !== last?.path || found.stamp !== last.stamp))
        keepNote(noteFile, { ...found, refusing: last?.refusing });
      return found;
    } catch (error) {
      if (!(error instanceof NoBrowser)) throw error;
      unfit ??= error;
    }
  }
  if (unfit) throw unfit;
  const which = process.platform === 'linux' ? 'it (Debian: "apt-get install chromium")' : 'Google Chrome';
  throw new NoBrowser(`No Chromium found: install ${which} or name one in CLIENT_BROWSER.`);
}
