import { EventEmitter } from 'node:events';
import { closeMode, openMode } from '@/common/application/pageTools/eyeProtection';
import { getScreenShot, type ScreenshotOptions } from '@/common/application/pageTools/screenshot';
import { _isTips_ } from '@/config/testEnvironment';
import { studentAppConfig } from '@/config/studentAppConfig';
import type { HostPage, HostView, HostWindow, LoadFailure, PageOptions, Rect } from '@/shell';
import { BvLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isOn } from '../../flags';
import { beginToOpen, isWebAddress, type LoadOptions } from '../open';
import { pageScripts } from '../pageScripts';
import { listenToView } from './listeners';
import type { CrashNotice } from './types';

export interface ViewSettings {
  window: HostWindow;
  /** Each of these settings replaces that of an ordinary view. */
  page?: PageOptions;
  zIndex?: number;
  type?: string;
}

/** One embedded view of a window. A new view is hidden and has no page yet. */
export class KRVBrowserView extends EventEmitter<{ RenderProcessGone: [CrashNotice] }> {
  name = '';
  zIndex: number | undefined;
  readonly type: string | undefined;
  private window: HostWindow;
  private readonly view: HostView;
  private __EyeModeOpenStatus__ = false;

  constructor({ window, page, zIndex, type }: ViewSettings) {
    super();
    this.window = window;
    this.zIndex = zIndex;
    this.type = type;
    this.view = window.createView({ ...pageScripts('bv'), ...page });
    if (isOn(studentAppConfig._get('openBVDevTool'))) this.openDevTools();
    listenToView(this);
    this.page.setUserAgent(studentAppConfig._getUserAgent());
  }

  get page(): HostPage {
    return this.view.page;
  }

  /** The id of the view's page, by which everybody knows the view. */
  get id(): number {
    return this.page.id;
  }

  get parentId(): number {
    return this.window.id;
  }

  get url(): string {
    return this.page.url();
  }

  get bounds(): Rect {
    return this.view.bounds();
  }

  get isDestroyed(): boolean {
    return this.page.isDestroyed();
  }

  setName(name: string): void {
    this.name = name;
  }

  /** Counts the view as one of another window. But only the window that made the view can show it. @offered */
  setWindow(window: HostWindow): void {
    this.window = window;
  }

  /** Lays the view over all others of its window. A hidden view becomes visible. */
  set2Top(raised?: (id: number) => void): void {
    this.act('置顶', () => {
      this.window.attach(this.view);
      raised?.(this.id);
    });
  }

  /** Lays a visible view over all others. A hidden view stays hidden. */
  raiseIfShown(): void {
    this.window.setOrder([this.view]);
  }

  show(): void {
    this.act('显示', () => this.window.attach(this.view));
  }

  /** Hides the view. Its page goes on running. */
  hide(): void {
    this.act('隐藏', () => this.window.detach(this.view));
  }

  destroy(): void {
    this.hide();
    if (this.page.toolsOpen()) this.page.closeTools();
    this.view.destroy();
  }

  setBounds({ x, y, width, height }: Rect): void {
    this.view.setBounds({ x, y, width, height });
  }

  /** With `on`, clicks reach what lies below the view. */
  letClicksThrough(on: boolean): void {
    this.view.letClicksThrough(on);
  }

  /** The view grows and shrinks with its window. @offered */
  autoSize(): void {
    this.view.follow({ width: true, height: true });
  }

  /** The view keeps its share of the window, in place and size. */
  keepShare(): void {
    this.view.keepShare();
  }

  /** @offered */
  getScreenShot(options?: ScreenshotOptions): ReturnType<typeof getScreenShot> {
    return getScreenShot(this.view, options);
  }

  openProtectionEyeMode(color?: string, time?: number): void {
    if (this.__EyeModeOpenStatus__) return;
    this.__EyeModeOpenStatus__ = true;
    void openMode(this.page, color, time);
  }

  closeProtectionEyeMode(): void {
    if (!this.__EyeModeOpenStatus__) return;
    this.__EyeModeOpenStatus__ = false;
    void closeMode(this.page);
  }

  /** Returns at once, before the page has loaded. Throws for a file that pages may not read. */
  loadURL(url: string, options?: LoadOptions): void {
    beginToOpen(this.page, isWebAddress(url) ? _isTips_(url) : url, options).catch((error: unknown) =>
      BvLog.error(`加载URL_异常_${errorJson(error)}`),
    );
  }

  /** @offered */
  reload(): void {
    this.page.reload();
  }

  openDevTools(): void {
    this.page.openTools();
  }

  executeJavascript(code: string): Promise<unknown> {
    return this.page.run(code, { userGesture: true });
  }

  finishLoad(listener: () => void): void {
    this.page.on('load-finished', listener);
  }

  failLoad(listener: (failure: LoadFailure) => void): void {
    this.page.on('load-failed', listener);
  }

  private act(what: string, work: () => void): void {
    BvLog.debug(`${what}_开始_type:${this.type},name:${this.name}`);
    try {
      work();
      BvLog.debug(`${what}_结束`);
    } catch (error) {
      BvLog.error(`${what}异常: name:${this.name} ,${(error as Error).message}`);
    }
  }
}
