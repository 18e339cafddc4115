import { readFile, writeFile } from 'node:fs/promises';
import { pickBy } from 'lodash-es';
import { COMMONDATA_CACHE_PREFIX } from '@/enum/commonData/defaultData';
import { FILE_DIR } from '@/enum/file';
import { LocalDataKey } from '@/enum/storeKeys';
import { redact } from '@/logger';

/**
 * The members that tell support about the machine, the client's settings and the lesson. Everything else is left out,
 * because pages keep records about the pupil in the same store, under names of their own choice.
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

/** Copies the part of the persistent store that support needs, without secrets. */
export async function copyStore(from: string, to: string): Promise<void> {
  const store = JSON.parse(await readFile(from, 'utf8')) as Record<string, unknown>;
  await writeFile(to, JSON.stringify(redact(pickBy(store, isForSupport)), null, 1));
}
