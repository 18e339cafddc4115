import { BrowserViewNameAlias, CatchStatus, ContainerFlag } from '@/enum/container';
import type { HostPage } from '@/shell';
import { CR_TYPE } from '@/enum/crash';
import { CrashedEventName } from '@/enum/ipc';
import { BvLog, feLogger } from '@/logger';
import { FlowHookId } from '@/common/monitor';
import { recordCrash } from '../crashRecord';
import type { KRVBrowserView } from './KRVBrowserView';
import { reportError, track } from './reports';
import type { CrashNotice } from './types';

/** The course-ware writes many console lines. Only those with this mark go to the log. */
const COURSEWARE_MARK = '【logcat action】';

/** Reports what goes wrong in a view's page, under the name that the view has at that moment. */
export function listenToView(view: KRVBrowserView): void {
  const { page } = view;
  const reportFault = (extcode: string): void => reportError(CatchStatus.EVENT, extcode, view.name, view.id);
  const reportCrash = (): void => track(FlowHookId.CRASHED, view.name, view.type);

  page.on('console', ({ message }) => {
    if (view.name === BrowserViewNameAlias.COURSECONTAINER && !message.startsWith(COURSEWARE_MARK)) return;
    feLogger(`【${view.name}】`, message);
  });
  page.on('load-failed', (failure) => {
    reportFault(`BV_加载页面失败_did-fail-load:${JSON.stringify(failure)}`);
    reportCrash();
  });
  page.on('responsive', () => reportFault('BV_webContents渲染进程卡死恢复了_responsive'));
  page.on('unresponsive', () => {
    reportFault('BV_webContents渲染进程卡死了_unresponsive');
    reportCrash();
  });
  page.on('plugin-crashed', (plugin, version) => {
    const text = `BV的webContents插件崩溃_plugin-crashed:${plugin},${version}`;
    BvLog.info(text);
    reportFault(text);
    reportCrash();
    recordCrash({ cr: CR_TYPE.BVPLUGIN, elename: plugin });
  });
  page.on('gone', (details) => {
    const notice: CrashNotice = { ...details, name: view.name, type: ContainerFlag.BV };
    reportFault(`BV_webContents渲染进程崩溃了_crashed:${view.url}`);
    BvLog.info(`BV渲染进程崩溃_reason:${details.reason} ${view.name}`);
    page.send(CrashedEventName.RenderProcessGone, notice);
    reportFault(`BV_webContents渲染进程崩溃_render-process-gone:${JSON.stringify(details)}`);
    reportCrash();
    recordCrash({ cr: CR_TYPE.BV, elename: view.name, elereason: details.reason });
    view.emit(CrashedEventName.RenderProcessGone, notice);
  });
}

/**
 * An overlay that takes longer to load is no longer wanted. While another program keeps an old computer busy, it can need
 * half a minute, and the teacher waits that long for a photo.
 */
const LOAD_MS = 45_000;

/**
 * Calls `failed` when an overlay can no longer close itself: its page has crashed, hangs, does not load, or has lost
 * the page that opened it. An overlay takes every click, so the client must look after this.
 */
export function whenOverlayFails(page: HostPage, opener: HostPage | undefined, failed: (reason: string) => void): void {
  let [hasLoaded, hangs] = [false, false];
  const fail = (reason: string): void => {
    // The browser would give later overlays of this origin the same process, and they would hang too.
    if (hangs) page.endProcess();
    failed(reason);
  };
  const late = setTimeout(() => fail('load-timeout'), LOAD_MS).unref();
  const settle = (): void => {
    if (hasLoaded && !hangs) clearTimeout(late);
  };
  page.once('load-finished', () => {
    hasLoaded = true;
    settle();
  });
  page.on('responsive', () => {
    hangs = false;
    settle();
  });
  page.on('unresponsive', () => {
    hangs = true;
    // On a busy computer, a page may not answer for a while as long as it loads.
    if (hasLoaded) fail('unresponsive');
  });
  page.once('destroyed', () => clearTimeout(late));
  page.on('load-failed', ({ isMainFrame }) => isMainFrame && failed('load-failed'));
  page.on('gone', () => failed('gone'));
  if (!opener) return;
  for (const event of ['new-document', 'gone', 'destroyed'] as const) {
    const stop = opener.on(event, () => failed(`opener ${event}`));
    page.once('destroyed', stop);
  }
}
