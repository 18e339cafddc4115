// Whether kept lessons can be reached. A drive that is not plugged in looks different on each system: its letter or folder
// is missing, an empty folder stands in its place, or another drive has its name.
import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { APP_DATA_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { ILectureDownloadListStatus as Status } from '@/config/records/offlineLecture';
import { OfflineFile_SUB_PATH_ENUM } from '@/enum/paths';
import { allLessons, getOfflineDataFromLocalData, lectureList, type OfflineLesson, recordedFolder } from './lessons';

/** A drive of the network may not answer for minutes. */
const LONGEST_LOOK_MS = 1000;
/** Those without an answer so far. Each keeps one of the few threads that work on files busy. */
const looks = new Map<string, Promise<number | undefined>>();

/** The number of the disk with this file or folder; nothing when that cannot be reached. */
function diskOf(path: string): Promise<number | undefined> {
  const look =
    looks.get(path) ??
    stat(path)
      .then(
        ({ dev }) => dev,
        () => undefined,
      )
      .finally(() => looks.delete(path));
  looks.set(path, look);
  return new Promise((answer) => {
    const timer = setTimeout(answer, LONGEST_LOOK_MS);
    void look.then(answer).finally(() => clearTimeout(timer));
  });
}

const isThere = async (path: string): Promise<boolean> => (await diskOf(path)) !== undefined;

/** Whether the folder lies on the same disk as the client's own data, or would lie there if it had not been deleted. */
export async function isOnOwnDisk(folder: string): Promise<boolean> {
  const disk = await diskOf(folder);
  if (disk !== undefined) return disk === (await diskOf(APP_DATA_PATH));
  return folder !== dirname(folder) && isOnOwnDisk(dirname(folder));
}

const lessonsIn = (video: string): OfflineLesson[] =>
  allLessons().filter((lesson) => dirname(recordedFolder(lesson) ?? '') === video);

/** A drive's folder may stay behind on the client's own disk, even with lessons that were loaded there since. */
const hasLostDrive = async (video: string): Promise<boolean> =>
  lessonsIn(video).some(({ isOnDrive }) => isOnDrive) && (await isOnOwnDisk(video));

/**
 * Whether lessons are known in this video folder, but the drive with it is away. A root that the pupil has chosen counts as
 * there when it holds anything of ours; the client's own always does.
 */
export async function isAway(video: string): Promise<boolean> {
  const root = dirname(video);
  if (root === join(APP_USER_LOCAL_OFFLINE_PATH)) return false;
  const lessons = lessonsIn(video).map((lesson) => recordedFolder(lesson)!);
  if (lessons.length === 0) return false;
  if (!(await isThere(root)) || (await hasLostDrive(video))) return true;
  const { NOTES, NORMAL } = OfflineFile_SUB_PATH_ENUM;
  for (const path of [join(root, NOTES), join(root, NORMAL), ...lessons]) if (await isThere(path)) return false;
  return true;
}

/** Whether lessons can be loaded there. Without a drive, the pupil has deleted the folder, which is made anew. */
export const isInReach = async (video: string): Promise<boolean> =>
  !(await isAway(video)) || ((await isOnOwnDisk(video)) && !(await hasLostDrive(video)));

/** The lessons of a user as pages list them. Finished ones that cannot be played now are `isAway`. */
export function listedLessons(uid: string): Promise<Record<string, unknown>[]> {
  const records = getOfflineDataFromLocalData(uid);
  const look = async (row: Record<string, unknown>) => {
    const folder = row.status === Status.FINISH && recordedFolder(records[String(row.id)]);
    // One look at the drive spares those at hundreds of its lessons.
    const isPlayable = !folder || ((await isThere(dirname(folder))) && (await isThere(folder)));
    return isPlayable ? row : { ...row, isAway: true };
  };
  return Promise.all(lectureList(uid).map(look));
}
