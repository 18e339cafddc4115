// The parts of the client that a module with hooks can use.
import { getMainWindow } from '@/business/BaseLaunchService/window';
import { apmTool } from '@/common/monitor';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { memoryData } from '@/data/memoryData';
import { commonData } from '@/data/commonData';
import { category, FeLog } from '@/logger';

const instances = new Map<unknown, unknown>();

class Facade {
  static getInstance<Kind>(this: new () => Kind): Kind {
    if (!instances.has(this)) instances.set(this, new this());
    return instances.get(this) as Kind;
  }
}

export class Store extends Facade {
  readonly localData = localData;
  readonly commonData = commonData;
  readonly memoryData = memoryData;
  readonly MemoryKey = MemoryKey;
  readonly LocalDataKey = LocalDataKey;
}

export class MonitorManager extends Facade {
  readonly log2APM = apmTool._log2APM.bind(apmTool);
  readonly log2APMV2 = apmTool._log2APMV2.bind(apmTool);
}

export class WindowManager extends Facade {
  readonly getMainWindow = getMainWindow;
}

/** Queries return at once. Their answers are stored, and `queryConfigFromLocal` reads them. */
export class GrayControlManager extends Facade {
  queryConfigFromPellam(config: Parameters<typeof ApmSwitchMatch.queryConfigFromPellam>[0]): void {
    void ApmSwitchMatch.queryConfigFromPellam(config);
  }

  queryConfigFromSarrow(config: Parameters<typeof ApmSwitchMatch.queryConfigFromSarrow>[0]): void {
    void ApmSwitchMatch.queryConfigFromSarrow(config);
  }

  queryConfigFromLocal(key: string): unknown {
    return ApmSwitchMatch.getConfigFromLocalData(key);
  }
}

export class Logger extends Facade {
  readonly FeLogger = FeLog;
  readonly MainLogger = category(runtimeConfig.appName || 'default');
}

/** Offers nothing so far. */
export class HybridManager extends Facade {}

export const store = Store.getInstance();
export const monitorManager = MonitorManager.getInstance();
export const windowManager = WindowManager.getInstance();
export const grayManager = GrayControlManager.getInstance();
export const logger = Logger.getInstance();
