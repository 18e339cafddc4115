import { handleMarkPoint } from '@/common/application/marks';
import { SOURCE_KEY } from '@/common/network/toSchool';
import { fileReader } from '@/common/system/file/jsapi';
import { MARK_POINT_TYPE_ENUM } from '@/config/businessConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { IpcLog, rememberPupil } from '@/logger';
import type { AnswerV2 } from '../../../sharedIPC/v2/requests';
import { executeMethod, MethodRefusal } from '../executeMethod';
import { standard } from '../reply';
import type { HandlersV2 } from '../types';

type StoredRecord = AnswerV2<'EV2FeStorageLocalData'>['data'];

/** Data of pages and of the client, and files. */
export const dataHandlers = standard({
  /** A page gets the whole record that was written, and finds its data in there. */
  EV2FeStorageLocalData(_room, request) {
    const { type, name } = request;
    const key = `FE_${name}`;
    IpcLog.info('feStorageLocalData', type, key);
    const kept = (isKept: boolean): void => {
      if (!isKept) throw new Error(`the store does not take "${key}"`);
    };
    if (type === 'read') return { data: localData.get<StoredRecord>(key) };
    rememberPupil(request);
    if (type === 'write') return kept(localData.set(key, request));
    if (type === 'delete') return kept(localData.del(key));
    return { errNo: 1, errMsg: 'type is error' };
  },
  PCGetMemoryData: (_room, { key }) => ({ data: memoryData.get(key) }),
  PCSetMemoryData(_room, { key, value }) {
    memoryData.set(key, value);
    return { data: 0 };
  },

  GetAppInfo() {
    const config = studentAppConfig._config;
    if (!config) return { errNo: 2, errMsg: '获取APP信息失败' };
    return { data: { ...config, [SOURCE_KEY]: config.appId } };
  },
  EV2GetBaseOrigin: () => ({ data: studentAppConfig._get('appHost') }),

  async EV2FileReader(_room, { filePath, opts }) {
    const { status, message, content } = await fileReader(filePath ?? '', opts ?? {});
    return { errNo: status, errMsg: message, data: { content } };
  },

  EV2MarkPoint(_room, { type, data }) {
    // Pages spell this type with a capital or with a small letter.
    const { APM } = MARK_POINT_TYPE_ENUM;
    handleMarkPoint(type.toLowerCase() === APM.toLowerCase() ? APM : type, data);
  },
  async EV2ExecuteMethod(_room, { method, options }) {
    try {
      return { data: await executeMethod(method, options) };
    } catch (error) {
      if (error instanceof MethodRefusal) return { errNo: 1, errMsg: error.value, data: null };
      throw error;
    }
  },
}) satisfies Partial<HandlersV2>;
