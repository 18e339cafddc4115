import { freeMegabytes } from '@/addons/natives/disk';
import { getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { ILectureDownloadCodeNo as Code } from '@/config/records/offlineLecture';
import { OfflineLog } from '@/logger';
import type { LectureDownloadTask } from './types';

/** How many megabytes must be free when the download of a lesson begins. */
export const DISK_MIN_SIZE = 500;

/** Returns the free megabytes for lessons. If they cannot be read, the download may begin. */
export function checkDiskSpace(): number {
  try {
    return freeMegabytes(getOfflineVideoPath());
  } catch (error) {
    OfflineLog.error('磁盘空间检测异常 ', error);
    return DISK_MIN_SIZE;
  }
}

export const diskFailure = ({ extInfo }: LectureDownloadTask) => ({
  code: Code.DISKError,
  errmsg: `磁盘空间小于${DISK_MIN_SIZE}MB, 本次下载需要${extInfo?.VideoSize ?? ''}`,
});
