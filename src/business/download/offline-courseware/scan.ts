import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { memoize, once } from 'lodash-es';
import { getOfflineVideoPath, parseVideoPath } from '@/common/system/file-manager/folders';
import {
  changeLesson,
  forgetLessons,
  getOfflineDataFromLocalData,
  type OfflineLesson,
  recordedFolder,
} from '@/common/system/file-manager/lessons';
import { isAway } from '@/common/system/file-manager/reach';
import { ILectureDownloadListStatus as Status } from '@/config/records/offlineLecture';
import { localData } from '@/data/localData';
import { OfflineLog } from '@/logger';

const isAbsence = ({ code }: NodeJS.ErrnoException): boolean => code === 'ENOENT' || code === 'ENOTDIR';

/** Returns true at the first file with content, because a lesson has thousands of files. */
async function hasContent(folder: string): Promise<boolean> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() ? await hasContent(path) : entry.isFile() && (await stat(path)).size > 0) return true;
  }
  return false;
}

/** Returns the ids of the user's lessons on the disk, or nothing if they cannot be read: the drive may be unplugged. */
async function idsOnDisk(user: string): Promise<Set<string> | undefined> {
  const video = getOfflineVideoPath();
  const ids = new Set<string>();
  try {
    for (const entry of await readdir(video, { withFileTypes: true })) {
      const { uid, id = '' } = parseVideoPath(entry.name);
      if (uid === user && entry.isDirectory() && (await hasContent(join(video, entry.name)))) ids.add(id);
    }
    return ids;
  } catch (error) {
    OfflineLog.error('scanLocalOffLineFile', error);
    return undefined;
  }
}

/** Finds nearly all lessons with one look for each, which matters when there are hundreds. */
const hasPlaylist = async (lesson: OfflineLesson): Promise<boolean> =>
  recordedFolder(lesson) !== undefined &&
  stat(lesson.path!).then(
    ({ size }) => size > 0,
    () => false,
  );

/**
 * Returns whether the files of a lesson are gone. Its folder may be in an earlier root on a drive that is not
 * connected, so a folder that cannot be read does not count as gone.
 */
async function isGone(lesson: OfflineLesson, isDriveAway: typeof isAway): Promise<boolean> {
  const folder = recordedFolder(lesson);
  const isEmpty = !folder || (await hasContent(folder).then((has) => !has, isAbsence));
  return isEmpty && !(await isDriveAway(folder ? dirname(folder) : getOfflineVideoPath()));
}

const shouldBeOnDisk: readonly number[] = [Status.FINISH, Status.USERPAUSE];

/**
 * Runs at the start. Forgets lessons whose files are gone, and stops those that were downloading when the client ended.
 */
export async function scanLocalOffLineFile(uid: string): Promise<true> {
  const onDisk = once(() => idsOnDisk(uid));
  const lessons = getOfflineDataFromLocalData(uid);
  const missing: OfflineLesson[] = [];
  const isDriveAway = memoize(isAway);
  for (const lesson of Object.values(lessons)) {
    if (!shouldBeOnDisk.includes(lesson.status) || (await hasPlaylist(lesson))) continue;
    const isAbsent = (await onDisk())?.has(String(lesson.id)) === false;
    if (isAbsent && (await isGone(lesson, isDriveAway))) missing.push(lesson);
  }
  const interrupted = Object.keys(lessons).filter((id) => lessons[id].status === Status.ING);
  if (missing.length > 0) {
    const outlines = missing.map(({ id, path, status, current, total, extInfo: { courseId, lessonId } = {} }) => {
      return { id, path, status, current, total, courseId, lessonId };
    });
    OfflineLog.info('离线课程下载模块V2：数据表明下载完成，但本地文件不存在: ', outlines);
  } else if (interrupted.length === 0) {
    OfflineLog.info('离线课程下载模块V2，前置检测完成');
    return true;
  }
  localData.together(() => {
    forgetLessons(
      uid,
      missing.map(({ id }) => id),
    );
    for (const id of interrupted) changeLesson(uid, id, { status: Status.STOP });
  });
  OfflineLog.info('离线课程下载模块V2： 更新本地数据');
  return true;
}
