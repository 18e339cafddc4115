import { homedir, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { FolderName, HostSettings } from '../types';

type Folders = Record<Exclude<FolderName, 'userData'>, string>;

/** A runtime that the client only borrows is not its executable: the client's name in its own folder stands for one. */
function executable({ name, programFolder = dirname(fileURLToPath(import.meta.url)) }: HostSettings): string {
  return dirname(process.execPath) === programFolder ? process.execPath : join(programFolder, name);
}

/** The system's standard folders; all of them below the data folder when one is given. */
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
      ? (process.env.APPDATA ?? join(home, 'AppData', 'Roaming'))
      : process.platform === 'darwin'
        ? join(home, 'Library', 'Application Support')
        : (process.env.XDG_CONFIG_HOME ?? join(home, '.config'));
  return {
    home,
    appData,
    temp: tmpdir(),
    desktop: process.env.XDG_DESKTOP_DIR ?? join(home, 'Desktop'),
    documents: process.env.XDG_DOCUMENTS_DIR ?? join(home, 'Documents'),
    downloads: process.env.XDG_DOWNLOAD_DIR ?? join(home, 'Downloads'),
    exe,
    resources,
  };
}
