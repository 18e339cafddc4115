// Removes what an earlier download of the same lesson has left, before the lesson is downloaded.
import { makeVideoPathByData } from '@/common/system/file-manager/folders';
import { storedLesson } from '@/common/system/file-manager/lessons';
import { remove } from '@/common/system/file/entries';
import { OfflineLog } from '@/logger';
import { roomsOfTask } from './RoomsDownloader';
import type { LectureDownloadTask } from './types';

/** Returns only the path of an address, because the school names different hosts and queries for the same file. */
const pathOf = (url = ''): string => (URL.canParse(url) ? new URL(url).pathname : url);

/** Returns the paths of all playlists of a lesson. */
function recordingOf(task: Pick<LectureDownloadTask, 'url' | 'extInfo'>): string {
  const rooms = roomsOfTask(task).map(({ url }) => url);
  return (rooms.length > 0 ? rooms : [task.url]).map(pathOf).join();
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
}
