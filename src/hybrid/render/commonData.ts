import { createLocalCommonData, type LocalCommonData } from '@/data/commonData/localCommonData';
import { COMMONDATA_CACHE_PREFIX, commonDataTable, CommonStore, type CommonDataRow } from '@/enum/commonData';
import { LessonChannel } from '../sharedIPC/lessonServices';
import type { PageMessenger } from '../sharedIPC/messenger';
import type { PageLocalData } from './localData';
import { write } from './pageConsole';

/** The store's keys of a lesson's data: a room reads most of them, so they are best fetched at once. */
export const lessonKeys = Object.entries<CommonDataRow>(commonDataTable).map(
  ([property, { name = property }]) => COMMONDATA_CACHE_PREFIX + name,
);

/** The data of the lesson, the same as in the main process. Read and written without waiting. */
export function createCommonData(client: PageMessenger, localData: PageLocalData): LocalCommonData {
  const now = <Value>(service: string, ...args: unknown[]): Value =>
    client.callSync(LessonChannel.NOW, service, ...args) as Value;
  return createLocalCommonData(new CommonStore(localData), {
    log: (text, value) => write('CommonData', text, value),
    runtimeConfig: () => now('runtimeConfig'),
    getAllRules: () => now('getAllRules'),
    getThemePath: (...args) => now('getThemePath', ...args),
    getThemeFileById: (...args) => client.invoke(LessonChannel.LATER, 'getThemeFileById', ...args),
  });
}
