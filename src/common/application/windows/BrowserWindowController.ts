import { _isTips_ } from '@/config/testEnvironment';
import { BW_OPTIONS, BW_WEB_PREFERENCE_OPTIONS } from '@/config/windowConfig';
import { CatchStatus, MainWindowOptions } from '@/enum/container';
import { host, type HostWindow, type HostWindows, type PageOptions, type WindowOptions } from '@/shell';
import { BwLog, BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { FlowHookId, v2MonitorManage } from '@/common/monitor';
import { listenToWindow } from './listeners';
import { isWebAddress, open } from './open';

/**
 * Plain top-level windows by their ids. The client itself uses `_create`, `_listener`, `_loadURL`, `_max` and
 * `_closeBw`. @offered: the other operations.
 */
export class BrowserWindowController {
  private static instance: BrowserWindowController | undefined;

  /** Only `_closeBw` and `_destroyAll` remove windows from this map. */
  readonly __BW__ = new Map<string, HostWindow>();

  constructor(private readonly windows: HostWindows = host.windows) {}

  static getInstance(): BrowserWindowController {
    return (this.instance ??= new BrowserWindowController());
  }

  _create(windowOptions?: WindowOptions, pageSettings?: PageOptions): HostWindow {
    const window = this.windows.create({
      ...BW_OPTIONS,
      ...windowOptions,
      page: { ...BW_WEB_PREFERENCE_OPTIONS, ...pageSettings },
    });
    this.__BW__.set(String(window.id), window);
    BwLog.info(`创建bw,新建bw的id为:${window.id}`);
    return window;
  }

  _getAllWindow(): HostWindow[] {
    BwLog.info('获取所有打开的窗口数组');
    return this.windows.all();
  }

  _openDevTools(id: number): void {
    const { page } = this.windowOf(id);
    if (page.toolsOpen()) return;
    BwLog.info(`打开窗口id为${id}的devTools`);
    page.openTools();
  }

  _closeDevTools(id: number): void {
    const { page } = this.windowOf(id);
    if (!page.toolsOpen()) return;
    BwLog.info(`关闭窗口id为${id}的devTools`);
    page.closeTools();
  }

  _max(id: number): void {
    const window = this.windowOf(id);
    BwLog.info(`窗口id为${id}操作最大化`);
    if (window.isMaximized()) window.unmaximize();
    else window.maximize();
  }

  _setBackGroundColor(id: number, color: string): void {
    const window = this.windowOf(id);
    BwLog.info(`设置窗口id为${id}的背景色为${color}`);
    window.setBackgroundColor(color);
  }

  _getContentSize(id: number): [width: number, height: number] {
    const window = this.windowOf(id);
    BwLog.info(`获取窗口id为${id}的宽、高`);
    return window.contentSize();
  }

  _setZoomFactor(id: number, factor?: number): void {
    const window = this.windowOf(id);
    BwLog.info(`设置窗口id为${id}的缩放比例`);
    window.page.setZoom(factor || 1);
  }

  /** Returns at once. If the load fails, this is reported and the window keeps its page. */
  _loadURL(id: number, url: string): void {
    const window = this.windowOf(id);
    const isWeb = isWebAddress(url);
    open(window.page, isWeb ? _isTips_(url) : url).catch((error: unknown) => {
      BwLog.error(`load ${isWeb ? 'url' : 'file path'} error, error detail: ${errorJson(error)}`);
      this.monitorLog(false, CatchStatus.DOING, `loadURL:${url}`, id);
    });
  }

  _destroy(id: number): void {
    const window = this.windowOf(id);
    v2MonitorManage.closeListenTask();
    BwLog.info(`销毁窗口id是${id}`);
    this.destroy(window);
  }

  _removeBv(id: number): void {
    const window = this.windowOf(id);
    for (const view of window.views()) {
      BwLog.info(`移除窗口id为${id}的bv, 移除bv是:`, view.page.id);
      window.detach(view);
    }
  }

  _destroyOthers(id: number): void {
    for (const window of this.othersThan(id)) {
      BwLog.info('销毁其他bw, 销毁当前bw是:', window.id);
      this.destroy(window);
    }
  }

  _destroyAll(): void {
    for (const window of this.__BW__.values()) {
      BwLog.info('销毁所有bw, 当前销毁的bw是', window.id);
      this.destroy(window);
    }
    this.__BW__.clear();
  }

  _closeBw(id: number): void {
    requireId(id);
    const window = this.__BW__.get(String(id));
    if (!window) return;
    BwLog.info(`关闭bw id为${id}`);
    this.__BW__.delete(String(id));
    window.close();
  }

  _closeOthers(id: number): void {
    for (const window of this.othersThan(id)) {
      BwLog.info('关闭其他bw, 当前关闭的bw是:', window.id);
      window.close();
    }
  }

  _closeAll(): void {
    for (const window of this.__BW__.values()) {
      BwLog.info('关闭所有bw, 当前关闭的bw是', window.id);
      window.close();
    }
  }

  _show(id: number): void {
    const window = this.windowOf(id);
    BwLog.info(`显示的bw id是${id}`);
    window.show();
  }

  _hide(id: number): void {
    const window = this.windowOf(id);
    BwLog.info(`隐藏的bw id是${id}`);
    window.hide();
  }

  /** Returns the key by which the style can be removed, or nothing if the style could not be inserted. */
  async _injectCss(id: number, css: string): Promise<string | undefined> {
    const { page } = this.windowOf(id);
    try {
      return await page.insertStyle(css);
    } catch (error) {
      BwLog.error(`${id} insertCSS error, error detail: ${errorJson(error)}`);
      return undefined;
    }
  }

  async _removeInjectCss(id: number, key: string): Promise<void> {
    const { page } = this.windowOf(id);
    await page
      .removeStyle(key)
      .catch((error: unknown) => BwLog.error(`${id} delete insert css error， error detail: ${errorJson(error)}}`));
  }

  async _injectJavaScript(id: number, code: string, userGesture = true): Promise<void> {
    const { page } = this.windowOf(id);
    await page
      .run(code, { userGesture })
      .catch((error: unknown) => BwLog.error(`${id} executeJavaScript error, error detail: ${errorJson(error)}`));
  }

  monitorLog(isSuccess: boolean, period: CatchStatus, text: string, id: number): void {
    const common = { type: 'browserWindow', name: MainWindowOptions.NAME } as const;
    try {
      if (isSuccess) {
        const url = this.windowOf(id).page.url();
        v2MonitorManage.containerUbs({ ...common, target: period, extcode: text, id, url });
        return;
      }
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `monitorLog:${String(error)}`, id);
      return;
    }
    try {
      v2MonitorManage.containerError({ ...common, catch: period, extcode: text });
    } catch {
      BwmLog.error(`monitor日志_异常_${text}`);
    }
  }

  performanceTrack(hookid: FlowHookId): void {
    v2MonitorManage.perfomaceForBWBV({ hookid, name: 'BW', type: '' });
  }

  /** Logs and reports what happens to the window. The log shows it as `name`. */
  _listener(id: number, name: string): void {
    listenToWindow(this, this.windowOf(id), name);
  }

  private windowOf(id: number): HostWindow {
    requireId(id);
    const window = this.__BW__.get(String(id));
    if (!window) throw new Error(`no window with the id ${id}`);
    return window;
  }

  private othersThan(id: number): HostWindow[] {
    requireId(id);
    return [...this.__BW__.values()].filter((window) => window.id !== id);
  }

  private destroy(window: HostWindow): void {
    this.performanceTrack(FlowHookId.DESTORYED);
    window.destroy();
  }
}

function requireId(id: number | undefined): void {
  if (!id) throw new Error('id is a mandatory parameter');
}
