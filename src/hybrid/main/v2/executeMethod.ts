// Operations that have no request of their own. Pages run them by their names.
import { join } from 'node:path';
import { createTempM3U8File } from '@/business/download/offline-courseware';
import { sourceManager } from '@/business/download/source-manager';
import { getOfflineThemeFile } from '@/business/download/themeLookup';
import { doubleCloudCore } from '@/common/network/cloudRules/core';
import { savePlayProgress } from '@/common/system/file-manager/lessons';
import { freeSpaceAt } from '@/addons/natives/disk';
import { inOwnFolders } from '@/common/system/file/pagePaths';
import { STATIC_COMMON_RESOURCE_PATH } from '@/config/paths';
import { commonData } from '@/data/commonData';
import { IPCManagerLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

interface LocalResource {
  sourceType: number;
  path: string;
  resourcePath: string;
  sourceTypeName: string;
}

const resource = (sourceType: number, sourceTypeName: string, path = ''): LocalResource => ({
  sourceType,
  path,
  resourcePath: path,
  sourceTypeName,
});

/** Makes the page's whole request fail, with this value as the message. After any other error the page gets null. */
export class MethodRefusal extends Error {
  constructor(readonly value: 0 | false) {
    super(String(value));
  }
}

/** Returns the free megabytes. Only Windows has drives; on other systems every letter means the disk of the cache. */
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

const methods: Readonly<Record<string, (options: unknown) => unknown>> = {
  /** The page parts that are installed with the client. */
  getLocalFEResource: () => [
    resource(9990, 'H5_COMMON_UI_NEW', join(STATIC_COMMON_RESOURCE_PATH, 'common_ui')),
    resource(9991, 'H5_INTERACTION'),
    resource(9992, 'CLIENT_STATICS'),
  ],
  getMatchHost: (options) => doubleCloudCore._matchHost((options as { url: string }).url),

  decryptAI: (folder) => sourceManager.decryptAISource(inOwnFolders(folder)),
  getOfflineThemeFile(options) {
    const { fileName, path } = options as { fileName: string; path?: string };
    return path ? getOfflineThemeFile(fileName, inOwnFolders(path, { toRead: true })) : undefined;
  },
  getNowRuntimeContainer: (options) =>
    sourceManager.getNowRuntimeContainerConf((options as { id?: string | number }).id || commonData.liveRoomId),

  getDecodeM3U8Path: (options) => createTempM3U8File((options as { path: string }).path),
  saveOfflinePlayProgress(options) {
    const { uid, id, playProgress, playPosition } = options as {
      uid: unknown;
      id: unknown;
      playProgress: number;
      playPosition?: number;
    };
    try {
      savePlayProgress(uid, id, { playProgress, ...(playPosition !== undefined && { playPosition }) });
    } catch (error) {
      log.error('saveOfflinePlayProgress error', errorJson(error));
    }
    return null;
  },

  getDiskSize,
  // In spite of its name it clears nothing.
  clearLectureCache: getDiskSize,
  async clearDiskCache() {
    try {
      await sourceManager.removeSourceCache();
      return true;
    } catch (error) {
      log.error('clearDiskCache', errorJson(error));
      throw new MethodRefusal(false);
    }
  },
};

/** Returns null if the operation fails or does not exist. */
export async function executeMethod(name: string, options: unknown): Promise<unknown> {
  try {
    if (!Object.hasOwn(methods, name)) throw new Error(`method [${name}] not found!`);
    return await methods[name](options);
  } catch (error) {
    if (error instanceof MethodRefusal) throw error;
    log.error(`executeMethod error: method=${name}`, errorJson(error));
    return null;
  }
}
