// The self-update of macOS, step by step, which has not run on a Mac yet. @offered: the client itself only opens the
// disk image of an upgrade (`AppUpgrade`).
import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { FileProgress } from '@/business/download/common-down/singleFile';
import { willStartAgain } from '@/common/application/startsAgain';
import { host } from '@/shell';
import { AppUpdateLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { checkedInstaller, fetchedByClient, fetchInstaller } from '../installer';
import { checkedAddress, modifyUpdateConfig, newestIn, presentFeed } from '../macFeed';

const updater = new EventEmitter<{
  available: [];
  notAvailable: [];
  progress: [FileProgress];
  downloaded: [];
  failed: [unknown];
}>();

export const updateAvailableMac = (listener: () => void): void => void updater.on('available', listener);
export const updateNotAvailableMac = (listener: () => void): void => void updater.on('notAvailable', listener);
export const updateProgressMac = (listener: (progress: FileProgress) => void): void =>
  void updater.on('progress', listener);
export const updateDownloadedMac = (listener: () => void): void => void updater.on('downloaded', listener);
/** Hears the same as `updateDownloadedMac`. */
export const updateReadyMac = updateDownloadedMac;
export const updateErrorMac = (listener: (error: unknown) => void): void => void updater.on('failed', listener);

let newest: string | undefined;
let image: string | undefined;

/** Looks for a newer client in this feed, which also becomes the one for later checks. Never rejects. */
export async function checkForUpdateMac(feed?: string): Promise<void> {
  try {
    if (feed) await modifyUpdateConfig(checkedAddress(feed));
    newest = await newestIn(feed ?? (await presentFeed()));
    updater.emit(newest ? 'available' : 'notAvailable');
  } catch (error) {
    log.error('checkForUpdateMac', errorJson(error));
  }
}

/** Loads the client that the last check has found, and checks who has signed it. Never rejects. */
export async function tryDownloadMac(): Promise<void> {
  image = undefined;
  try {
    if (!newest) throw new Error('no newer client is known');
    await fetchInstaller(newest, { onProgress: (progress) => updater.emit('progress', progress) });
    image = await checkedInstaller(fetchedByClient);
    updater.emit('downloaded');
  } catch (error) {
    log.error('tryDownloadMac', errorJson(error));
    updater.emit('failed', error);
  }
}

/**
 * Arguments: the client's process, the disk image, and the client's bundle. The old bundle is replaced only when the new
 * one has been copied whole. Whichever is there in the end is started.
 */
export const INSTALL = `
while kill -0 "$1" 2>/dev/null; do sleep 0.2; done
volume=$(mktemp -d)
hdiutil attach -nobrowse -readonly -mountpoint "$volume" "$2" &&
  rm -rf "$3.new" "$3.old" && ditto "$volume"/*.app "$3.new" &&
  mv "$3" "$3.old" && { mv "$3.new" "$3" || mv "$3.old" "$3"; }
hdiutil detach "$volume"
[ -e "$3" ] && rm -rf "$3.new" "$3.old"
open "$3"`;

/** Ends the client, whatever its windows want, replaces it by the one that has been loaded, and starts that. */
export function quitAndInstallMac(): void {
  try {
    const [bundle] = /^.*?\.app(?=\/)/.exec(host.app.path('exe')) ?? [];
    if (!image || !bundle) throw new Error(image ? 'the client is no application bundle' : 'nothing has been loaded');
    const args = ['-c', INSTALL, 'sh', String(process.pid), image, bundle];
    spawn('/bin/sh', args, { detached: true, stdio: 'ignore' }).unref();
    willStartAgain();
    // A window that is only asked to close could refuse.
    for (const window of host.windows.all()) window.destroy();
    host.app.quit();
  } catch (error) {
    log.error('quitAndInstallMac', errorJson(error));
  }
}
