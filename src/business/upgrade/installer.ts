// Checks and starts installers. Every installer must go through here, whether the client or a page has fetched it.
import { execFile } from 'node:child_process';
import { X509Certificate } from 'node:crypto';
import { copyFile, mkdir, mkdtemp } from 'node:fs/promises';
import { basename, dirname, join, normalize } from 'node:path';
import { promisify } from 'node:util';
import { download, type SessionDownloadOptions } from '@/business/download/common-down/sessionDownload';
import { willStartAgain } from '@/common/application/startsAgain';
import { remove } from '@/common/system/file/entries';
import { APP_USER_DATA_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import { removeFile } from '@/shell/system/disk';
import { APPInitLog, AppUpgradeLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';

/** The store keeps the path of the installer under this key, so that the next start can remove the file. */
const INSTALLER_KEY = 'upDateExeName';

/** The path of the installer that the client's own upgrade fetches. */
export const fetchedByClient = join(APP_USER_DATA_PATH, isMac ? 'lastapp.dmg' : 'Update1.exe');

/** Returns the path of the installer that pages of the first generation fetch. */
const fetchedByPage = (): string => `${host.app.path('downloads')}/${runtimeConfig.appName}Update.exe`;

/** Returns whether this is the page's installer: the only file outside of their own folders that pages may write. */
export const isPagesInstaller = (path?: string): path is string =>
  path !== undefined && normalize(path) === normalize(fetchedByPage());

const CHECKED = join(APP_USER_DATA_PATH, 'checkedInstaller');

export function noteInstaller(path = fetchedByPage()): string {
  localData.set(INSTALLER_KEY, path);
  return path;
}

/** Loads an installer into the client's own folder, in place of the last one. */
export async function fetchInstaller(
  url: string,
  options: Pick<SessionDownloadOptions, 'signal' | 'onProgress'>,
): Promise<void> {
  await removeFile(fetchedByClient).catch(() => AppUpgradeLog.info('[版本更新]：没有目录不需要移除'));
  noteInstaller(fetchedByClient);
  const directory = dirname(fetchedByClient);
  AppUpgradeLog.info(` [版本更新]：-----下载目录：${directory}`);
  await download(url, { ...options, directory, filename: basename(fetchedByClient) });
  AppUpgradeLog.info('[版本更新]：下载完成');
}

/** Pages can change the store. A path from there is therefore opened or removed only if it belongs to an installer. */
const isInstaller = (file: unknown): file is string =>
  typeof file === 'string' && [fetchedByPage(), fetchedByClient].map(normalize).includes(normalize(file));

/**
 * Returns whether installers can run here. If not, upgrades are ignored: a forced one would lock the pupil out forever.
 */
export const canInstall = (): boolean =>
  host.system.canInstall() && (runtimeConfig.installerPublishers ?? []).length > 0;

/** An offer without a version passes, since only the service can know then whether it is newer. */
export const isNewer = (version?: string | number): boolean =>
  !version || String(version).localeCompare(runtimeConfig.appVersion ?? '', 'en', { numeric: true }) > 0;

/** Throws unless one of the publishers in the runtime file has signed the file. */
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
 * Returns the path of a checked copy. Only this copy may be opened, because other programs know the path of the file
 * itself and could still change it. A file that fails the check is deleted.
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
  willStartAgain();
}

let isInstalling = false;

/** Starts the installer that a page has fetched. The client quits only if the installer really runs. */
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

/** Removes the installer of the last upgrade. Called at the start. */
export async function removeInstaller(): Promise<void> {
  const file = localData.get(INSTALLER_KEY);
  if (!file) return;
  const outcome = isInstaller(file) ? await removeFile(file).then(() => 'done', errorJson) : 'no installer';
  APPInitLog.info('删除上次下载的更新包', file, outcome, await remove(CHECKED).catch(errorJson));
  localData.del(INSTALLER_KEY);
}
