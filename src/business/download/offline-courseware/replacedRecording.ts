import { makeVideoPathByData } from '@/common/system/file-manager/lessonFolders';
import { storedLesson } from '@/common/system/file-manager/lessons';
import { remove } from '@/common/system/file/entries';
import { OfflineLog } from '@/logger';
import { roomsOfTask } from './RoomsDownloader';
import type { LectureDownloadTask } from './types';

/** Hosts and queries differ from one answer of the school to the next. */
const pathOf = (url = ''): string => (URL.canParse(url) ? new URL(url).pathname : url);

/** The paths of all playlists that the lesson consists of. */
function recordingOf(task: Pick<LectureDownloadTask, 'url' | 'extInfo'>): string {
  const rooms = roomsOfTask(task).map(({ url }) => url);
  return (rooms.length > 0 ? rooms : [task.url]).map(pathOf).join();
}

/**
 * Removes what is there of a recording that the school has replaced since: the segments of both may have the same names.
 * The stored record still has the old address then, so a client that is ended meanwhile notices it again.
 */
export async function dropReplacedRecording(task: LectureDownloadTask): Promise<void> {
  const { id, extInfo } = task;
  const stored = storedLesson(extInfo?.uid, id);
  if (!stored || recordingOf(stored) === recordingOf(task)) return;
  OfflineLog.info('the recording was replaced, the lesson begins anew', id, recordingOf(stored), recordingOf(task));
  await remove(makeVideoPathByData(extInfo?.uid, id));
}
