// @offered: this file.
import { EventEmitter } from 'node:events';
import { _isTips_ } from '@/config/testEnvironment';
import type { HostPage, HostWindow, PageEvents, WindowEvents, WindowOptions } from '@/shell';
import { BwmLog } from '@/logger';
import { BrowserWindowController } from '../BrowserWindowController';
import { isWebAddress, type LoadOptions, open } from '../open';

/**
 * The constructor passes these names on unchanged. `satisfies` rejects a name that the window does
 * not know, while `as const` keeps the literal names for the typed `on` calls.
 */
const windowEvents = [
  'closed',
  'close',
  'unresponsive',
  'responsive',
  'show',
] as const satisfies (keyof WindowEvents)[];
const pageEvents = [
  'load-finished',
  'dom-ready',
  'load-failed',
  'script-error',
  'gone',
  'plugin-crashed',
] as const satisfies (keyof PageEvents)[];

/** One plain window, which emits the events of its window and page. */
export class KRVBrowserWindow extends EventEmitter {
  /**
   * Private, so callers reach the window only through the members below. The getters ask it anew
   * on each read and store nothing.
   */
  private readonly window: HostWindow;

  constructor(options?: WindowOptions, controller = BrowserWindowController.getInstance()) {
    super();
    this.window = controller._create(options);
    // Arguments go on in their order, so a listener here gets what a listener of the window itself
    // would get.
    for (const name of windowEvents) this.window.on(name, (...args) => void this.emit(name, ...args));
    for (const name of pageEvents) this.page.on(name, (...args) => void this.emit(name, ...args));
  }

  get page(): HostPage {
    return this.window.page;
  }

  get id(): number {
    return this.window.id;
  }

  get url(): string {
    return this.page.url();
  }

  get contentSize(): [width: number, height: number] {
    return this.window.contentSize();
  }

  get isDestroyed(): boolean {
    return this.window.isDestroyed();
  }

  /** Returns whether the page has loaded. */
  async loadURL(url: string, options?: LoadOptions): Promise<boolean> {
    try {
      // Only web addresses go through `_isTips_`; local paths and file addresses reach `open` as
      // they are. `open` is async, so even an error thrown before the load begins arrives as a
      // rejection, is logged below and gives false.
      await open(this.page, isWebAddress(url) ? _isTips_(url) : url, options);
      return true;
    } catch (error) {
      BwmLog.error(`loadURL ${url} error: ${(error as Error).message}`);
      return false;
    }
  }

  openDevTools(): void {
    this.page.openTools();
  }

  executeJavascript(code: string): Promise<unknown> {
    return this.page.run(code, { userGesture: true });
  }

  show(): void {
    this.window.show();
  }

  hide(): void {
    this.window.hide();
  }

  destroy(): void {
    // The tools belong to the page, which is reached through the window, so they are closed while
    // the window still exists.
    if (this.page.toolsOpen()) this.page.closeTools();
    this.window.destroy();
  }

  toggleMax(): void {
    if (this.window.isMaximized()) this.window.unmaximize();
    else this.window.maximize();
  }

  /** Does nothing: this kind of window has no eye protection. */
  eyeMode(): void {}
}
