import { basename, dirname } from 'node:path';
import { fileURLToPath } from 'node:url';

/** Finds the nearest folder "src" above a file. Bundles lie at other depths than their sources, but also below it. */
export function sourceFolderOf(file: string): string {
  for (let folder = dirname(file); folder !== dirname(folder); folder = dirname(folder)) {
    if (basename(folder) === 'src') return folder;
  }
  throw new Error(`No folder "src" above ${file}`);
}

/** Whether the client runs from its core package folder and not from an installation. */
export const isCoreLayout = process.env.KRV_CONFIG_MODE === 'core';

export const CODE_SRC_PATH = sourceFolderOf(fileURLToPath(import.meta.url));

/** Returns the core package folder, or without the core layout the application folder two levels above it. */
export function projectFolderOf(sourceFolder: string, coreLayout: boolean): string {
  const coreFolder = dirname(sourceFolder);
  return coreLayout ? coreFolder : dirname(dirname(coreFolder));
}

export const PROJECT_PATH = projectFolderOf(CODE_SRC_PATH, isCoreLayout);

/** Returns the folder of the client's program. An installation has the application folder in it as "resources/app". */
export function programFolderOf(projectFolder: string, coreLayout: boolean): string {
  const isInstalled = !coreLayout && /[\\/]resources[\\/]app$/i.test(projectFolder);
  return isInstalled ? dirname(dirname(projectFolder)) : projectFolder;
}
