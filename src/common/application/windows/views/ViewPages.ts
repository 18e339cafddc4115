import type { ViewQuery } from '@/enum/views';
import { BvmLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import type { KRVBrowserView } from './KRVBrowserView';
import type { EyeModeOptions, MessageInfo, MessageTarget } from './types';
import type { ViewRegistry } from './ViewRegistry';

/** What the client does inside the pages of a window's views. */
export class ViewPages {
  private __EyeModeOptions__: EyeModeOptions = { isOpen: false };

  constructor(private readonly registry: ViewRegistry) {}

  /** Sends to one view, or to all views if the target names none. */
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

  /** Tells a page that has just loaded which view it is. */
  async viewInjectJavascript(
    view: KRVBrowserView,
    parentName: string | undefined,
    name: string,
    sourceType: unknown,
  ): Promise<void> {
    const { page } = view;
    await page
      .run(developerKeys(view.parentId))
      .catch(({ message }: Error) => BvmLog.info('viewInjectJavascript devStr', message));
    await page.run(identity(name, sourceType, parentName)).catch(({ message }: Error) => {
      BvmLog.error('viewInjectJavascript', message);
      // Developers of the page look for the reason in its console.
      return page.run(`console.log(${JSON.stringify(message)})`).catch(() => undefined);
    });
  }

  /** Returns the key by which the style can be removed. */
  async insertCssToBrowserView({ cssCode, ...query }: ViewQuery & { cssCode: string }): Promise<string | undefined> {
    const view = this.registry.getBrowserView(query);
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
    const view = this.registry.getBrowserView(query);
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

  /** Runs the code in the view's page as soon as the page has loaded. Nobody waits for the result. */
  executeJavaScript({ code, ...query }: ViewQuery & { code: string }): void {
    const view = this.registry.getBrowserView(query);
    if (!view) {
      BvmLog.info(`向BV注入JS_失败_options:${JSON.stringify({ ...query, code })}_未找到对应BV`);
      return;
    }
    view.executeJavascript(code).catch((error: unknown) => BvmLog.error(`向BV注入JS_异常_${errorJson(error)}`));
  }

  /** @offered */
  setBrowserViewResetZoom(query: ViewQuery): void {
    const page = this.registry.getBrowserViewWebContent(query);
    page?.setZoom(1);
    BvmLog.debug(page ? 'BV还原页面缩放比例' : 'BV不存在不还原页面缩放比例');
  }

  /** Applies to all views of the window, and to those that are made later. */
  eyeMode(options: EyeModeOptions): void {
    this.__EyeModeOptions__ = options;
    for (const view of this.registry.all()) this.applyEyeMode(view);
  }

  applyEyeMode(view: KRVBrowserView, seconds?: number): void {
    const { isOpen, color } = this.__EyeModeOptions__;
    if (isOpen) view.openProtectionEyeMode(color, seconds);
    else view.closeProtectionEyeMode();
  }

  private receivers(name: string | undefined, id: number | undefined): KRVBrowserView[] {
    if (!name && !id) return this.registry.all();
    const view = name ? this.registry.getBrowserViewByName(name) : this.registry.getBrowserViewById(id!);
    if (view) return [view];
    BvmLog.info(`通过${name ? `name获取BV_失败_name:${name}` : `id获取BV_失败_id:${id}`}_未获取到对应BV`);
    return [];
  }
}

/**
 * Shift with Z or B opens the window's developer tool, except in fields, where these keys write capital letters.
 * With Ctrl held the window's own shortcut opens the tool. A key that is held down would open dozens.
 */
const developerKeys = (windowId: number): string => `document.addEventListener('keydown', (event) => {
  if (!event.shiftKey || event.ctrlKey || event.metaKey || event.repeat) return;
  const [target] = event.composedPath();
  if (target.isContentEditable || target.matches?.('input, textarea, select')) return;
  if (event.keyCode === 90 || event.keyCode === 66) {
    ZI2Dodeve.invokeMethod.openDevTool(${JSON.stringify(String(windowId))});
  }
});`;

/** Names come from pages. Written as JSON, they cannot add code to the script. */
function identity(name: string, sourceType: unknown, parentName: string | undefined): string {
  const lines = [
    `ZI2Dodeve.__browserViewName__ = ${JSON.stringify(name)};`,
    `ZI2Dodeve.__sourceType__ = ${JSON.stringify(String(sourceType))};`,
  ];
  if (parentName) lines.push(`window.__parentBVName__ = ${JSON.stringify(parentName)};`);
  return lines.join('\n');
}
