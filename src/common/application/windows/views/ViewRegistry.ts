import type { ViewInfo, ViewQuery } from '@/enum/views';
import { BvmLog } from '@/logger';
import type { HostPage } from '@/shell';
import type { KRVBrowserView } from './KRVBrowserView';

export interface ViewRecord {
  id: number;
  bv: KRVBrowserView;
}

/** The names of all views, in whichever window, by their ids. */
export const GLOBAL_BV_ID_NAME_MAP = new Map<number, string>();

export const infoOf = ({ id, name, url, bounds: bounding, zIndex, parentId }: KRVBrowserView): ViewInfo => ({
  id,
  name,
  url,
  bounding,
  zIndex,
  parentId,
});

/** The views of one window by name and by id. */
export class ViewRegistry {
  readonly __browserViews__ = new Map<string, ViewRecord>();
  private readonly idNameMap = new Map<number, string>();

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
    if (view) return { ...infoOf(view), type: view.type };
    BvmLog.info(`未获取到对应BV:${JSON.stringify(query)}_`);
    return null;
  }

  getBrowserViews(): ViewInfo[] {
    return this.all().map((view) => infoOf(view));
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

  all(): KRVBrowserView[] {
    return [...this.__browserViews__.values()].map(({ bv }) => bv);
  }

  register(view: KRVBrowserView): void {
    this.__browserViews__.set(view.name, { id: view.id, bv: view });
    this.idNameMap.set(view.id, view.name);
    GLOBAL_BV_ID_NAME_MAP.set(view.id, view.name);
  }

  unregister(view: KRVBrowserView): void {
    this.__browserViews__.delete(view.name);
    this.idNameMap.delete(view.id);
    GLOBAL_BV_ID_NAME_MAP.delete(view.id);
  }
}
