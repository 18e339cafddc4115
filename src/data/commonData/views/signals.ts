import { LocalDataKey } from '@/enum/storeKeys';
import { formatterStringifyData, LCS_WEBSOCKET, type ScsData } from '@/enum/commonData';
import { print } from '@/utils/print';
import type { ViewContext } from './context';
import { fieldOf, recordOf, type Fields } from './shapes';

/** Signals that were handled already, and the settings of the connection that brings them. */
export function signalViews({ store, data }: ViewContext) {
  const handled = (): Fields => recordOf(store.getLocalData('operated_signIds'));
  const setHandled = (key: string | number, ids: unknown): void =>
    store.setLocalData('operated_signIds', { ...handled(), [key]: ids });

  return {
    get operatedSignIds(): Fields {
      return handled();
    },
    set operatedSignIds({ key, ids }: { key: string | number; ids: unknown }) {
      setHandled(key, ids);
    },

    /** Stores empty ids in the entry "0". The entry of the key then stays as it was. */
    setOperatedSignIds: (key: string | number, ids: unknown): void => (ids ? setHandled(key, ids) : setHandled(0, ids)),

    /** Returns the ids as one text, separated by commas. */
    getOperatedSignIds(key?: string | number): string {
      const ids = fieldOf(handled(), String(key || 0));
      return Array.isArray(ids) ? ids.join(',') : formatterStringifyData(ids);
    },

    /** If any protocol is named, returns the settings of the web socket. */
    getScSData(version?: string): ScsData {
      print('getScSData', version);
      return version ? structuredClone<ScsData>(LCS_WEBSOCKET) : (store.getLocalData('scsData') as ScsData);
    },

    getMsgVerId: (): unknown =>
      store.storage.get(`${LocalDataKey.LCS_CONNECT_ID_PREFIX}${data.getUid()}${store.getLocalData('liveRoomId')}`),
  };
}
