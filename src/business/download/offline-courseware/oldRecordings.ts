// Removes what earlier downloads have left, before a lesson is downloaded.
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { getOfflineVideoPath, makeVideoPathByData, parseVideoPath } from '@/common/system/file-manager/folders';
import { storedLesson } from '@/common/system/file-manager/lessons';
import { remove } from '@/common/system/file/entries';
import { isFile } from '@/common/system/file/fs2';
import { APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { OfflineLog } from '@/logger';
import { diskName } from '@/shell/system/disk';
import { getM3U8FileNameFromURL } from './playlist';
import { roomsOfTask } from './RoomsDownloader';
import type { LectureDownloadTask } from './types';

/** Returns only the path of an address, because the school names different hosts and queries for the same file. */
const pathOf = (url = ''): string => (URL.canParse(url) ? new URL(url).pathname : url);

/** Returns the paths of all playlists of a lesson. */
function recordingOf(task: Pick<LectureDownloadTask, 'url' | 'extInfo'>): string {
  const rooms = roomsOfTask(task).map(({ url }) => url);
  return (rooms.length > 0 ? rooms : [task.url]).map(pathOf).join();
}

/** Returns where the playlists of a lesson lie in its folder. */
function playlistsOf(task: LectureDownloadTask): string[] {
  const nameOf = (url = ''): string => diskName(getM3U8FileNameFromURL(url));
  const rooms = roomsOfTask(task).map(({ id, url }) => join(String(id), nameOf(url)));
  return rooms.length > 0 ? rooms : [nameOf(task.url)];
}

/**
 * Removes folders with this recording that the index does not name. Pages give a lesson a new id for each download, so
 * nobody would ever find them again. Where the pupil has chosen the folder for lessons, everything stays, because that may
 * be on a drive which another computer uses as well.
 */
async function removeForgotten(task: LectureDownloadTask): Promise<void> {
  const video = getOfflineVideoPath();
  if (dirname(video) !== join(APP_USER_LOCAL_OFFLINE_PATH)) return;
  const user = String(task.extInfo?.uid);
  const playlists = playlistsOf(task);
  for (const name of await readdir(video)) {
    const { uid, id } = parseVideoPath(name);
    if (uid !== user || storedLesson(uid, id)) continue;
    const folder = join(video, name);
    if (!playlists.some((playlist) => isFile(join(folder, playlist)))) continue;
    OfflineLog.info('a forgotten lesson is removed', folder);
    await remove(folder);
  }
}

/**
 * Empties the lesson's folder if it has the files of another recording, because the segments of this one may have the same
 * names. The stored record still has the old address at this point. If the client ends before it is done, the next run
 * notices the difference again.
 */
export async function removeOldRecordings(task: LectureDownloadTask): Promise<void> {
  const { id, extInfo } = task;
  const stored = storedLesson(extInfo?.uid, id);
  if (!stored) return;
  // Some schools reset the settings at each start of a computer, but not the disk with the lessons. Nobody knows which
  // recording such a folder has.
  const isFirst = stored.isOnDrive === undefined && !stored.path;
  if (!isFirst && recordingOf(stored) === recordingOf(task)) return;
  OfflineLog.info('the lesson begins anew', id, isFirst, recordingOf(stored), recordingOf(task));
  await remove(makeVideoPathByData(extInfo?.uid, id));
  // What cannot be removed only takes room on the disk.
  if (isFirst) await removeForgotten(task).catch((error: unknown) => OfflineLog.error('removeForgotten', error));
}
