// What the school's monitoring hears of the views.
import { type CatchStatus, ContainerFlag, type SuccessStatus } from '@/enum/container';
import { type FlowHookId, v2MonitorManage } from '@/common/monitor';
import type { KRVBrowserView } from './KRVBrowserView';

export function reportSuccess(target: SuccessStatus, extcode: string, { name, id, url }: KRVBrowserView): void {
  v2MonitorManage.containerUbs({ target, type: ContainerFlag.BV, extcode, name, id, url });
}

export function reportError(period: CatchStatus, extcode: string, name: string, id?: number): void {
  v2MonitorManage.containerError({ catch: period, type: ContainerFlag.BV, extcode, name, id });
}

/** Reports a step in the life of a view. */
export function track(hookid: FlowHookId, name: string, type = '', time?: number): void {
  v2MonitorManage.perfomaceForBWBV({ hookid, name, type, time });
}
