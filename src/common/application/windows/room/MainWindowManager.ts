import { setMenu } from '@/common/application/windows/macMenu';
import { closeMode, openMode } from '@/common/application/pageTools/eyeProtection';
import { studentAppConfig } from '@/config/studentAppConfig';
import { _isTips_ } from '@/config/testEnvironment';
import { CatchStatus } from '@/enum/container';
import type { HostWindow, WindowOptions } from '@/shell';
import { BwmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac } from '@/utils/platform';
import { isOn } from '../../flags';
import { FlowHookId } from '@/common/monitor';
import { isWebAddress, type LoadOptions, open } from '../open';
import { pageScripts, type ScriptName } from '../pageScripts';
import { BrowserViewManager } from '../views/BrowserViewManager';
import type { EyeModeOptions } from '../views/types';
import { SHOW_WITHIN_MS, windowDefaults } from '../windowDefaults';
import { listenToRoomWindow } from './listeners';
import { RoomEnd } from './RoomEnd';

/** The window of one class room with its views. The next room gets another one. */
export default class MainWindow extends RoomEnd {
  private __EyeModeOptions__: EyeModeOptions = { isOpen: false };

  /** Answers nothing when it fails. */
  createBrowserWindow(options?: WindowOptions, script?: ScriptName): HostWindow | undefined {
    this.performanceTrack(FlowHookId.CREATE);
    try {
      const window = this.createPureWindow(options, script);
      if (!window) throw new Error('no window');
      if (isMac) setMenu();
      this.eleWindowList.set(window.id, window);
      this.currentWindow = window;
      this.browserViewManager = new BrowserViewManager(window);
      if (isOn(studentAppConfig._get('opendev'))) window.page.openTools();
      setImmediate(() => BwmLog.info(`创建BW_URL:${window.page.url()},本次打开的winId为${window.id}`));
      listenToRoomWindow(this, window);
      window.page.setUserAgent(studentAppConfig._getUserAgent());
      return window;
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `createBrowserWindow:${errorJson(error)}`);
      this.performanceTrack(FlowHookId.CREATEERROR);
      return undefined;
    }
  }

  /** The bare window: it has no views, and nobody listens to it. */
  createPureWindow(options: WindowOptions = {}, script: ScriptName = 'bw'): HostWindow | undefined {
    try {
      const window = this.windows.create({
        ...windowDefaults(options.width || undefined, options.height || undefined),
        ...options,
        page: { showWithinMs: SHOW_WITHIN_MS, ...options.page, ...pageScripts(script) },
      });
      this.isClosed = false;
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

  /** True once the load has ended, however it went. */
  async loadURL(url: string, options?: LoadOptions): Promise<true> {
    const isWeb = isWebAddress(url);
    const address = isWeb ? _isTips_(url) : url;
    try {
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

  didFinishLoad(callback: () => void): void {
    this.window.page.on('load-finished', () => callback());
  }

  setBackgroundColor(color: string): void {
    this.window.setBackgroundColor(color);
  }

  getContentSize(): [width: number, height: number] | undefined {
    return this.attempt('getContentSize', () => this.window.contentSize());
  }

  setBrowserViewResetZoom(): void {
    this.attempt('setBrowserViewResetZoom', () => {
      this.window.page.setZoom(1);
      this.window.page.setPinchLimits(1, 1);
      BwmLog.info('BWBV还原页面缩放比例');
    });
  }

  maxSize(): void {
    this.attempt('maxSize', () => {
      if (this.window.isMaximized()) this.window.unmaximize();
      else this.window.maximize();
      BwmLog.info('BW最大化_结束');
    });
  }

  /** Eye protection for the window's page and all views. Without options the last ones are applied again. */
  async eyeMode(options?: EyeModeOptions): Promise<void> {
    if (options) this.__EyeModeOptions__ = options;
    const { isOpen, color } = this.__EyeModeOptions__;
    this.attempt('eyeMode', () => {
      this.manager.eyeMode(this.__EyeModeOptions__);
      void (isOpen ? openMode(this.window.page, color) : closeMode(this.window.page));
    });
  }

  private attempt<Result>(name: string, work: () => Result): Result | undefined {
    try {
      return work();
    } catch (error) {
      this.monitorLog(false, CatchStatus.DOING, `${name}:${errorJson(error)}`);
      return undefined;
    }
  }
}
