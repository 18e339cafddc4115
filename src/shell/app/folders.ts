import { existsSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { dirname, join, parse } from 'node:path';
import { fileURLToPath } from 'node:url';
import { registryTexts } from '../system/windows';
import type { FolderName, HostSettings } from '../types';

type Folders = Record<Exclude<FolderName, 'userData'>, string>;

/**
 * Returns the file that starts the client. That is not always the running program: Node.js may lie in a folder below
 * that file, or may not belong to the client at all.
 */
function executable({ name, programFolder = dirname(fileURLToPath(import.meta.url)) }: HostSettings): string {
  const runtime = parse(process.execPath);
  if (runtime.dir === programFolder) return process.execPath;
  const starter = dirname(runtime.dir) === programFolder ? runtime.name : name;
  return join(programFolder, process.platform === 'win32' ? `${starter}.cmd` : starter);
}

const DOWNLOADS = '{374DE290-123F-4565-9164-39C4925E467B}';

/** On Windows people and backup programs move these folders. The registry knows where they are. */
function personalFolders(home: string): Pick<Folders, 'desktop' | 'documents' | 'downloads'> {
  const { XDG_DESKTOP_DIR, XDG_DOCUMENTS_DIR, XDG_DOWNLOAD_DIR } = process.env;
  const moved =
    process.platform === 'win32'
      ? registryTexts('HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders')
      : new Map<string, string>();
  const place = (name: string, usual: string): string => {
    const path = moved.get(name);
    return path && existsSync(path) ? path : join(home, usual);
  };
  return {
    desktop: XDG_DESKTOP_DIR || place('Desktop', 'Desktop'),
    documents: XDG_DOCUMENTS_DIR || place('Personal', 'Documents'),
    downloads: XDG_DOWNLOAD_DIR || place(DOWNLOADS, 'Downloads'),
  };
}

/** Returns the system's standard folders, or folders below the data folder if the client has one. */
export function standardFolders(settings: HostSettings): Folders {
  const { dataDir } = settings;
  const exe = executable(settings);
  const resources = dirname(process.argv[1] ?? exe);
  if (dataDir) {
    const below = (name: string): string => join(dataDir, name);
    return {
      home: dataDir,
      appData: below('appData'),
      temp: below('temp'),
      desktop: below('desktop'),
      documents: below('documents'),
      downloads: below('downloads'),
      exe,
      resources,
    };
  }
  const home = homedir();
  const appData =
    process.platform === 'win32'
      ? process.env.APPDATA || join(home, 'AppData', 'Roaming')
      : process.platform === 'darwin'
        ? join(home, 'Library', 'Application Support')
        : process.env.XDG_CONFIG_HOME || join(home, '.config');
  return {
    home,
    appData,
    temp: tmpdir(),
    ...personalFolders(home),
    exe,
    resources,
  };
}
