import { EventEmitter } from 'node:events';
import type { CatchStatus, SuccessStatus } from '@/enum/container';
import { ContainerFlag } from '@/enum/container';
import type { HostPage, HostWindow } from '@/shell';
import { BvmLog } from '@/logger';
import { type FlowHookId, v2MonitorManage } from '@/common/monitor';
import type { KRVBrowserView } from './KRVBrowserView';
import type { CrashNotice, ViewInfo, ViewQuery } from './types';

export interface ManagerEvents {
  /** Who lies above all views of the window has to come up again. */
  TopLevelChange: [];
  /** All views are about to end. */
  Destroy: [];
  RenderProcessGone: [CrashNotice];
}

export interface ViewRecord {
  id: number;
  bv: KRVBrowserView;
}

/** Names of the views of all windows by their ids. */
export const GLOBAL_BV_ID_NAME_MAP = new Map<number, string>();

/** The views of one window by name and by id. */
export class ViewRegistry extends EventEmitter<ManagerEvents> {
  readonly __browserViews__ = new Map<string, ViewRecord>();
  protected readonly idNameMap = new Map<number, string>();

  constructor(protected readonly window: HostWindow) {
    super();
  }

  static getBrowserViewAliasById(id: number): string | undefined {
    return GLOBAL_BV_ID_NAME_MAP.get(id);
  }

  get browserViews(): ReadonlyMap<string, ViewRecord> {
    return this.__browserViews__;
  }

  getBrowserView(query: ViewQuery = {}): KRVBrowserView | null {
    BvmLog.debug(`获取BV_options:${JSON.stringify(query)}`);
    return query.id ? this.getBrowserViewById(query.id) : this.getBrowserViewByName(query.name);
  }

  getBrowserViewById(id: number): KRVBrowserView | null {
    return this.getBrowserViewByName(this.idNameMap.get(id));
  }

  getBrowserViewByName(name: string | undefined): KRVBrowserView | null {
    const found = name === undefined ? undefined : this.__browserViews__.get(name);
    if (!found) BvmLog.info(`未获取到对应BV:${name}`);
    return found?.bv ?? null;
  }

  hasBrowserView(query: ViewQuery): boolean {
    return this.getBrowserView(query) !== null;
  }

  getOneBrowserView(query: ViewQuery): ViewInfo | null {
    const view = this.getBrowserView(query);
    if (view) return { ...this.infoOf(view), type: view.type };
    BvmLog.info(`未获取到对应BV:${JSON.stringify(query)}_`);
    return null;
  }

  getBrowserViews(): ViewInfo[] {
    return this.all().map((view) => this.infoOf(view));
  }

  getIdNameMap(): Map<number, string> {
    BvmLog.info('获取BV映射表_结束');
    return new Map(this.idNameMap);
  }

  getNameById(id: number): string | undefined {
    return this.idNameMap.get(id);
  }

  getBrowserViewWebContent(query: ViewQuery): HostPage | undefined {
    return this.getBrowserView(query)?.page;
  }

  protected all(): KRVBrowserView[] {
    return [...this.__browserViews__.values()].map(({ bv }) => bv);
  }

  protected infoOf(view: KRVBrowserView): ViewInfo {
    const { id, name, url, bounds: bounding, zIndex, parentId } = view;
    return { id, name, url, bounding, zIndex, parentId };
  }

  protected register(view: KRVBrowserView): void {
    this.__browserViews__.set(view.name, { id: view.id, bv: view });
    this.idNameMap.set(view.id, view.name);
    GLOBAL_BV_ID_NAME_MAP.set(view.id, view.name);
  }

  protected unregister(view: KRVBrowserView): void {
    this.__browserViews__.delete(view.name);
    this.idNameMap.delete(view.id);
    GLOBAL_BV_ID_NAME_MAP.delete(view.id);
  }

  protected reportSuccess(target: SuccessStatus, extcode: string, { name, id, url }: KRVBrowserView): void {
    v2MonitorManage.containerUbs({ target, type: ContainerFlag.BV, extcode, name, id, url });
  }

  protected reportError(period: CatchStatus, extcode: string, name: string, id?: number): void {
    v2MonitorManage.containerError({ catch: period, type: ContainerFlag.BV, extcode, name, id });
  }

  protected track(hookid: FlowHookId, name: string, type = '', time?: number): void {
    v2MonitorManage.perfomaceForBWBV({ hookid, name, type, time });
  }
}
