import { readdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { mapValues, memoize, omitBy } from 'lodash-es';
import { getOfflineVideoPath, parseVideoPath } from '@/common/system/file-manager/folders';
import {
  changeLessons,
  getOfflineDataFromLocalData,
  type OfflineLesson,
  recordedFolder,
} from '@/common/system/file-manager/lessons';
import { isAway } from '@/common/system/file-manager/reach';
import { ILectureDownloadListStatus as Status } from '@/config/records/offlineLecture';
import { OfflineLog } from '@/logger';

const isAbsence = ({ code }: NodeJS.ErrnoException): boolean => code === 'ENOENT' || code === 'ENOTDIR';

/** The first file with content settles it: a lesson has thousands. */
async function hasContent(folder: string): Promise<boolean> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() ? await hasContent(path) : entry.isFile() && (await stat(path)).size > 0) return true;
  }
  return false;
}

/** Ids of the user's lessons on disk; nothing when that cannot be told, as with a drive that is not plugged in. */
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

/** The folder of its record may lie in an earlier root, whose drive may be away. What cannot be read is not gone. */
async function isGone(lesson: OfflineLesson, isDriveAway: typeof isAway): Promise<boolean> {
  const folder = recordedFolder(lesson);
  const isEmpty = !folder || (await hasContent(folder).then((has) => !has, isAbsence));
  return isEmpty && !(await isDriveAway(folder ? dirname(folder) : getOfflineVideoPath()));
}

const shouldBeOnDisk: readonly number[] = [Status.FINISH, Status.USERPAUSE];

/** At the start: forgets lessons whose files are gone, and stops those that the last run left downloading. */
export async function scanLocalOffLineFile(uid: string): Promise<true> {
  const onDisk = await idsOnDisk(uid);
  const lessons = Object.values(getOfflineDataFromLocalData(uid));
  const missing: OfflineLesson[] = [];
  const isDriveAway = memoize(isAway);
  for (const lesson of lessons) {
    const isAbsent = shouldBeOnDisk.includes(lesson.status) && onDisk?.has(String(lesson.id)) === false;
    if (isAbsent && (await isGone(lesson, isDriveAway))) missing.push(lesson);
  }
  if (missing.length > 0) {
    const outlines = missing.map(({ id, path, status, current, total, extInfo: { courseId, lessonId } = {} }) => {
      return { id, path, status, current, total, courseId, lessonId };
    });
    OfflineLog.info('离线课程下载模块V2：数据表明下载完成，但本地文件不存在: ', outlines);
  } else if (lessons.every(({ status }) => status !== Status.ING)) {
    OfflineLog.info('离线课程下载模块V2，前置检测完成');
    return true;
  }
  changeLessons(uid, (stored) =>
    mapValues(
      omitBy(stored, (lesson) => missing.some(({ id }) => id === lesson.id)),
      (lesson) => (lesson.status === Status.ING ? { ...lesson, status: Status.STOP } : lesson),
    ),
  );
  OfflineLog.info('离线课程下载模块V2： 更新本地数据');
  return true;
}
