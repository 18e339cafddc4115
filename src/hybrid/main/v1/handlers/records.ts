import { membersOfKey } from '@/data/dottedKey';
import { localData } from '@/data/localData';
import { FILE_DIR } from '@/enum/file';
import { LocalDataKey } from '@/enum/storeKeys';
import { IpcLog, rememberPupil } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isObject } from '@/utils/kinds';
import type { HandlersV1 } from '../types';

interface RecordRequest {
  type: string;
  name: string;
  data?: unknown;
}

const outcome = (isKept: boolean) => ({ callbackString: isKept ? 'success' : 'fail' }) as const;

const clientsNames: readonly string[] = [...Object.values(LocalDataKey), ...Object.values(FILE_DIR)];

/** Pages and the client share one store. An entry belongs to pages only if a page has written it. */
function isClients(name: string): boolean {
  const stored = localData.get<RecordRequest>(name) ?? undefined;
  return clientsNames.includes(name.split('.')[0]) || (stored !== undefined && stored.type !== 'writefile');
}

/** Data of pages in the client's store. */
export const recordHandlers = {
  FeStorageLocalData(event, [, [text]]) {
    const request = JSON.parse(text) as RecordRequest;
    const { type, name } = request;
    if (typeof name !== 'string') throw new Error('a record without a name');
    if (!membersOfKey(name) || isClients(name)) throw new Error(`"${name}" is no record of a page`);
    if (type === 'writefile') {
      rememberPupil(request);
      event.reply('PC_WriteFileCB', outcome(localData.set(name, request)));
    } else if (type === 'readfile') {
      const stored = localData.get<RecordRequest>(name);
      rememberPupil(stored);
      if (stored !== undefined && stored !== null) event.reply('PC_ReadFileCB', { [name]: stored.data });
    } else if (type === 'deletefile') {
      event.reply('PC_DeleteFileCB', outcome(localData.del(name)));
    }
  },

  CacheSharedData(event, [, payload]) {
    let isKept = false;
    try {
      const { data, config } = payload as { data: object; config?: { cover?: boolean } };
      const present = localData.get<object>(LocalDataKey.SHARED_DATA);
      const isMerged = config?.cover !== true && isObject(present);
      isKept = localData.set(LocalDataKey.SHARED_DATA, isMerged ? { ...present, ...data } : data);
    } catch (error) {
      IpcLog.error('CacheSharedData', errorJson(error));
    }
    event.reply('ReCacheSharedData', isKept);
  },
  QuerySharedData: (event) => event.reply('ReQuerySharedData', localData.get(LocalDataKey.SHARED_DATA)),
} satisfies Partial<HandlersV1>;
