import { DELIVERY, KRV } from '@/apis';
import { UpLoad } from '@/common/monitor';
import { ApmSwitchMatch, requestFactory } from '@/common/network';
import { systemHelper } from '@/common/system/helper';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { IpcLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { HandlersV1 } from '../types';

interface ProxyRequest {
  url: string;
  params?: Record<string, unknown>;
  additional?: unknown;
}

const log = (...parts: unknown[]): void => IpcLog.info('v1', ...parts);

/** Requests, network and measurements for pages. */
export const networkHandlers = {
  /** Posts wherever the page wants; the login goes to the school alone. */
  async HttpRequest(event, [, [text]]) {
    const { url, params, additional } = JSON.parse(text) as ProxyRequest;
    log('HttpRequest', url, params);
    const answer = await requestFactory.post(url, params);
    log('HttpRequest', url, answer);
    event.reply('RetHttpRequest', {
      errNo: 0,
      errMsg: '',
      httpErrorCode: 200,
      httpErrorMsg: '',
      httpContent: JSON.stringify(answer),
      name: 'RetHttpRequest',
      additional,
    });
  },

  async pingCheck(event) {
    try {
      const delivery = await systemHelper._ping(new URL(DELIVERY).hostname);
      memoryData.set(MemoryKey.pingCdnPktLoss, delivery.lost);
      memoryData.set(MemoryKey.pingCdnAvgTime, delivery.time);
      const site = await systemHelper._ping(new URL(KRV).hostname);
      memoryData.set(MemoryKey.pingHostPktLoss, site.lost);
      memoryData.set(MemoryKey.pingHostAvgTime, site.time);
      event.reply('RetPingCheck', site);
    } catch (error) {
      IpcLog.error('pingCheck', errorJson(error));
    }
  },

  ApmSwitchMatch(event) {
    event.reply('ReApmSwitchMatch', ApmSwitchMatch.getConfigFromLocalData(GRAY_SWITCH_KEYS.PLQAPMSWITCHELE));
  },

  upLoadHealthLog: (_event, [, record]) => UpLoad.healthLog(record),
  upLoadPerformanceLog: () => log('upLoadPerformanceLog'),
  SetTargetOrigin: (_event, [, origin]) => log('SetTargetOrigin', origin),
} satisfies Partial<HandlersV1>;
