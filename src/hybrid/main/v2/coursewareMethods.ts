// The operations on course-ware that pages run by name.
import { sourceManager } from '@/business/download/source-manager';
import { getOfflineThemeFile } from '@/business/download/themeLookup';
import { freeSpaceAt } from '@/common/system/file-manager/freeSpace';
import { inOwnFolders } from '@/common/system/file/ownFolders';
import { commonData } from '@/data/commonData';
import { IPCManagerLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

/** Fails the page's whole request, with this value for a message. Other errors of these operations answer null. */
export class MethodRefusal extends Error {
  constructor(readonly value: 0 | false) {
    super(String(value));
  }
}

/** Free megabytes. Only Windows has drives: elsewhere every letter means the disk of the cache. */
function getDiskSize(options: unknown): number {
  const { disk } = (options ?? {}) as { disk?: string };
  const place = disk && process.platform === 'win32' ? `${disk}:\\` : sourceManager.cacheRootPath;
  try {
    const size = freeSpaceAt(place);
    log.info('getDiskSize', place, size);
    return size;
  } catch (error) {
    log.error('getDiskSize', errorJson(error));
    throw new MethodRefusal(0);
  }
}

async function clearDiskCache(): Promise<true> {
  try {
    await sourceManager.removeSourceCache();
    return true;
  } catch (error) {
    log.error('clearDiskCache', errorJson(error));
    throw new MethodRefusal(false);
  }
}

export const coursewareMethods: Record<string, (options: unknown) => unknown> = {
  decryptAI: (folder) => sourceManager.decryptAISource(inOwnFolders(folder)),
  getOfflineThemeFile(options) {
    const { fileName, path } = options as { fileName: string; path?: string };
    return path ? getOfflineThemeFile(fileName, inOwnFolders(path, { toRead: true })) : undefined;
  },
  getNowRuntimeContainer: (options) =>
    sourceManager.getNowRuntimeContainerConf((options as { id?: string | number }).id || commonData.liveRoomId),
  getDiskSize,
  // In spite of its name it clears nothing.
  clearLectureCache: getDiskSize,
  clearDiskCache,
};
