import { unlink } from 'node:fs/promises';
import { join, normalize } from 'node:path';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import { APPInitLog } from '@/logger';
import { errorJson } from '@/utils/errors';

/** Where an upgrade notes its installer, which the next start removes. */
const INSTALLER_KEY = 'upDateExeName';

/** Where pages of the first generation put the installer that they fetch. */
const fetchedByPage = (): string => `${host.app.path('downloads')}/${runtimeConfig.appName}Update.exe`;

export function noteInstaller(): string {
  const path = fetchedByPage();
  localData.set(INSTALLER_KEY, path);
  return path;
}

/** The installer of the upgrade that brought this version has done its work. */
export async function removeInstaller(): Promise<void> {
  const file = localData.get(INSTALLER_KEY);
  if (!file) return;
  // Pages can write the store: nothing but an installer is removed on its word.
  const outcome = isInstaller(file) ? await unlink(file).then(() => 'done', errorJson) : 'no installer';
  APPInitLog.info('删除上次下载的更新包', file, outcome);
  localData.del(INSTALLER_KEY);
}

function isInstaller(file: unknown): file is string {
  const known = [fetchedByPage(), join(APP_USER_DATA_PATH, 'Update1.exe'), join(APP_USER_DATA_PATH, 'lastapp.dmg')];
  return typeof file === 'string' && known.map(normalize).includes(normalize(file));
}
