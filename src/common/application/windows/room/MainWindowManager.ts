/*
 * Runs the window of a class room from its creation to its end. `createBrowserWindow` has to come
 * first: it stores the window and the manager of its views, on which nearly everything else works.
 * Calls about views go on to that manager, and messages go through `RoomMessages`, which reads the
 * current window and manager from this object. Many failures are reported to the monitor instead
 * of being thrown. `close` takes the room down once, however many callers ask, and then closes the
 * window unless it is already closing by itself.
 */
import { apmTool, FlowHookId, v2MonitorManage } from '@/common/monitor';
import { studentAppConfig } from '@/config/studentAppConfig';
import { _isTips_ } from '@/config/testEnvironment';
import { CatchStatus, ContainerFlag, MainWindowOptions } from '@/enum/container';
import type { ViewInfo, ViewOptions, ViewQuery, ViewUpdate } from '@/enum/views';
import { host, type HostWindow, type HostWindows, type Rect, type WindowOptions } from '@/shell';
import { BwLog, BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';
import { isOn } from '../../flags';
import { closeMode, openMode } from '../../pageTools/eyeProtection';
import { setMenu } from '../macMenu';
import { isWebAddress, type LoadOptions, open } from '../open';
import { pageScripts, type ScriptName } from '../pageScripts';
import { BrowserViewManager } from '../views/BrowserViewManager';
import type { CrashNotice, EyeModeOptions, MessageTarget } from '../views/types';
import type { ViewRecord } from '../views/ViewRegistry';
import { SHOW_WITHIN_MS, windowDefaults } from '../windowDefaults';
import { listenToRoomWindow } from './listeners';
import { type MainListener, type PageOfRoom, RoomMessages } from './RoomMessages';
import { type RoomServices, takeDown } from './takeDown';

/** The window of one class room with its views. The next room gets another one. */
export default class MainWindow {
  /**
   * Keyed by window id. `createBrowserWindow` fills it; `createPureWindow` alone does not.
   */
  readonly eleWindowList = new Map<number, HostWindow>();
  /**
   * Once true, `close` returns at once. Creating a window sets it back to false.
   */
  isClosed = false;
  currentWindow: HostWindow | undefined;
  /** Made together with the window. */
  browserViewManager: BrowserViewManager | undefined;
  /**
   * Kept so that `eyeMode` without options can apply the same state again, as `addBrowserView`
   * does for each new view.
   */
  private __EyeModeOptions__: EyeModeOptions = { isOpen: false };
  /**
   * Gets the room itself, not its window, because no window exists yet at this point. The window
   * and manager are looked up at each message.
   */
  private readonly messages = new RoomMessages(this);
  /** Set as soon as the room is taken down, which happens once for all who ask. */
  private ending: Promise<void> | undefined;

  constructor(
    private readonly services: RoomServices,
    private readonly windows: HostWindows = host.windows,
  ) {}

  /** Returns nothing if it fails. */
  createBrowserWindow(options?: WindowOptions, script?: ScriptName): HostWindow | undefined {
    this.performanceTrack(FlowHookId.CREATE);
    try {
      // `createPureWindow` reports its own failure and returns undefined. The throw below leads
      // that case into the same `catch` as the other failures, so the caller gets undefined either
      // way.
      const window = this.createPureWindow(options, script);
      if (!window) throw new Error('no window');
      if (isMac) setMenu();
      this.eleWindowList.set(window.id, window);
      this.currentWindow = window;
      this.browserViewManager = new BrowserViewManager(window);
      if (isOn(studentAppConfig._get('opendev'))) window.page.openTools();
      setImmediate(() => BwmLog.info(`创建BW_URL:${window.page.url()},本次打开的winId为${window.id}`));
      // Comes after `currentWindow` and `browserViewManager` are set, because the listeners
      // receive this room and its getters throw without them.
      listenToRoomWindow(this, window);
      window.page.setUserAgent(studentAppConfig._getUserAgent());
      return window;
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `createBrowserWindow:${errorJson(error)}`);
      this.performanceTrack(FlowHookId.CREATEERROR);
      return undefined;
    }
  }

  /** Makes the bare window, which has no views and no listeners. */
  createPureWindow(options: WindowOptions = {}, script: ScriptName = 'bw'): HostWindow | undefined {
    try {
      // The order of the spreads decides who wins. A caller's `shade` replaces 0.5. `page` is
      // built after `...options`, which would otherwise replace it as a whole: the caller may
      // change `showWithinMs`, but the hosts, scripts and values of `pageScripts` come last and
      // stay.
      const window = this.windows.create({
        ...windowDefaults(options.width || undefined, options.height || undefined),
        // As all dialogs over a class.
        shade: 0.5,
        ...options,
        page: { showWithinMs: SHOW_WITHIN_MS, ...options.page, ...pageScripts(script) },
      });
      this.isClosed = false;
      // The window is passed explicitly because `currentWindow` is set only after this method
      // returns. Without it, `monitorLog` would take the error branch, or name the wrong window.
      this.monitorLog(true, CatchStatus.INIT, 'createPureWindow:执行成功', window);
      this.performanceTrack(FlowHookId.CREATED);
      return window;
    } catch (error) {
      BwmLog.error(`创建纯净BW_异常_${errorJson(error)}`);
      this.monitorLog(false, CatchStatus.INIT, `createPureWindow:${errorJson(error)}`);
      this.performanceTrack(FlowHookId.CREATEERROR);
      return undefined;
    }
  }

  /** Returns true once the load has ended, even if it has failed. */
  async loadURL(url: string, options?: LoadOptions): Promise<true> {
    // Only web addresses go through `_isTips_`. Paths and file addresses are opened unchanged, and
    // `options` matter only for them.
    const isWeb = isWebAddress(url);
    const address = isWeb ? _isTips_(url) : url;
    try {
      // Inside the `try` so that a missing window is reported like a failed load. `open` is async,
      // so errors from starting the load surface at the `await` below.
      const loading = open(this.window.page, address, options);
      BwmLog.info(`BW加载URL_结束_${url}`);
      await loading;
      BwmLog.info(isWeb ? '[融合教室] - loadURL done' : 'loadFile done', address);
    } catch (error) {
      BwmLog.error(`BW加载URL_异常_${(error as Error).message}`);
      this.monitorLog(false, CatchStatus.DOING, `loadURL:${errorJson(error)}`);
    }
    return true;
  }

  /** @offered */
  didFinishLoad(callback: () => void): void {
    // Registered with `on`, so the callback runs after each finished load, not just the next one.
    // Throws if the room has no window.
    this.window.page.on('load-finished', () => callback());
  }

  setBackgroundColor(color: string): void {
    this.window.setBackgroundColor(color);
  }

  getContentSize(): [width: number, height: number] | undefined {
    // Undefined means that the window is missing or that the call failed; `attempt` has then
    // reported it.
    return this.attempt('getContentSize', () => this.window.contentSize());
  }

  setBrowserViewResetZoom(): void {
    this.attempt('setBrowserViewResetZoom', () => {
      this.window.page.setZoom(1);
      BwmLog.info('BWBV还原页面缩放比例');
    });
  }

  /** @offered */
  maxSize(): void {
    this.attempt('maxSize', () => {
      // Works as a switch: a second call brings a maximized window back to its former size.
      if (this.window.isMaximized()) this.window.unmaximize();
      else this.window.maximize();
      BwmLog.info('BW最大化_结束');
    });
  }

  /** Applies eye protection to the window's page and all views. Without options the last ones are applied again. */
  async eyeMode(options?: EyeModeOptions): Promise<void> {
    // Stored before anything is applied, so the choice survives a failure below and reaches views
    // that are added later.
    if (options) this.__EyeModeOptions__ = options;
    const { isOpen, color } = this.__EyeModeOptions__;
    // Views come first, then the window's own page. If there is no window, `this.manager` throws,
    // `attempt` reports it and the stored options wait for the next call.
    this.attempt('eyeMode', () => {
      this.manager.eyeMode(this.__EyeModeOptions__);
      void (isOpen ? openMode(this.window.page, color) : closeMode(this.window.page));
    });
  }

  /**
   * These members are arrow functions, so they keep their `this` when handed on as plain
   * callbacks. This one returns the function that removes the listener again.
   */
  onMainMessage = (listener: MainListener) => this.messages.onMainMessage(listener);
  send2MainProcess = (event: string, data: unknown, extInfo?: unknown) =>
    this.messages.send2MainProcess(event, data, extInfo);
  send2RoomRenderer = (channel: string, data: unknown) => this.messages.send2RoomRenderer(channel, data);
  send2BWRenderProcess = (event: string, data: unknown, extInfo?: unknown) =>
    this.messages.send2BWRenderProcess(event, data, extInfo);
  send2Page = (event: string, data: unknown, page: PageOfRoom) => this.messages.send2Page(event, data, page);
  send2RenderProcess = (event: string, data: unknown, target: string | MessageTarget) =>
    this.messages.send2RenderProcess(event, data, target);

  get browserViews(): ReadonlyMap<string, ViewRecord> {
    return this.manager.browserViews;
  }

  /** Throws if the name is taken. */
  addBrowserView(options: ViewOptions): ViewInfo | { errMsg: unknown } | undefined {
    // Without a window the result is undefined, whereas members that use the `manager` getter
    // throw.
    if (!this.browserViewManager) return undefined;
    const view = this.browserViewManager.createBrowserView(options);
    // Gives the new view the current eye protection. `eyeMode` has no `await`, so this is under
    // way before the view is returned.
    void this.eyeMode();
    return view;
  }

  destroyBrowserView(query: ViewQuery): boolean | undefined {
    // False without a window, because there is no view to destroy.
    return this.browserViewManager ? this.browserViewManager.destroyBrowserView(query) : false;
  }

  updateBrowserView(options: ViewUpdate): ViewInfo | { errMsg: unknown } | undefined {
    return this.browserViewManager?.updateBrowserView(options);
  }

  /**
   * Throws if the room has no window, as do the other plain members here that use the `manager`
   * getter.
   */
  checkAlive = (name: string) => this.browserViews.has(name);
  hasBrowserView = (query: ViewQuery) => this.manager.hasBrowserView(query);
  destroyAllBrowserView = () => this.manager.destroyAllBrowserView();
  getBrowserViewWebContent = (query: ViewQuery) => this.manager.getBrowserViewWebContent(query);

  setTopBrowserView = (view: string | ViewQuery) => this.manager.setTopBrowserView(view);
  setBottomBrowserView = (view: string | ViewQuery) => this.manager.setBottomBrowserView(view);
  setMiniSizeBrowserView = (query: ViewQuery) => this.manager.setMiniSizeBrowserView(query);
  setDefaultSizeBrowserView = (options: ViewQuery & { bounding?: Rect }) =>
    this.manager.setDefaultSizeBrowserView(options);

  /**
   * In the `async` members a missing window becomes a rejected promise instead of an error thrown
   * at the call.
   */
  getTopBrowserView = async () => this.manager.getTopBrowserView();
  getBottomBrowserView = async () => this.manager.getBottomBrowserView();
  getBrowserViews = async () => this.manager.getBrowserViews();
  getBrowserViewInfo = async (query: ViewQuery) => this.manager.getOneBrowserView(query);
  getBrowserViewIdNameMap = async () => this.manager.getIdNameMap();
  judgeTopBrowserViewIndex = async (views: ViewQuery[]) => this.manager.judgeTopIndex(views);

  setBrowserViewStatus = async (options: ViewQuery & { status: string }) => this.manager.setBrowserViewStatus(options);
  insertCssToBrowserView = async (options: ViewQuery & { cssCode: string }) =>
    this.manager.insertCssToBrowserView(options);
  removeBrowserViewInsertedCss = async (options: ViewQuery & { key: string }) =>
    this.manager.removeBrowserViewInsertedCss(options);
  executeJavaScriptToBrowserView = async (options: ViewQuery & { code: string }) =>
    this.manager.executeJavaScript(options);

  /** Calls back when the process of the window's page, or of a view's page, is gone. */
  listenRenderProcessGone(callback: (notice: CrashNotice) => void): void {
    // The manager covers the pages of the views, the listener below the window's own page. Each
    // call adds another listener, so two calls give two notices for one crash of the window's
    // page.
    this.manager.dealCrashed(callback);
    this.window.page.on('gone', (details) => {
      const text = JSON.stringify(details);
      BwLog.info(`BW渲染进程奔溃_${text}`);
      apmTool._log2APM({ bus_interroom_exit: 2 });
      this.performanceTrack(FlowHookId.CRASHED);
      this.monitorLog(false, CatchStatus.EVENT, `webContents渲染进程崩溃_render-process-gone:${text}`);
      // `details` is spread first, so the name and type of the window always win over fields of
      // the same name.
      callback({ ...details, name: MainWindowOptions.NAME, type: ContainerFlag.BW });
    });
  }

  /**
   * True from the first `close` on. It stays true after the window has gone, because `ending` is
   * not reset.
   */
  get isEnding(): boolean {
    return this.ending !== undefined;
  }

  /** Takes the room down and closes its window, whatever fails. `isClosing` means that the window already closes. */
  async close(isClosing = false): Promise<void> {
    if (this.isClosed) return;
    // `??=` stores the promise before anything is awaited, so a second caller joins the running
    // take-down. For example, if `close()` and `close(true)` overlap, both wait for one
    // `takeDown`; then the first closes the window and the second only sets `isClosed`.
    await (this.ending ??= takeDown(this, this.messages, this.services));
    if (isClosing) this.isClosed = true;
    else await this.currentWindowClose();
  }

  async currentWindowClose(): Promise<void> {
    const window = this.currentWindow;
    if (!window || window.isDestroyed()) return;
    if (window.page.toolsOpen()) window.page.closeTools();
    // Set first, because listeners of the window call `close` again.
    this.isClosed = true;
    // A listener that throws during `close` must not prevent the `destroy` below.
    try {
      window.close();
    } catch (error) {
      BwmLog.error(`关闭BW_异常_${errorJson(error)}`);
    }
    // The page may refuse to close, but nothing is left of the room that this could save.
    if (!window.isDestroyed()) window.destroy();
    // Callers of `close` go on only once the window has really closed.
    await window.whenClosed();
  }

  /** Ends the window and its views at once. @offered */
  async destory(): Promise<void> {
    // Unlike `close`, this does not itself call `takeDown`. The views go first, while their window
    // still exists. A missing window is reported, not thrown.
    try {
      this.manager.destroy();
      this.window.destroy();
      this.monitorLog(true, CatchStatus.DOING, 'BW销毁_结束');
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `BW销毁_异常_${errorJson(error)}`);
    }
  }

  /**
   * A success report needs the id and address of a window, so a success without any window is sent
   * as an error. `window` defaults to the current one.
   */
  monitorLog(isSuccess: boolean, period: CatchStatus, text: string, window = this.currentWindow): void {
    const common = { type: ContainerFlag.BW, extcode: text, name: MainWindowOptions.NAME };
    if (isSuccess && window)
      v2MonitorManage.containerUbs({ ...common, target: period, id: window.id, url: window.page.url() });
    else v2MonitorManage.containerError({ ...common, catch: period });
  }

  performanceTrack(hookid: FlowHookId): void {
    v2MonitorManage.perfomaceForBWBV({ hookid, name: 'BW', type: '' });
  }

  /**
   * Throws instead of returning undefined, so callers need no check of their own. Within
   * `attempt`, `loadURL` and `destory` the error becomes a report; from `setBackgroundColor` or
   * `didFinishLoad` it reaches the caller.
   */
  private get window(): HostWindow {
    if (!this.currentWindow) throw new Error('the room has no window');
    return this.currentWindow;
  }

  /**
   * Set together with the window. Members that must work without one read `browserViewManager`
   * directly.
   */
  private get manager(): BrowserViewManager {
    if (!this.browserViewManager) throw new Error('the room has no window');
    return this.browserViewManager;
  }

  /**
   * Catches only what `work` throws while it runs. A promise that it returns is handed back as it
   * is, and its rejection is left to the caller.
   */
  private attempt<Result>(name: string, work: () => Result): Result | undefined {
    try {
      return work();
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `${name}:${errorJson(error)}`);
      return undefined;
    }
  }
}
