import type { AppInfoRecord, SysInfoRecord } from '@/common/system/os/record';
import { SOURCE_KEY } from '@/common/network/toSchool';
import { studentAppConfig } from '@/config/studentAppConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { IpcLog } from '@/logger';
import { startForPage } from '../../machine';
import type { HandlersV1 } from '../types';

/** The machine, the client, and programs that pages start. */
export const systemHandlers = {
  getOSVersion(event) {
    const known = memoryData.get(MemoryKey.KRV_SYS_INFO) as SysInfoRecord | undefined;
    if (!known) {
      IpcLog.error('版本号检测获取参数失败');
      event.reply('RetOSVersion', {});
      return;
    }
    const stored = localData.get<AppInfoRecord>(LocalDataKey.APP_INFO);
    event.reply('RetOSVersion', {
      name: 'RetOSVersion',
      versionCode: known.systemVersionCode || stored?.systemVersionCode || '',
      versionName: known.systemVersion || stored?.systemVersionName || '',
    });
  },

  GetAppInfo(event) {
    const config = studentAppConfig._config;
    event.reply('RetGetAppInfo', { ...config, [SOURCE_KEY]: config?.appId });
  },

  isPC: (event) => event.reply('ReisPC', true),
  TESTMETHOD: (event) => event.reply('TESTMETHOD', 'ok'),
  DevTestForce: () => {},

  async PCTrySpawn(event, [, command]) {
    await startForPage(event.sender, 'spawn', command);
    event.reply('RePCTrySpawn', true);
  },
  async PCTryExec(event, [, command]) {
    await startForPage(event.sender, 'exec', command);
    event.reply('RePCTryExec', true);
  },
  async PCTryExecFile(event, [, file]) {
    await startForPage(event.sender, 'execFile', file);
    event.reply('RePCTryExecFile', true);
  },
} satisfies Partial<HandlersV1>;
