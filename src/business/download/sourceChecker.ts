// Checks whether a zip in the cache can be used.
import { statSync } from 'node:fs';
import { rm, utimes } from 'node:fs/promises';
import { md5Of } from '@/common/system/archive';
import { removal } from '@/shell/system/disk';

export const ICheckerStatus = { SUCCESS: 0, FAIL: 1, NOEQUAL: 2 } as const;

export interface CheckResult {
  status: (typeof ICheckerStatus)[keyof typeof ICheckerStatus];
  message: string;
}

const DAY_MS = 86_400_000;
const KEPT_DAYS = 60;

const passed: CheckResult = { status: ICheckerStatus.SUCCESS, message: '' };
const failed = (message: string): CheckResult => ({ status: ICheckerStatus.FAIL, message });

/** Succeeds if the file exists and is not empty. */
export function FILE_SIZE_CHECKER(path?: string): CheckResult {
  if (!path) return failed('pathStr not found');
  try {
    const stats = statSync(path, { throwIfNoEntry: false });
    if (!stats?.isFile()) return failed('file not found');
    return stats.size > 0 ? passed : failed('file is Empty');
  } catch {
    return failed('find file error');
  }
}

/** A file that cannot be examined counts as old. */
function isOlder(path: string, time: 'mtimeMs' | 'birthtimeMs', days: number): boolean {
  try {
    return statSync(path)[time] + days * DAY_MS < Date.now();
  } catch {
    return true;
  }
}

/** Returns whether the file was last changed more than `days` ago. */
export const CHECK_FILE_MTIME = (path: string, days: number): boolean => isOlder(path, 'mtimeMs', days);

/** Returns whether something that was last used at this time, in milliseconds since 1970, is too old. */
export const isExpired = (usedAt: number): boolean => usedAt + KEPT_DAYS * DAY_MS < Date.now();

/** Notes that a zip in the cache has been used. Otherwise one that a class needs every week would expire. */
export async function markUsed(path: string): Promise<void> {
  const now = new Date();
  // If the system refuses it, the zip is only fetched again one day.
  await utimes(path, now, now).catch(() => {});
}

/** Succeeds if the zip is not too old and has the right digest. Deletes a zip with another digest. */
export async function CHECK_ZIP_MD5(path: string, digest?: string): Promise<CheckResult> {
  const size = FILE_SIZE_CHECKER(path);
  if (size.status !== ICheckerStatus.SUCCESS) return size;
  if (CHECK_FILE_MTIME(path, KEPT_DAYS)) return failed('File expired');
  const found = await md5Of(path).catch((error: Error) => `error: ${error.message}`);
  if (found === digest) return passed;
  await rm(path, removal);
  return { status: ICheckerStatus.NOEQUAL, message: `MD5校验失败：${digest}!== ${found} (${path})` };
}

// @offered: all that follows.

/** Returns whether the file was created more than `days` ago. */
export const CHECK_FILE_CREATETIME = (path: string, days: number): boolean => isOlder(path, 'birthtimeMs', days);

/** Returns whether each zip has either been downloaded, as its state says, or lies in the cache. */
export const ZIP_SIZE_CHECKER = (
  zips: readonly { fullPath?: string; downloadState?: { fileSize?: number } }[],
): boolean =>
  zips.every(
    ({ fullPath, downloadState }) =>
      (downloadState?.fileSize ?? 0) > 0 || FILE_SIZE_CHECKER(fullPath).status === ICheckerStatus.SUCCESS,
  );
