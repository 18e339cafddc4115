import { execFileSync } from 'node:child_process';
import { accessSync, constants, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, isAbsolute, join } from 'node:path';

const names = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
  'brave-browser',
];
const otherPlaces: Partial<Record<NodeJS.Platform, string[]>> = {
  darwin: [
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  ],
  win32: [
    'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
    'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
};

/** Said to the person who starts the client; it names what to do. */
export class NoBrowser extends Error {}

const isProgram = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
};

export function findBrowser(setting?: string): string {
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean);
  const inPath = (name: string): string[] => folders.map((folder) => join(folder, name));
  if (setting) {
    const path = (isAbsolute(setting) ? [setting] : inPath(setting)).find(isProgram);
    if (path) return path;
    throw new NoBrowser(`No browser at "${setting}": name an installed Chromium in the setting "browser".`);
  }
  const path = [...names.flatMap(inPath), ...(otherPlaces[process.platform] ?? [])].find(isProgram);
  if (path) return path;
  throw new NoBrowser('No Chromium found: install it (Debian: "apt-get install chromium") or name one in "browser".');
}

/** "156.0.8078.73". Asked of the browser once and kept in `noteFile` until the browser changes. */
export function browserVersion(path: string, noteFile: string): string {
  const file = realpathSync(path);
  const { mtimeMs, size } = statSync(file);
  const stamp = `${file} ${mtimeMs} ${size}`;
  try {
    const note = JSON.parse(readFileSync(noteFile, 'utf8')) as { stamp: string; version: string };
    if (note.stamp === stamp) return note.version;
  } catch {
    // No note yet.
  }
  let answer = '';
  try {
    answer = execFileSync(path, ['--version'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 10_000,
    });
  } catch {
    // It says nothing, or does not end: no Chromium.
  }
  const version = /\b\d+(?:\.\d+){3}\b/.exec(answer)?.[0];
  if (!version) throw new NoBrowser(`"${path}" is no Chromium: name an installed one in the setting "browser".`);
  try {
    writeFileSync(noteFile, JSON.stringify({ stamp, version }));
  } catch {
    // On a full disk the next start asks again.
  }
  return version;
}
