import { readFile, writeFile } from 'node:fs/promises';
import { pickBy } from 'lodash-es';
import { COMMONDATA_CACHE_PREFIX } from '@/enum/commonData/defaultData';
import { FILE_DIR } from '@/enum/file';
import { LocalDataKey } from '@/enum/storeKeys';
import { redact } from '@/logger';

/**
 * What tells support about the machine, the client's settings and the lesson. Everything else stays at home: pages keep
 * records of the pupil in the same store, under names of their own choice.
 */
const ofTheClient: readonly string[] = [
  LocalDataKey.APP_INFO,
  LocalDataKey.APP_PATHS,
  LocalDataKey.GRAY_CONFIG,
  LocalDataKey.LOG_PATH,
  LocalDataKey.OFFLINE_TRANSFER_DONE,
  FILE_DIR.cacheVideo,
  FILE_DIR.screenShot,
  'EV2CloudRules',
  'IS_SYS_INFO',
  'SYSTEM_INFO',
  'isCrash',
  'pluginCrashNmu',
  'systemTypeName',
  'upDateExeName',
];
const ofTheLesson: readonly string[] = [
  ...['uid', 'courseId', 'lessonId', 'liveRoomId', 'streamRoomId', 'groupId', 'classId', 'roomType', 'liveStage'],
  ...['versionName', 'versionCode'],
].map((name) => COMMONDATA_CACHE_PREFIX + name);

const isForSupport = (_value: unknown, name: string): boolean =>
  ofTheClient.includes(name) || ofTheLesson.includes(name) || name.startsWith(LocalDataKey.LCS_CONNECT_ID_PREFIX);

/** Copies what support needs of the persistent store, without the secrets in it. */
export async function copyStore(from: string, to: string): Promise<void> {
  const store = JSON.parse(await readFile(from, 'utf8')) as Record<string, unknown>;
  await writeFile(to, JSON.stringify(redact(pickBy(store, isForSupport)), null, 1));
}
