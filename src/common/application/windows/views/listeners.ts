import { BrowserViewNameAlias, CatchStatus, ContainerFlag } from '@/enum/container';
import { CR_TYPE } from '@/enum/crash';
import { CrashedEventName } from '@/enum/ipc';
import { BvLog, feLogger } from '@/logger';
import { FlowHookId, v2MonitorManage } from '@/common/monitor';
import { recordCrash } from '../crashRecord';
import type { KRVBrowserView } from './KRVBrowserView';
import type { CrashNotice } from './types';

/** Of the course-ware's many lines only those go to the log that it marks so. */
const COURSEWARE_MARK = '【logcat action】';

/** What goes wrong in a view's page is reported under the name that the view has by then. */
export function listenToView(view: KRVBrowserView): void {
  const { page } = view;
  const reportError = (extcode: string): void =>
    v2MonitorManage.containerError({
      catch: CatchStatus.EVENT,
      type: ContainerFlag.BV,
      extcode,
      name: view.name,
      id: view.id,
    });
  const reportCrash = (): void =>
    v2MonitorManage.perfomaceForBWBV({ hookid: FlowHookId.CRASHED, name: view.name, type: view.type ?? '' });

  page.on('console', ({ message }) => {
    if (view.name === BrowserViewNameAlias.COURSECONTAINER && !message.startsWith(COURSEWARE_MARK)) return;
    feLogger(`【${view.name}】`, message);
  });
  page.on('load-failed', (failure) => {
    reportError(`BV_加载页面失败_did-fail-load:${JSON.stringify(failure)}`);
    reportCrash();
  });
  page.on('responsive', () => reportError('BV_webContents渲染进程卡死恢复了_responsive'));
  page.on('unresponsive', () => {
    reportError('BV_webContents渲染进程卡死了_unresponsive');
    reportCrash();
  });
  page.on('plugin-crashed', (plugin, version) => {
    const text = `BV的webContents插件崩溃_plugin-crashed:${plugin},${version}`;
    BvLog.info(text);
    reportError(text);
    reportCrash();
    recordCrash({ cr: CR_TYPE.BVPLUGIN, elename: plugin });
  });
  page.on('gone', (details) => {
    const notice: CrashNotice = { ...details, name: view.name, type: ContainerFlag.BV };
    reportError(`BV_webContents渲染进程崩溃了_crashed:${view.url}`);
    BvLog.info(`BV渲染进程崩溃_reason:${details.reason} ${view.name}`);
    page.send(CrashedEventName.RenderProcessGone, notice);
    reportError(`BV_webContents渲染进程崩溃_render-process-gone:${JSON.stringify(details)}`);
    reportCrash();
    recordCrash({ cr: CR_TYPE.BV, elename: view.name, elereason: details.reason });
    view.emit(CrashedEventName.RenderProcessGone, notice);
  });
}
