import { createLocalCommonData, type LocalCommonData } from '@/data/commonData/localCommonData';
import { COMMONDATA_CACHE_PREFIX, commonDataTable, CommonStore, type CommonDataRow } from '@/enum/commonData';
import type { PrivateMessenger } from '../sharedIPC/privateChannels';
import type { PageLocalData } from './localData';
import { write } from './pageConsole';

/** The store's keys of a lesson's data. A room reads most of them, so they are fetched together. */
export const lessonKeys = Object.entries<CommonDataRow>(commonDataTable).map(
  ([property, { name = property }]) => COMMONDATA_CACHE_PREFIX + name,
);

/** The same lesson data as in the main process. Pages read and write it without waiting. */
export function createCommonData(client: PrivateMessenger, localData: PageLocalData): LocalCommonData {
  return createLocalCommonData(new CommonStore(localData), {
    log: (text, value) => write('CommonData', text, value),
    runtimeConfig: () => client.callSync('commonData/runtimeConfig'),
    getAllRules: () => client.callSync('commonData/getAllRules'),
    getThemePath: (...args) => client.callSync('commonData/getThemePath', ...args),
    getThemeFileById: (...args) => client.invoke('commonData/getThemeFileById', ...args),
  });
}
