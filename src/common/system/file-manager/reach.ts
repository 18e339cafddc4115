// Finds out whether kept lessons can be reached. A drive that is not plugged in looks different on each system: its
// letter or folder is missing, an empty folder stands in its place, or another drive has its name.
import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { uniq } from 'lodash-es';
import { APP_DATA_PATH, APP_USER_LOCAL_OFFLINE_PATH } from '@/config/paths';
import { ILectureDownloadListStatus as Status } from '@/config/records/offlineLecture';
import { OfflineFile_SUB_PATH_ENUM } from '@/enum/paths';
import { allLessons, getOfflineDataFromLocalData, lectureList, type OfflineLesson, recordedFolder } from './lessons';

/** A drive of the network may not answer for minutes. */
const LONGEST_LOOK_MS = 1000;
/** The looks that have no result yet. Each of them occupies one of the few threads that work on files. */
const looks = new Map<string, Promise<unknown>>();

/** Makes a function that looks at a path, and returns nothing when the path cannot be reached. */
function looker<Found>(name: string, find: (path: string) => Promise<Found>) {
  return (path: string): Promise<Found | undefined> => {
    const key = `${name} ${path}`;
    const present = looks.get(key) as Promise<Found | undefined> | undefined;
    const look =
      present ??
      find(path)
        .catch(() => undefined)
        .finally(() => looks.delete(key));
    looks.set(key, look);
    return new Promise((answer) => {
      const timer = setTimeout(answer, LONGEST_LOOK_MS);
      void look.then(answer).finally(() => clearTimeout(timer));
    });
  };
}

/** Returns the number of the disk with this file or folder. */
const diskOf = looker('disk', async (path) => (await stat(path)).dev);

const namesIn = looker('names', async (folder) => new Set(await readdir(folder)));

const isThere = async (path: string): Promise<boolean> => (await diskOf(path)) !== undefined;

async function isAnyThere(paths: readonly string[]): Promise<boolean> {
  for (const path of paths) if (await isThere(path)) return true;
  return false;
}

const isLink = async (path: string): Promise<boolean> =>
  (await lstat(path).catch(() => undefined))?.isSymbolicLink() ?? false;

/**
 * Returns whether a folder lies on the disk of the client's own data. A deleted folder counts as if it were still
 * there.
 */
export async function isOnOwnDisk(folder: string): Promise<boolean> {
  const disk = await diskOf(folder);
  if (disk !== undefined) return disk === (await diskOf(APP_DATA_PATH));
  return folder !== dirname(folder) && isOnOwnDisk(dirname(folder));
}

const lessonsIn = (video: string): OfflineLesson[] =>
  allLessons().filter((lesson) => dirname(recordedFolder(lesson) ?? '') === video);

/**
 * The folder of a lost drive may stay behind on the client's own disk, and new lessons may have been loaded into it.
 */
const hasLostDrive = async (video: string): Promise<boolean> =>
  lessonsIn(video).some(({ isOnDrive }) => isOnDrive) && (await isOnOwnDisk(video));

/**
 * Returns whether the index has lessons in this video folder, but its drive is away. A root that the pupil has chosen
 * counts as present when it holds anything of the client. The client's own root is always present, unless the pupil has
 * replaced it by a link to a drive.
 */
export async function isAway(video: string): Promise<boolean> {
  const root = dirname(video);
  const isOwn = root === join(APP_USER_LOCAL_OFFLINE_PATH);
  if (isOwn && !(await isLink(root))) return false;
  const lessons = lessonsIn(video).map((lesson) => recordedFolder(lesson)!);
  if (lessons.length === 0) return false;
  // The pupil may have moved the lessons back to this disk, and the link with them.
  if (isOwn && (await isAnyThere(lessons))) return false;
  if (!(await isThere(root)) || (await hasLostDrive(video))) return true;
  const { NOTES, NORMAL } = OfflineFile_SUB_PATH_ENUM;
  return !(await isAnyThere([join(root, NOTES), join(root, NORMAL), ...lessons]));
}

/** Returns whether lessons can be loaded into this video folder. If the pupil has deleted it, it is made again. */
export const isInReach = async (video: string): Promise<boolean> =>
  !(await isAway(video)) || ((await isOnOwnDisk(video)) && !(await hasLostDrive(video)));

/** Returns the lessons of a user as pages list them. Finished lessons that cannot be played now have `isAway`. */
export async function listedLessons(uid: string): Promise<Record<string, unknown>[]> {
  const records = getOfflineDataFromLocalData(uid);
  const rows = lectureList(uid).map((row) => ({
    row,
    folder: row.status === Status.FINISH ? recordedFolder(records[String(row.id)]) : undefined,
  }));
  // A pupil may have hundreds of lessons, but they lie in one or two folders.
  const parents = uniq(rows.flatMap(({ folder }) => (folder ? dirname(folder) : [])));
  const present = new Map(await Promise.all(parents.map(async (parent) => [parent, await namesIn(parent)] as const)));
  const isPlayable = (folder?: string) => !folder || present.get(dirname(folder))?.has(basename(folder));
  return rows.map(({ row, folder }) => (isPlayable(folder) ? row : { ...row, isAway: true }));
}
