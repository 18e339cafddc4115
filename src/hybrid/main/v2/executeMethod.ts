import { join } from 'node:path';
import { doubleCloudCore } from '@/common/network/cloudRules/core';
import { STATIC_COMMON_RESOURCE_PATH } from '@/config/paths';
import { IPCManagerLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { coursewareMethods, MethodRefusal } from './coursewareMethods';
import { getDecodeM3U8Path, saveOfflinePlayProgress } from './offlineLessons';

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

/** Front-end parts that lie on this machine. */
const getLocalFEResource = (): LocalResource[] => [
  resource(9990, 'H5_COMMON_UI_NEW', join(STATIC_COMMON_RESOURCE_PATH, 'common_ui')),
  resource(9991, 'H5_INTERACTION'),
  resource(9992, 'CLIENT_STATICS'),
];

const methods = new Map<string, (options: unknown) => unknown>([
  ['getLocalFEResource', getLocalFEResource],
  ['getDecodeM3U8Path', getDecodeM3U8Path],
  ['saveOfflinePlayProgress', saveOfflinePlayProgress],
  ['getMatchHost', (options) => doubleCloudCore._matchHost((options as { url: string }).url)],
  ...Object.entries(coursewareMethods),
]);

/** Operations without a request of their own. One that fails or is unknown answers null. */
export async function executeMethod(name: string, options: unknown): Promise<unknown> {
  try {
    const method = methods.get(name);
    if (!method) throw new Error(`method [${name}] not found!`);
    return await method(options);
  } catch (error) {
    if (error instanceof MethodRefusal) throw error;
    IPCManagerLog.error(`executeMethod error: method=${name}`, errorJson(error));
    return null;
  }
}
