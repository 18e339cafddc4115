/*
 * Creates, changes and ends the named views of one window and reports on the way. One ViewRegistry
 * is shared with a ViewStack, which handles order, visibility and size, and with a ViewPages,
 * which works on the pages. Creation runs from createBrowserView through add to setUp, which
 * starts the load, registers the view and then stacks it. Ending goes through destoryFunc, which
 * takes the view out of registry and stack before it ends the page. A taken name throws, while
 * other errors in building or updating a view come back as `errMsg`.
 */
import { EventEmitter } from 'node:events';
import queryString from 'query-string';
import {
  BrowserViewManagerOptions,
  BrowserViewType,
  CatchStatus,
  ContainerFlag,
  OVERLAY_VIEW_LOST,
  SuccessStatus,
} from '@/enum/container';
import { CrashedEventName, TargetType } from '@/enum/ipc';
import type { ViewInfo, ViewOptions, ViewQuery, ViewUpdate } from '@/enum/views';
import { BvmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { HostWindow, Rect } from '@/shell';
import { FlowHookId, ProcessInfo, v2MonitorManage } from '@/common/monitor';
import { isWebAddress, type LoadOptions } from '../open';
import { pageScripts } from '../pageScripts';
import { KRVBrowserView } from './KRVBrowserView';
import { whenOverlayFails } from './listeners';
import { reportError, reportSuccess, track } from './reports';
import type { CrashNotice, EyeModeOptions, MessageInfo, MessageTarget, OtherView } from './types';
import { ViewPages } from './ViewPages';
import { GLOBAL_BV_ID_NAME_MAP, infoOf, type ViewRecord, ViewRegistry } from './ViewRegistry';
import { ViewStack } from './ViewStack';

const { NAME } = BrowserViewManagerOptions;

/** Each opening has its own number behind this name. */
const isHelpCentre = ({ name, type }: Pick<ViewOptions, 'name' | 'type'>): boolean =>
  type === BrowserViewType.UIBV && name.startsWith('helpCenter_');

export interface ManagerEvents {
  /** A view has come up. Services whose own views lie above all others must raise them again. */
  TopLevelChange: [];
  /** All views are about to end. */
  Destroy: [];
  /**
   * Passed on from the views, each of which is connected in setUp. Handlers are best added through
   * dealCrashed, which catches their errors.
   */
  RenderProcessGone: [CrashNotice];
}

/**
 * The named views of one window. The manager makes, changes and ends them; its parts find the views, keep their
 * order, and reach into their pages.
 */
export class BrowserViewManager extends EventEmitter<ManagerEvents> {
  /**
   * The order of these fields matters: ViewPages is given the registry as it is made, so the
   * registry must come first. The stack also needs the window and is made in the constructor.
   */
  private readonly registry = new ViewRegistry();
  private readonly pages = new ViewPages(this.registry);
  private readonly stack: ViewStack;

  constructor(private readonly window: HostWindow) {
    super();
    this.stack = new ViewStack(window, this.registry, () => this.emit('TopLevelChange'));
  }

  /**
   * Needs no manager, because the map of ids and names belongs to the module. The id of a view
   * that has ended gives undefined.
   */
  static getBrowserViewAliasById(id: number): string | undefined {
    return GLOBAL_BV_ID_NAME_MAP.get(id);
  }

  get browserViews(): ReadonlyMap<string, ViewRecord> {
    return this.registry.__browserViews__;
  }

  getBrowserView = (query?: ViewQuery) => this.registry.getBrowserView(query);
  /** @offered */
  getBrowserViewById = (id: number) => this.registry.getBrowserViewById(id);
  getBrowserViewByName = (name: string) => this.registry.getBrowserViewByName(name);
  hasBrowserView = (query: ViewQuery) => this.registry.hasBrowserView(query);
  getOneBrowserView = (query: ViewQuery) => this.registry.getOneBrowserView(query);
  getBrowserViews = () => this.registry.getBrowserViews();
  getIdNameMap = () => this.registry.getIdNameMap();
  getNameById = (id: number) => this.registry.getNameById(id);
  getBrowserViewWebContent = (query: ViewQuery) => this.registry.getBrowserViewWebContent(query);

  setTopBrowserView = (view: string | ViewQuery) => this.stack.setTopBrowserView(view);
  setBottomBrowserView = (view: string | ViewQuery) => this.stack.setBottomBrowserView(view);
  judgeTopIndex = (views: ViewQuery[]) => this.stack.judgeTopIndex(views);
  getTopBrowserView = () => this.stack.getTopBrowserView();
  getBottomBrowserView = () => this.stack.getBottomBrowserView();
  setBrowserViewStatus = (options: ViewQuery & { status: string }) => this.stack.setBrowserViewStatus(options);
  setMiniSizeBrowserView = (query: ViewQuery) => this.stack.setMiniSizeBrowserView(query);
  setDefaultSizeBrowserView = (options: ViewQuery & { bounding?: Rect }) =>
    this.stack.setDefaultSizeBrowserView(options);
  reloadUI = (viewId: number, stage: string) => this.stack.reloadUI(viewId, stage);
  registerOtherBrowserView = (kind: string, view: OtherView) => this.stack.registerOtherBrowserView(kind, view);

  send2BrowserViewMessage = (event: string, data: unknown, extInfo: MessageInfo, target?: MessageTarget) =>
    this.pages.send2BrowserViewMessage(event, data, extInfo, target);
  viewInjectJavascript = (view: KRVBrowserView, parentName: string | undefined, name: string, sourceType: unknown) =>
    this.pages.viewInjectJavascript(view, parentName, name, sourceType);
  insertCssToBrowserView = (options: ViewQuery & { cssCode: string }) => this.pages.insertCssToBrowserView(options);
  removeBrowserViewInsertedCss = (options: ViewQuery & { key: string }) =>
    this.pages.removeBrowserViewInsertedCss(options);
  executeJavaScript = (options: ViewQuery & { code: string }) => this.pages.executeJavaScript(options);
  /** @offered */
  setBrowserViewResetZoom = (query: ViewQuery) => this.pages.setBrowserViewResetZoom(query);
  eyeMode = (options: EyeModeOptions) => this.pages.eyeMode(options);

  /**
   * When this returns, the view is in its place and its page begins to load. Throws only if the name is taken. While a
   * help centre is open, any page that wants to open one gets that one.
   */
  createBrowserView(options: ViewOptions): ViewInfo | { errMsg: unknown } {
    const { name, type } = options;
    // Comes before the tracking and the name check, so a repeated request counts neither as a
    // creation nor as a taken name. With `helpCenter_1` open, a request for `helpCenter_2` returns
    // the info of `helpCenter_1`, and its other options are ignored.
    const help = isHelpCentre(options) && this.registry.all().find(isHelpCentre);
    if (help) return infoOf(help);
    track(FlowHookId.CREATE, name, type);
    // Stands outside the try block below, so that this error reaches the caller and is not turned
    // into an `errMsg`.
    if (this.browserViews.has(name)) {
      reportError(CatchStatus.DOING, `[创建BV]_重名校验:${JSON.stringify(options)}_BV Name重复`, NAME);
      throw new Error('bv name 重复！');
    }
    try {
      return infoOf(this.add(options));
    } catch (error) {
      const extcode = `[创建BV]_异常捕获:${JSON.stringify(options)}_${errorJson(error)}`;
      reportError(CatchStatus.DOING, extcode, NAME);
      track(FlowHookId.CREATEERROR, name, type);
      // By now add has undone what it had begun, so the same name can be tried again.
      return { errMsg: error };
    }
  }

  /** Returns nothing if there is no such view, and false if its page could not be ended. */
  destroyBrowserView(query: ViewQuery): boolean | undefined {
    const text = JSON.stringify(query);
    BvmLog.info(`销毁BV_开始:${text},当前BVList:${this.stack.listText()}`);
    const view = this.getBrowserView(query);
    if (!view) {
      reportError(CatchStatus.DOING, `[销毁BV]_销毁失败:${text}_未找到对应BV`, NAME);
      return undefined;
    }
    // Read before the view is ended, as both the success and the failure path track with them.
    const { name, type } = view;
    track(FlowHookId.DESTORY, name, type);
    try {
      this.destoryFunc(view);
      return true;
    } catch (error) {
      BvmLog.error(`BV销毁_异常_name:${name}_${errorJson(error)}`);
      reportError(CatchStatus.DOING, `[销毁BV]_异常捕获:${text}_${errorJson(error)}`, NAME);
      track(FlowHookId.DESTORYERROR, name, type);
      return false;
    }
  }

  destroyAllBrowserView(): void {
    BvmLog.info(`销毁所有BV_当前BVList:${this.stack.listText()}`);
    try {
      // A page that fails to end makes destroyBrowserView return false, not throw, so the
      // remaining views still get their turn.
      for (const id of this.stack.ids()) this.destroyBrowserView({ id });
      // reportSuccess takes a view, but this entry concerns all of them, so it is sent directly
      // under the id of the window.
      v2MonitorManage.containerUbs({
        target: SuccessStatus.DOING,
        type: ContainerFlag.BV,
        extcode: `[销毁所有BV]_操作结束_销毁成功_当前BVList:${this.stack.listText()}`,
        name: NAME,
        id: this.window.id,
        url: '',
      });
    } catch (error) {
      BvmLog.error(`销毁所有BV_异常_${errorJson(error)}`);
      reportError(CatchStatus.DOING, `[销毁所有BV]_异常捕获_${errorJson(error)}`, NAME);
    }
  }

  destroy(): void {
    // Handlers run synchronously, so they still find every view in place. They must not throw,
    // because the error would leave this method before any view has ended.
    this.emit('Destroy');
    this.destroyAllBrowserView();
  }

  /** Returns nothing if there is no such view, and an error if, for example, pages may not read the new file. */
  updateBrowserView(options: ViewUpdate): ViewInfo | { errMsg: unknown } | undefined {
    const text = JSON.stringify(options);
    const view = this.getBrowserView(options);
    if (!view) {
      reportError(CatchStatus.DOING, `[更新BV]_更新失败:${text}_未找到对应BV`, NAME);
      BvmLog.info(`更新BV失败:${text}_未找到对应BV`);
      return undefined;
    }
    try {
      // The changes are made one after the other and are not rolled back. If the new bounds are
      // set and loading the address then fails, the answer is an `errMsg` but the view keeps the
      // new bounds.
      if (options.bounding) {
        view.setBounds(options.bounding);
        reportSuccess(SuccessStatus.DOING, `[更新BV]_更新成功:${text}_BV更新范围区域执行成功`, view);
        BvmLog.debug(`更新BV区域_结束:${text}`);
      }
      // Compared with undefined because false is a request as well: it makes the view take clicks
      // again.
      if (options.isClickedThrough !== undefined) view.letClicksThrough(options.isClickedThrough);
      if (options.takesKeys) view.page.focus();
      if (options.url) {
        // The address is loaded as given. The names that appendUrlArguments adds at creation are
        // not added here, so a caller that wants them includes them.
        view.loadURL(options.url);
        reportSuccess(SuccessStatus.DOING, `[更新BV]_更新成功:${text}_BV更新URL执行成功`, view);
        BvmLog.debug(`更新BV地址_结束:${text}`);
      }
      this.reloadUI(view.id, 'updateBrowserView');
      return infoOf(view);
    } catch (error) {
      BvmLog.error(`更新BV异常:${text}_${errorJson(error)}`);
      reportError(CatchStatus.DOING, `[更新BV]_异常捕获:${text}_${errorJson(error)}`, NAME);
      return { errMsg: error };
    }
  }

  dealCrashed(handler: (notice: CrashNotice) => void): void {
    // Each call adds one more handler, and none replaces an earlier one. Errors are caught here
    // because they would otherwise travel through `emit` into the code that announces the crash.
    this.on(CrashedEventName.RenderProcessGone, (notice) => {
      try {
        handler(notice);
        BvmLog.info(`BV渲染进程崩溃处理_details:${JSON.stringify(notice)}`);
      } catch (error) {
        BvmLog.error(`BV渲染进程崩溃处理_crash${errorJson(error)}`);
      }
    });
  }

  /** Adds the names of a nested view and of its parent to the address, where the page reads them. */
  appendUrlArguments({ name, parentBVName, url = '', urlSearch }: ViewOptions): { url: string; search?: LoadOptions } {
    // A view without a parent keeps its address and search exactly as they were given.
    if (!parentBVName) return { url, search: urlSearch };
    const names = { __parentBVName__: parentBVName, __browserViewName__: name };
    if (isWebAddress(url)) {
      // stringifyUrl merges the names into the query already there: a key that exists gets the new
      // value, and the fragment stays last. `?a=1&__browserViewName__=room#top` for the view
      // `child` in `room` becomes `?a=1&__browserViewName__=child&__parentBVName__=room#top`.
      return { url: queryString.stringifyUrl({ url, query: names }, { sort: false }), search: urlSearch };
    }
    const search = urlSearch?.search
      ? `${urlSearch.search}&__parentBVName__=${parentBVName}&__browserViewName__=${name}`
      : queryString.stringify(names, { sort: false });
    // A local page gets its query through the load options and not in its path. The spread keeps
    // the other options, so `{ search: 'a=1', hash: 'b' }` still has its hash `b` while `search`
    // grows by the two names.
    return { url, search: { ...urlSearch, search } };
  }

  /**
   * Builds a view completely or leaves nothing behind. As setUp can fail before the view is
   * registered or stacked, unregister also has to accept a view that neither part knows yet.
   */
  private add(options: ViewOptions): KRVBrowserView {
    const { zIndex, type } = options;
    // Checked before anything is made, so there is nothing to undo. createBrowserView turns the
    // error into an `errMsg`.
    if (this.window.isDestroyed()) throw new Error('the window has closed');
    BvmLog.info(`创建BV:${JSON.stringify(options)},当前BVList:${this.stack.listText()}`);
    // The class waits for an overlay, so its page must open fast.
    const page = { ...pageScripts(scriptOf(options)), beginsLocal: type === BrowserViewType.UIBV };
    const view = new KRVBrowserView({ window: this.window, page, zIndex, type });
    try {
      this.setUp(view, options);
    } catch (error) {
      // Nobody else could take the nameless view off the window.
      this.unregister(view);
      view.destroy();
      // Goes on to createBrowserView, which reports it and tracks the failed creation.
      throw error;
    }
    return view;
  }

  /**
   * Runs without awaiting anything, so the handlers below are in place before any page event of a
   * later turn arrives, although the load has already begun.
   */
  private setUp(view: KRVBrowserView, options: ViewOptions): void {
    const { name, bounding = { x: 0, y: 0, width: 10, height: 10 }, type } = options;
    view.setName(name);
    view.setBounds(bounding);
    view.keepShare();
    if (options.isClickedThrough) view.letClicksThrough(true);
    track(FlowHookId.INIT, name, type);

    // Taken before the load begins, so the load time of the first page covers all of its loading.
    const startedAt = Date.now();
    const { url, search } = this.appendUrlArguments(options);
    BvmLog.info(`创建BV_加载URL:${url}, search:${JSON.stringify(search)}`);
    // Without an address nothing is loaded, and further down an overlay is not watched either.
    if (url) view.loadURL(url, search);
    // Only after the load has begun does this reach the new page and not the blank one before it.
    this.pages.applyEyeMode(view, 0.1);

    // Comes after the load has been started, so if that throws, the name has never been entered.
    this.registry.register(view);
    view.finishLoad(() => void this.loaded(view, options, startedAt));
    view.failLoad((failure) => {
      const extcode = `[内容加载BV]_webContents加载失败:${JSON.stringify(failure)}${name}:${view.url}`;
      reportError(CatchStatus.EVENT, extcode, name, view.id);
    });
    view.on(CrashedEventName.RenderProcessGone, (notice) => this.emit(CrashedEventName.RenderProcessGone, notice));
    if (type === BrowserViewType.UIBV && url) {
      // `endsWith` is compared with page ids, first that of the window's own page and then those
      // of the registered views. If none matches, the opener is undefined and the overlay is
      // watched without one.
      const opener = [this.window, ...this.registry.all()].find(({ page }) => page.id === options.endsWith)?.page;
      whenOverlayFails(view.page, opener, (reason) => this.dropOverlay(view, reason));
    }
    // This brings the view up and emits TopLevelChange, so it comes after registration: a handler
    // can already look the view up by its name.
    this.stack.add(view);

    const done = `[创建BV]_创建成功:${name}:${view.url}_创建BV执行成功当前BVList:${this.stack.listText()}`;
    reportSuccess(SuccessStatus.DOING, done, view);
    track(FlowHookId.CREATED, name, type);
  }

  /** Otherwise the overlay would cover the class and take its clicks, and nothing in it could close it. */
  private dropOverlay({ id, name }: KRVBrowserView, reason: string): void {
    // The view may have ended in the meantime. The check goes by id and not by name, because a
    // newer view may have taken the name since.
    if (!this.getNameById(id)) return;
    BvmLog.error(`UIBV不可用_销毁_${name}_${reason}`);
    // Ended before the messages go out, so they reach the views that remain. The window's own page
    // is not one of the views and is told separately.
    this.destroyBrowserView({ id });
    const extInfo: MessageInfo = { sourceID: -1, sourceContainer: TargetType.MAINPROCESS };
    this.send2BrowserViewMessage(OVERLAY_VIEW_LOST, { id, name }, extInfo);
    this.window.page.send(OVERLAY_VIEW_LOST, { id, name }, extInfo);
  }

  /** Runs after every load, reloads and further pages included. */
  private async loaded(
    view: KRVBrowserView,
    { name, parentBVName, type, sourceType }: ViewOptions,
    startedAt: number,
  ): Promise<void> {
    await this.viewInjectJavascript(view, parentBVName, name, sourceType);
    // The view can end while the scripts are being injected. Its load is then neither tracked nor
    // reported.
    if (view.isDestroyed) return;
    const loadTime = Date.now() - startedAt;
    track(FlowHookId.LOADED, name, type, loadTime);
    // The process is looked up only for source types that ProcessInfo watches, which spares other
    // views the wait for its number.
    if (sourceType && ProcessInfo.isWatched(sourceType)) {
      // The browser takes its time to name a process.
      const pid = await view.page.pid().catch(() => 0);
      ProcessInfo.getProcessInfo(pid, sourceType, loadTime);
    }
    reportSuccess(SuccessStatus.EVENT, `[内容加载BV]_webContents加载成功:${name}:${view.url}`, view);
  }

  /** Frees the name first and ends the page afterwards. */
  private destoryFunc(view: KRVBrowserView): void {
    // `isDestroyed` is a snapshot from before the work here. It tells whether the view had already
    // ended in some other way.
    const { name, type, url, isDestroyed } = view;
    BvmLog.info(`BV之前已经销毁_${isDestroyed}`);
    this.unregister(view);
    if (isDestroyed) {
      BvmLog.info(`BV销毁_失败_name:${name},url:${url}_已经被销毁`);
      // Returns normally, so destroyBrowserView answers true: the name is free and the page is
      // gone. DESTORYED is not tracked in this case.
      return;
    }
    // If this throws, registry and stack have already let go of the view. destroyBrowserView
    // answers false, yet the name can be used again.
    view.destroy();
    reportSuccess(SuccessStatus.DOING, `[BV销毁]_结束_destoryFunc:销毁成功_当前BVList:${this.stack.listText()}`, view);
    track(FlowHookId.DESTORYED, name, type);
  }

  /**
   * Serves both the ending of a view and the undoing of a failed creation. Registry and stack must
   * both forget the view, or one would go on listing what the other no longer finds.
   */
  private unregister(view: KRVBrowserView): void {
    this.registry.unregister(view);
    this.stack.remove(view);
  }
}

function scriptOf({ parentBVName, type }: ViewOptions): 'bv' | 'uibv' | 'parentbv' {
  // The parent is looked at before the type, so an overlay nested in another view gets `parentbv`
  // and not `uibv`.
  if (parentBVName) return 'parentbv';
  return type === BrowserViewType.UIBV ? 'uibv' : 'bv';
}
