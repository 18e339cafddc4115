// The one way by which an installer comes to run, whoever has fetched it.
import { execFile } from 'node:child_process';
import { X509Certificate } from 'node:crypto';
import { copyFile, mkdir, mkdtemp } from 'node:fs/promises';
import { basename, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { remove } from '@/common/system/file/entries';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import { removeFile } from '@/shell/system/disk';
import { APPInitLog, AppUpgradeLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';

/** Where an upgrade notes its installer, which the next start removes. */
const INSTALLER_KEY = 'upDateExeName';

/** Where the client's own upgrade puts it. */
export const fetchedByClient = join(APP_USER_DATA_PATH, isMac ? 'lastapp.dmg' : 'Update1.exe');

/** Where pages of the first generation put the installer that they fetch. */
const fetchedByPage = (): string => `${host.app.path('downloads')}/${runtimeConfig.appName}Update.exe`;

/** The one file, beside those in folders of its own, that a page may have written. */
export const isPagesInstaller = (path?: string): path is string =>
  path !== undefined && normalize(path) === normalize(fetchedByPage());

const CHECKED = join(APP_USER_DATA_PATH, 'checkedInstaller');

export function noteInstaller(path = fetchedByPage()): string {
  localData.set(INSTALLER_KEY, path);
  return path;
}

/** Pages can write the store: nothing but an installer is opened or removed on its word. */
const isInstaller = (file: unknown): file is string =>
  typeof file === 'string' && [fetchedByPage(), fetchedByClient].map(normalize).includes(normalize(file));

/** Where no installer can ever run, an upgrade counts as none: a forced one would lock the pupil out for good. */
export const canInstall = (): boolean =>
  host.system.canInstall() && (runtimeConfig.installerPublishers ?? []).length > 0;

/** Throws unless the file is signed by one of the publishers that the runtime file names. */
export async function checkSignature(file: string): Promise<void> {
  const publishers = (runtimeConfig.installerPublishers ?? []).map((pem) => new X509Certificate(pem));
  if (publishers.length === 0) throw new Error('no publisher is set');
  if (isMac) {
    const leaves = publishers.map(({ fingerprint }) => `certificate leaf = H"${fingerprint.replaceAll(':', '')}"`);
    await promisify(execFile)('/usr/bin/codesign', ['--verify', '--strict', `-R=${leaves.join(' or ')}`, file]);
    return;
  }
  const { checkAuthenticode } = await import('./authenticode');
  const keys = publishers.map(({ publicKey }) => publicKey);
  await checkAuthenticode(file, keys);
}

/**
 * Answers the path of a copy that has passed the check, the only thing that may be opened: others know where the file
 * itself lies and may still write to it. A file that fails is deleted.
 */
export async function checkedInstaller(file: string): Promise<string> {
  await mkdir(CHECKED, { recursive: true, mode: 0o700 });
  const folder = await mkdtemp(join(CHECKED, 'for-'));
  const copy = join(folder, basename(file));
  try {
    await copyFile(file, copy);
    await checkSignature(copy);
    return copy;
  } catch (error) {
    await Promise.allSettled([remove(folder), removeFile(file)]);
    throw error;
  }
}

export async function openInstaller(checked: string): Promise<void> {
  if (!(await host.system.install(checked))) throw new Error('the system has not opened the installer');
}

let isInstalling = false;

/** A page has fetched the installer. The client makes way for it once it runs, and not otherwise. */
export async function installFetchedByPage(): Promise<void> {
  if (isInstalling) return;
  isInstalling = true;
  const file = localData.get(INSTALLER_KEY);
  try {
    if (!isInstaller(file)) throw new Error('no update has been started');
    await openInstaller(await checkedInstaller(file));
    host.app.quit();
  } catch (error) {
    isInstalling = false;
    AppUpgradeLog.error('the installer is not opened', errorJson(error));
  }
}

/** The installer of the upgrade that brought this version has done its work. */
export async function removeInstaller(): Promise<void> {
  const file = localData.get(INSTALLER_KEY);
  if (!file) return;
  const outcome = isInstaller(file) ? await removeFile(file).then(() => 'done', errorJson) : 'no installer';
  APPInitLog.info('删除上次下载的更新包', file, outcome, await remove(CHECKED).catch(errorJson));
  localData.del(INSTALLER_KEY);
}
