import { BvmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { KRVBrowserView } from './KRVBrowserView';
import type { ViewQuery } from './types';
import { ViewStack } from './ViewStack';

export interface EyeModeOptions {
  isOpen: boolean;
  /** Red, green and blue, "202,239,209". */
  color?: string;
}

/** What the client does inside the pages of a window's views. */
export class ViewPages extends ViewStack {
  protected __EyeModeOptions__: EyeModeOptions = { isOpen: false };

  /** Tells a page that has just loaded which view it is. */
  async viewInjectJavascript(
    view: KRVBrowserView,
    parentName: string | undefined,
    name: string,
    sourceType: number | string | undefined,
  ): Promise<void> {
    await view
      .executeJavascript(developerKeys(view.parentId))
      .catch(({ message }: Error) => BvmLog.info('viewInjectJavascript devStr', message));
    await view.executeJavascript(identity(name, sourceType, parentName)).catch(({ message }: Error) => {
      BvmLog.error('viewInjectJavascript', message);
      // Whoever develops the page looks for the reason there.
      return view.executeJavascript(`console.log(${JSON.stringify(message)})`).catch(() => undefined);
    });
  }

  /** Gives the key by which the style can be removed. */
  async insertCssToBrowserView({ cssCode, ...query }: ViewQuery & { cssCode: string }): Promise<string | undefined> {
    const view = this.getBrowserView(query);
    if (!view) {
      BvmLog.info(`BV注入CSSCode_失败_options:${JSON.stringify(query)}_未获取到对应BV`);
      return undefined;
    }
    try {
      const key = await view.page.insertStyle(cssCode);
      BvmLog.debug(`BV注入CSSCode_结束_res:${key}`);
      return key;
    } catch (error) {
      BvmLog.error(`BV注入CSSCode_异常_${errorJson(error)}`);
      return undefined;
    }
  }

  async removeBrowserViewInsertedCss({ key, ...query }: ViewQuery & { key: string }): Promise<true | undefined> {
    const view = this.getBrowserView(query);
    if (!view) {
      BvmLog.info(`移除某BV注入的CSSCode_失败_options:${JSON.stringify({ ...query, key })}_未获取到对应BV`);
      return undefined;
    }
    try {
      await view.page.removeStyle(key);
      BvmLog.debug('移除某BV注入的CSSCode_结束_res:');
      return true;
    } catch (error) {
      BvmLog.error(`[移除某BV注入的CSSCode]_异常_${errorJson(error)}`);
      return undefined;
    }
  }

  /** Runs the code in the view's page, once that has loaded; nobody waits for it. */
  executeJavaScript({ code, ...query }: ViewQuery & { code: string }): void {
    const view = this.getBrowserView(query);
    if (!view) {
      BvmLog.info(`向BV注入JS_失败_options:${JSON.stringify({ ...query, code })}_未找到对应BV`);
      return;
    }
    view.executeJavascript(code).catch((error: unknown) => BvmLog.error(`向BV注入JS_异常_${errorJson(error)}`));
  }

  setBrowserViewResetZoom(query: ViewQuery): void {
    const page = this.getBrowserViewWebContent(query);
    page?.setZoom(1);
    page?.setPinchLimits(1, 1);
    BvmLog.debug(page ? 'BV还原页面缩放比例' : 'BV不存在不还原页面缩放比例');
  }

  /** Views that are made later get the same. */
  eyeMode(options: EyeModeOptions): void {
    this.__EyeModeOptions__ = options;
    for (const view of this.all()) this.applyEyeMode(view);
  }

  protected applyEyeMode(view: KRVBrowserView, seconds?: number): void {
    const { isOpen, color } = this.__EyeModeOptions__;
    if (isOpen) view.openProtectionEyeMode(color, seconds);
    else view.closeProtectionEyeMode();
  }
}

/**
 * Shift with Z or B opens the developer tool of the window, but not where they write a capital letter. With Ctrl the
 * window's own shortcut opens one, and a key that is held would open dozens.
 */
const developerKeys = (windowId: number): string => `document.onkeydown = (event) => {
  if (!event.shiftKey || event.ctrlKey || event.metaKey || event.repeat) return;
  const [target] = event.composedPath();
  if (target.isContentEditable || target.matches?.('input, textarea, select')) return;
  if (event.keyCode === 90 || event.keyCode === 66) {
    ZI2Dodeve.invokeMethod.openDevTool(${JSON.stringify(String(windowId))});
  }
};`;

/** Names come from pages: as JSON they cannot become a part of the script. */
function identity(name: string, sourceType: number | string | undefined, parentName: string | undefined): string {
  const lines = [
    `ZI2Dodeve.__browserViewName__ = ${JSON.stringify(name)};`,
    `ZI2Dodeve.__sourceType__ = ${JSON.stringify(String(sourceType))};`,
  ];
  if (parentName) lines.push(`window.__parentBVName__ = ${JSON.stringify(parentName)};`);
  return lines.join('\n');
}
