import { BrowserViewStatus, BrowserViewType, SuccessStatus } from '@/enum/container';
import type { ViewInfo, ViewQuery } from '@/enum/views';
import type { HostWindow, Rect } from '@/shell';
import { BvmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { KRVBrowserView } from './KRVBrowserView';
import { reportSuccess } from './reports';
import type { OtherView } from './types';
import type { ViewRegistry } from './ViewRegistry';
import { ZIndexManager } from './ZIndexManager';

/**
 * How the views of a window lie over each other: ordinary views at the bottom, views of the type "UIBV" above them, and
 * on top the views that other services lay on the window when they hear "TopLevelChange". Whenever a view moves in the
 * window, it moves in the list too.
 */
export class ViewStack {
  /** Views of the type "UIBV", the oldest first. */
  private readonly uiBrowserViews = new Map<number, KRVBrowserView>();
  private readonly BVIndexManager: ZIndexManager;
  private registerOtherViews: OtherView[] = [];

  /** `topLevelChange` is called whenever a view has come up. */
  constructor(
    private readonly window: HostWindow,
    private readonly registry: ViewRegistry,
    private readonly topLevelChange: () => void,
  ) {
    this.BVIndexManager = new ZIndexManager(window);
  }

  /** The ids of all views, the lowest first. */
  ids(): number[] {
    return this.BVIndexManager.getAll();
  }

  listText(): string {
    return JSON.stringify(this.ids());
  }

  /** Puts a new view on top. */
  add(view: KRVBrowserView): void {
    if (view.type === BrowserViewType.UIBV) this.uiBrowserViews.set(view.id, view);
    this.showOnTop(view, 'createBrowserView');
  }

  remove({ id }: KRVBrowserView): void {
    this.uiBrowserViews.delete(id);
    this.BVIndexManager.remove(id);
  }

  /** Also brings a hidden view back into sight. */
  setTopBrowserView(query: string | ViewQuery): boolean {
    const view = this.find(query);
    if (!view) {
      BvmLog.info(`置顶BV_失败:${typeof query === 'string' ? query : query.name}_未获取到对应BV`);
      return false;
    }
    const { id, name } = view;
    BvmLog.info(`置顶BV_检测顶层索引_${name}_${this.BVIndexManager.queryIndexOf(id)}`);
    view.set2Top(() => this.BVIndexManager.add2Top(id));
    reportSuccess(SuccessStatus.DOING, 'setTopBrowserView:设置顶层执行成功', view);
    BvmLog.info(`置顶BV_结束:${name},当前BVList:${this.listText()}`);
    this.reloadUI(id, 'setTopBrowserView');
    return true;
  }

  /** Raises all other views in their order. They then also cover what other services have laid on the window. */
  setBottomBrowserView(query: string | ViewQuery): boolean {
    BvmLog.debug(`设置底层BV:${JSON.stringify(query)}`);
    const view = this.find(query);
    if (!view) return false;
    const head = `置底BV:name=${view.name} id=${view.id}`;
    if (this.BVIndexManager.isBottom(view.id)) {
      BvmLog.info(`${head} 已是最底层 不操作`);
      return true;
    }
    const steps = this.BVIndexManager.queryAdd2BottomAction(view.id);
    BvmLog.info(`${head}  step=${JSON.stringify(steps)} 当前总BV=${this.listText()}`);
    for (const id of steps) {
      this.registry.getBrowserViewById(id)?.raiseIfShown();
      this.BVIndexManager.add(id);
    }
    return true;
  }

  /** Returns the name of the highest of these views. */
  judgeTopIndex(queries: ViewQuery[]): string | undefined {
    BvmLog.debug(`BV前置层级判断_开始_options:${JSON.stringify(queries)}`);
    const found = queries.map((query) => this.registry.getBrowserView(query)).filter((view) => view !== null);
    const positions = found.map(({ id }) => this.BVIndexManager.queryIndexOf(id));
    const name = found[positions.indexOf(Math.max(...positions))]?.name;
    if (name === undefined) BvmLog.info(`BV层级判断失败:${JSON.stringify(queries)}`);
    else BvmLog.info(`BV层级判断成功:${JSON.stringify(queries)},res:${name}`);
    return name;
  }

  getTopBrowserView(): ViewInfo | null {
    return this.listed(this.BVIndexManager.getTop());
  }

  getBottomBrowserView(): ViewInfo | null {
    return this.listed(this.BVIndexManager.getBottom());
  }

  /** Hides a view, or shows it above the others of its kind. */
  setBrowserViewStatus(options: ViewQuery & { status: string }): void {
    const text = JSON.stringify(options);
    const view = this.registry.getBrowserView(options);
    if (!view) {
      BvmLog.debug(`设置BV显隐状态_失败_options:${text}_未找到对应BV`);
      return;
    }
    if (options.status === BrowserViewStatus.HIDE) view.hide();
    else this.showOnTop(view, 'setBrowserViewStatus');
    BvmLog.debug(`设置BV显隐状态_结束_options:${text}`);
  }

  /** Takes a view out of the way for a while, so that it neither covers the others nor catches the mouse. */
  setMiniSizeBrowserView(query: ViewQuery): boolean {
    const view = this.registry.getBrowserView(query);
    view?.hide();
    return view !== null;
  }

  /** Brings such a view back, to new bounds if they are given. */
  setDefaultSizeBrowserView({ bounding, ...query }: ViewQuery & { bounding?: Rect }): boolean {
    const view = this.registry.getBrowserView(query);
    if (!view) return false;
    if (bounding) view.setBounds(bounding);
    this.showOnTop(view, 'setBrowserViewStatus');
    return true;
  }

  /** Raises the views of the type "UIBV" above a view that has just come up. */
  reloadUI(viewId: number, stage: string): void {
    if (stage === 'updateBrowserView') return;
    for (const [id, view] of this.uiBrowserViews) {
      if (id === viewId) continue;
      view.raiseIfShown();
      this.BVIndexManager.add2Top(id);
    }
    BvmLog.debug('通知第三方_Action_TopLevelChange');
    try {
      this.topLevelChange();
    } catch (error) {
      BvmLog.error(`通知第三方_异常_Action_TopLevelChange_${errorJson(error)}`);
    }
  }

  /** Notes a view that another service lays on the window. That service keeps the view in its place. */
  registerOtherBrowserView(kind: string, view: OtherView): void {
    const text = JSON.stringify(view);
    if (kind === 'ADD') {
      this.registerOtherViews.push(view);
      BvmLog.info(`注册第三方BV_添加结束_options:${text}`);
    } else if (kind === 'DESTORY') {
      this.registerOtherViews = this.registerOtherViews.filter(({ id }) => id !== view.id);
      BvmLog.info(`[注册第三方BV]_销毁结束_options:${text}`);
    } else BvmLog.info(`[注册第三方BV]_无操作_options:${text}`);
  }

  private showOnTop(view: KRVBrowserView, stage: string): void {
    // A page in full screen would cover the view. When the window shrinks again, the view keeps its share of it. An
    // ordinary view that comes back may itself be in full screen.
    if (stage === 'createBrowserView' || view.type === BrowserViewType.UIBV) this.window.endPageFullScreen();
    view.show();
    this.BVIndexManager.add2Top(view.id);
    this.reloadUI(view.id, stage);
  }

  private find(query: string | ViewQuery): KRVBrowserView | null {
    if (typeof query === 'string') return this.registry.getBrowserViewByName(query);
    const view = this.registry.getBrowserView(query);
    BvmLog.debug(`name get by opt ${JSON.stringify(query)} ${view?.name}`);
    return view;
  }

  private listed(id: number | undefined): ViewInfo | null {
    return id === undefined ? null : this.registry.getOneBrowserView({ id });
  }
}
