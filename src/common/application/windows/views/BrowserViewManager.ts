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
import { BvmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { FlowHookId, ProcessInfo, v2MonitorManage } from '@/common/monitor';
import { isWebAddress, type LoadOptions } from '../open';
import { pageScripts } from '../pageScripts';
import { KRVBrowserView } from './KRVBrowserView';
import { whenOverlayFails } from './overlayWatch';
import type { CrashNotice, MessageInfo, MessageTarget, ViewInfo, ViewOptions, ViewQuery, ViewUpdate } from './types';
import { ViewPages } from './ViewPages';

const { NAME } = BrowserViewManagerOptions;

/** Makes, changes and ends the named views of one window, and carries messages to their pages. */
export class BrowserViewManager extends ViewPages {
  /** The view is in its place when this returns; its page loads from then on. Fails only for a name that is taken. */
  createBrowserView(options: ViewOptions): ViewInfo | { errMsg: unknown } {
    const { name, type } = options;
    this.track(FlowHookId.CREATE, name, type);
    if (this.__browserViews__.has(name)) {
      this.reportError(CatchStatus.DOING, `[创建BV]_重名校验:${JSON.stringify(options)}_BV Name重复`, NAME);
      throw new Error('bv name 重复！');
    }
    try {
      return this.infoOf(this.add(options));
    } catch (error) {
      const extcode = `[创建BV]_异常捕获:${JSON.stringify(options)}_${errorJson(error)}`;
      this.reportError(CatchStatus.DOING, extcode, NAME);
      this.track(FlowHookId.CREATEERROR, name, type);
      return { errMsg: error };
    }
  }

  /** Answers nothing when there is no such view. */
  destroyBrowserView(query: ViewQuery): true | undefined {
    const text = JSON.stringify(query);
    BvmLog.info(`销毁BV_开始:${text},当前BVList:${this.listText()}`);
    const view = this.getBrowserView(query);
    if (!view) {
      this.reportError(CatchStatus.DOING, `[销毁BV]_销毁失败:${text}_未找到对应BV`, NAME);
      return undefined;
    }
    this.track(FlowHookId.DESTORY, view.name, view.type);
    this.destoryFunc(view);
    return true;
  }

  destroyAllBrowserView(): void {
    BvmLog.info(`销毁所有BV_当前BVList:${this.listText()}`);
    for (const id of this.BVIndexManager.getAll()) this.destroyBrowserView({ id });
    v2MonitorManage.containerUbs({
      target: SuccessStatus.DOING,
      type: ContainerFlag.BV,
      extcode: `[销毁所有BV]_操作结束_销毁成功_当前BVList:${this.listText()}`,
      name: NAME,
      id: this.window.id,
      url: '',
    });
  }

  destroy(): void {
    this.emit('Destroy');
    this.destroyAllBrowserView();
  }

  /** Answers nothing when there is no such view; fails for a file that pages may not read. */
  updateBrowserView(options: ViewUpdate): ViewInfo | undefined {
    const text = JSON.stringify(options);
    const view = this.getBrowserView(options);
    if (!view) {
      this.reportError(CatchStatus.DOING, `[更新BV]_更新失败:${text}_未找到对应BV`, NAME);
      BvmLog.info(`更新BV失败:${text}_未找到对应BV`);
      return undefined;
    }
    if (options.bounding) {
      view.setBounds(options.bounding);
      this.reportSuccess(SuccessStatus.DOING, `[更新BV]_更新成功:${text}_BV更新范围区域执行成功`, view);
      BvmLog.debug(`更新BV区域_结束:${text}`);
    }
    if (options.isClickedThrough !== undefined) view.letClicksThrough(options.isClickedThrough);
    if (options.url) {
      view.loadURL(options.url);
      this.reportSuccess(SuccessStatus.DOING, `[更新BV]_更新成功:${text}_BV更新URL执行成功`, view);
      BvmLog.debug(`更新BV地址_结束:${text}`);
    }
    this.reloadUI(view.id, 'updateBrowserView');
    return this.infoOf(view);
  }

  /** To one view, or to all of them when the target names none. */
  send2BrowserViewMessage(event: string, data: unknown, extInfo: MessageInfo, target: MessageTarget = {}): void {
    const { targetName, targetId } = target;
    for (const view of this.receivers(targetName, targetId)) {
      try {
        view.page.send(event, data, extInfo);
      } catch (error) {
        BvmLog.error('BV发送错误信息_异常_data:', data, `_${(error as Error).message}`);
      }
    }
  }

  dealCrashed(handler: (notice: CrashNotice) => void): void {
    this.on(CrashedEventName.RenderProcessGone, (notice) => {
      try {
        handler(notice);
        BvmLog.info(`BV渲染进程崩溃处理_details:${JSON.stringify(notice)}`);
      } catch (error) {
        BvmLog.error(`BV渲染进程崩溃处理_crash${errorJson(error)}`);
      }
    });
  }

  /** A nested view's address tells its page who it is and to whom it belongs. */
  appendUrlArguments({ name, parentBVName, url = '', urlSearch }: ViewOptions): { url: string; search?: LoadOptions } {
    if (!parentBVName) return { url, search: urlSearch };
    const names = { __parentBVName__: parentBVName, __browserViewName__: name };
    if (isWebAddress(url)) {
      return { url: queryString.stringifyUrl({ url, query: names }, { sort: false }), search: urlSearch };
    }
    const search = urlSearch?.search
      ? `${urlSearch.search}&__parentBVName__=${parentBVName}&__browserViewName__=${name}`
      : queryString.stringify(names, { sort: false });
    return { url, search: { ...urlSearch, search } };
  }

  private add(options: ViewOptions): KRVBrowserView {
    const { zIndex, type, url } = options;
    if (this.window.isDestroyed()) throw new Error('the window has closed');
    BvmLog.info(`创建BV:${JSON.stringify(options)},当前BVList:${this.listText()}`);
    // The class waits for an overlay.
    const beginsLocal = type === BrowserViewType.UIBV && !!url && !isWebAddress(url);
    const page = { ...pageScripts(scriptOf(options)), beginsLocal };
    const view = new KRVBrowserView({ window: this.window, page, zIndex, type });
    try {
      this.setUp(view, options);
    } catch (error) {
      // Nobody could name it to take it off the window.
      this.unregister(view);
      view.destroy();
      throw error;
    }
    return view;
  }

  private setUp(view: KRVBrowserView, options: ViewOptions): void {
    const { name, bounding = { x: 0, y: 0, width: 10, height: 10 }, type } = options;
    view.setName(name);
    view.setBounds(bounding);
    view.keepShare();
    if (options.isClickedThrough) view.letClicksThrough(true);
    this.track(FlowHookId.INIT, name, type);

    const startedAt = Date.now();
    const { url, search } = this.appendUrlArguments(options);
    BvmLog.info(`创建BV_加载URL:${url}, search:${JSON.stringify(search)}`);
    if (url) view.loadURL(url, search);
    // After the load has begun, so that its page gets it and not the blank one before.
    this.applyEyeMode(view, 0.1);

    this.register(view);
    if (type === BrowserViewType.UIBV) this.uiBrowserViews.set(view.id, view);
    view.finishLoad(() => void this.loaded(view, options, startedAt));
    view.failLoad((failure) => {
      const extcode = `[内容加载BV]_webContents加载失败:${JSON.stringify(failure)}${name}:${view.url}`;
      this.reportError(CatchStatus.EVENT, extcode, name, view.id);
    });
    view.on(CrashedEventName.RenderProcessGone, (notice) => this.emit(CrashedEventName.RenderProcessGone, notice));
    if (type === BrowserViewType.UIBV && url) {
      const opener = [this.window, ...this.all()].find(({ page }) => page.id === options.endsWith)?.page;
      whenOverlayFails(view.page, opener, (reason) => this.dropOverlay(view, reason));
    }
    this.showOnTop(view, 'createBrowserView');

    const done = `[创建BV]_创建成功:${name}:${view.url}_创建BV执行成功当前BVList:${this.listText()}`;
    this.reportSuccess(SuccessStatus.DOING, done, view);
    this.track(FlowHookId.CREATED, name, type);
  }

  /** It would lie over the class and swallow its clicks, with nothing in it that could close it. */
  private dropOverlay({ id, name }: KRVBrowserView, reason: string): void {
    if (!this.getNameById(id)) return;
    BvmLog.error(`UIBV不可用_销毁_${name}_${reason}`);
    this.destroyBrowserView({ id });
    const extInfo: MessageInfo = { sourceID: -1, sourceContainer: TargetType.MAINPROCESS };
    this.send2BrowserViewMessage(OVERLAY_VIEW_LOST, { id, name }, extInfo);
    this.window.page.send(OVERLAY_VIEW_LOST, { id, name }, extInfo);
  }

  /** After every load, reloads and further pages included. */
  private async loaded(
    view: KRVBrowserView,
    { name, parentBVName, type, sourceType }: ViewOptions,
    startedAt: number,
  ): Promise<void> {
    await this.viewInjectJavascript(view, parentBVName, name, sourceType);
    if (view.isDestroyed) return;
    const loadTime = Date.now() - startedAt;
    this.track(FlowHookId.LOADED, name, type, loadTime);
    if (sourceType && ProcessInfo.isWatched(sourceType)) {
      // The browser takes its time to name a process.
      const pid = await view.page.pid().catch(() => 0);
      ProcessInfo.getProcessInfo(pid, sourceType, loadTime);
    }
    this.reportSuccess(SuccessStatus.EVENT, `[内容加载BV]_webContents加载成功:${name}:${view.url}`, view);
  }

  /** The name is free again before the page ends. */
  private destoryFunc(view: KRVBrowserView): void {
    const { name, type, url, isDestroyed } = view;
    BvmLog.info(`BV之前已经销毁_${isDestroyed}`);
    this.unregister(view);
    if (isDestroyed) {
      BvmLog.info(`BV销毁_失败_name:${name},url:${url}_已经被销毁`);
      return;
    }
    view.destroy();
    this.reportSuccess(SuccessStatus.DOING, `[BV销毁]_结束_destoryFunc:销毁成功_当前BVList:${this.listText()}`, view);
    this.track(FlowHookId.DESTORYED, name, type);
  }

  private receivers(name: string | undefined, id: number | undefined): KRVBrowserView[] {
    if (!name && !id) return this.all();
    const view = name ? this.getBrowserViewByName(name) : this.getBrowserViewById(id!);
    if (view) return [view];
    BvmLog.info(`通过${name ? `name获取BV_失败_name:${name}` : `id获取BV_失败_id:${id}`}_未获取到对应BV`);
    return [];
  }
}

function scriptOf({ parentBVName, type }: ViewOptions): 'bv' | 'uibv' | 'parentbv' {
  if (parentBVName) return 'parentbv';
  return type === BrowserViewType.UIBV ? 'uibv' : 'bv';
}
