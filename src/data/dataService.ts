import { runtimeConfig } from '@/config/runtimeConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { consoleAction, LocalDataLog, MemoryDataLog } from '@/logger';
import { messageOf } from '@/utils/errors';
import { appState } from './appState';
import { localData } from './localData';
import { memoryData } from './memoryData';
import { initLocalDataKey } from './startRecord';

/** Fills the stores when the main process starts. */
export class DataService {
  constructor(
    private readonly memory = memoryData,
    private readonly local = localData,
    private readonly state = appState,
  ) {}

  /** A store that cannot be filled does not stop the start. Only an error of the app state does. */
  _bootstrap(): void {
    try {
      this.fillMemory();
    } catch (error) {
      MemoryDataLog.error('初始化内存数据失败', messageOf(error));
    }
    try {
      this.fillLocal();
    } catch (error) {
      LocalDataLog.error('初始化本地数据失败', messageOf(error));
    }
    this.state._bootstrap();
  }

  private fillMemory(): void {
    this.memory.set(MemoryKey.AppConfig, runtimeConfig);
    this.memory.set(MemoryKey.AppStarTime, Date.now());
    this.memory.set(MemoryKey.cookie, '');
  }

  private fillLocal(): void {
    // Switches of earlier runs do not count, because the school may have changed them.
    this.local.soon(() => this.local.set(LocalDataKey.GRAY_CONFIG, initLocalDataKey()));
    const appInfo = this.local.get<{ uid?: string | number }>(LocalDataKey.APP_INFO);
    consoleAction('_bootstrap initLocalData');
    if (!appInfo?.uid) return;
    this.memory.set(MemoryKey.UID, appInfo.uid);
    studentAppConfig._setUid(appInfo.uid);
  }
}

export const dataService = new DataService();
