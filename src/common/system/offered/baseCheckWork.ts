// @offered: this file.
import { meanBy } from 'lodash-es';
import { Tracing } from '@/common/monitor/tracing';
import { CheckNetworkLog as log } from '@/logger';
import { host } from '@/shell';
import { probeSites } from '../os/probes';
import { siWrapper, TIMEOUT } from '../os/facility';

const ENOUGH_ANSWERS = 2;

/**
 * Finds out whether the school's sites can be reached. When too few of them answer, the system decides. Never fails.
 */
export class BaseCheckWork {
  constructor(private readonly sites: Pick<typeof siWrapper, 'inetChecksite'> = siWrapper) {}

  /** Runs the check, and tracks its outcome and its time. */
  async init(): Promise<boolean> {
    Tracing.time('checknetworktime', 's');
    const isReachable = await this.checkHttpStatus();
    Tracing.time('checknetworktime', 'e');
    Tracing.setTackingData('checknetworkresult', isReachable ? 1 : -1);
    return isReachable;
  }

  async checkHttpStatus(): Promise<boolean> {
    try {
      const answers = await Promise.all(probeSites.map((url) => this.sites.inetChecksite(url)));
      const good = answers.filter((answer) => answer !== TIMEOUT && answer.ok);
      if (good.length >= ENOUGH_ANSWERS) {
        const average = meanBy(good, 'ms');
        log.info(`HTTP检测: 在线： ${good.length}次检测均在线, avgSpeed=${average}ms`);
        Tracing.setTackingData('checknetworkrhttp', average);
        return true;
      }
      log.info(`HTTP检测: 离线， ${answers.length - good.length}次检测均不在线`);
      Tracing.setTackingData('checknetworkresult', -1);
    } catch (error) {
      log.error(`HTTP检测: 报错 ${(error as Error).message}`);
    }
    return host.network.isOnline();
  }
}

export const baseCheckWork = new BaseCheckWork();
