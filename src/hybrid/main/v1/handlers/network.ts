import { UpLoad } from '@/common/monitor';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { requestFactory } from '@/common/network/simple/requestFactory';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { IpcLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { pingSchool } from '../../machine';
import type { HandlersV1 } from '../types';

interface ProxyRequest {
  url: string;
  params?: Record<string, unknown>;
  additional?: unknown;
}

const log = (...parts: unknown[]): void => IpcLog.info('v1', ...parts);

/** Requests, network and measurements for pages. */
export const networkHandlers = {
  /** Posts to any address that the page names. Only the school gets the login. */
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
      event.reply('RetPingCheck', await pingSchool());
    } catch (error) {
      IpcLog.error('pingCheck', errorJson(error));
    }
  },

  ApmSwitchMatch(event) {
    event.reply('ReApmSwitchMatch', ApmSwitchMatch.getConfigFromLocalData(GRAY_SWITCH_KEYS.PLQAPMSWITCHELE));
  },

  upLoadHealthLog: (_event, [, record]) => void UpLoad.healthLog(record),
  upLoadPerformanceLog: () => log('upLoadPerformanceLog'),
  SetTargetOrigin: (_event, [, origin]) => log('SetTargetOrigin', origin),
} satisfies Partial<HandlersV1>;
