/*
 * Hands requests about views on to the BrowserViewManager of the room window. The only state kept
 * here is the reference to that manager. Most members reach it through the `manager` getter, which
 * throws while none is set, but adding, updating and destroying a view test the field themselves
 * and answer undefined or false instead.
 */
import type { HostPage, Rect } from '@/shell';
import type { BrowserViewManager } from '../views/BrowserViewManager';
import type { EyeModeOptions, ViewInfo, ViewOptions, ViewQuery, ViewUpdate } from '../views/types';
import type { ViewRecord } from '../views/ViewRegistry';
import { RoomWindow } from './RoomWindow';

/** What can be asked of a room window about its views. Its view manager, which is there with the window, does the work. */
export abstract class RoomViews extends RoomWindow {
  browserViewManager: BrowserViewManager | undefined;

  /**
   * Called without options after a view has been added, so an implementation has to cope with
   * their absence.
   */
  abstract eyeMode(options?: EyeModeOptions): Promise<void>;

  get browserViews(): ReadonlyMap<string, ViewRecord> {
    return this.manager.browserViews;
  }

  /** Fails when the name is taken. */
  addBrowserView(options: ViewOptions): ViewInfo | { errMsg: unknown } | undefined {
    if (!this.browserViewManager) return undefined;
    const view = this.browserViewManager.createBrowserView(options);
    // Not awaited, so the caller gets its view before this has finished. It also runs when the
    // manager answered with an `errMsg`, but not when a taken name made it throw.
    void this.eyeMode();
    return view;
  }

  destroyBrowserView(query: ViewQuery): boolean | undefined {
    // False means that there is no manager or that the page could not be ended. Undefined means
    // that no view matched the query.
    return this.browserViewManager ? this.browserViewManager.destroyBrowserView(query) : false;
  }

  updateBrowserView(options: ViewUpdate): ViewInfo | undefined {
    return this.browserViewManager?.updateBrowserView(options);
  }

  /**
   * Looks in the same map that createBrowserView checks for taken names. A view leaves it before
   * its page is ended, so the answer is false even if that ending then fails.
   */
  checkAlive = (name: string): boolean => this.browserViews.has(name);
  hasBrowserView = (query: ViewQuery): boolean => this.manager.hasBrowserView(query);
  destroyAllBrowserView = (): void => this.manager.destroyAllBrowserView();
  getBrowserViewWebContent = (query: ViewQuery): HostPage | undefined => this.manager.getBrowserViewWebContent(query);

  setTopBrowserView = (view: string | ViewQuery): boolean => this.manager.setTopBrowserView(view);
  setBottomBrowserView = (view: string | ViewQuery): boolean => this.manager.setBottomBrowserView(view);
  setMiniSizeBrowserView = (query: ViewQuery): boolean => this.manager.setMiniSizeBrowserView(query);
  setDefaultSizeBrowserView = (options: ViewQuery & { bounding?: Rect }): boolean =>
    this.manager.setDefaultSizeBrowserView(options);

  /**
   * In the async members the getter is read inside the function, so a missing manager gives a
   * rejected promise. The plain members above throw at once.
   */
  getTopBrowserView = async (): Promise<ViewInfo | null> => this.manager.getTopBrowserView();
  getBottomBrowserView = async (): Promise<ViewInfo | null> => this.manager.getBottomBrowserView();
  getBrowserViews = async (): Promise<ViewInfo[]> => this.manager.getBrowserViews();
  getBrowserViewInfo = async (query: ViewQuery): Promise<ViewInfo | null> => this.manager.getOneBrowserView(query);
  getBrowserViewIdNameMap = async (): Promise<Map<number, string>> => this.manager.getIdNameMap();
  judgeTopBrowserViewIndex = async (views: ViewQuery[]): Promise<string | undefined> =>
    this.manager.judgeTopIndex(views);

  setBrowserViewStatus = async (options: ViewQuery & { status: string }): Promise<void> =>
    this.manager.setBrowserViewStatus(options);
  insertCssToBrowserView = async (options: ViewQuery & { cssCode: string }): Promise<string | undefined> =>
    this.manager.insertCssToBrowserView(options);
  removeBrowserViewInsertedCss = async (options: ViewQuery & { key: string }): Promise<true | undefined> =>
    this.manager.removeBrowserViewInsertedCss(options);
  executeJavaScriptToBrowserView = async (options: ViewQuery & { code: string }): Promise<void> =>
    this.manager.executeJavaScript(options);

  protected get manager(): BrowserViewManager {
    if (!this.browserViewManager) throw new Error('the room has no window');
    return this.browserViewManager;
  }
}
