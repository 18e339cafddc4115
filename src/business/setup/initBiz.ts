import { childProcess } from '@/common/application/child-process';
import { LocalLoadManager } from '@/common/localLoadManager';
import { apmTool } from '@/common/monitor';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { systemInfoV2 } from '@/common/system/os/sysInfo';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { APPInitLog } from '@/logger';
import { customProtocol } from '@/service/localServer';
import { BeforeClass } from '../BaseLaunchService';
import { getMainWindow } from '../BaseLaunchService/window';
import { endWithClass } from '../room/endOfClass';
import { startUp } from './startUp';

/** Listens to the events of the application. Must run before the host is ready, because that is one of the events. */
export default async function initBiz(): Promise<void> {
  globalEventHub.on(Event.ACTIVATE, () => {
    if (getMainWindow()?.isDestroyed()) BeforeClass.createMainWindow(host.network.isOnline());
  });
  // A connection with a wrong certificate is always refused, because somebody else could read it.
  globalEventHub.on(Event.APP_CERTIFICATE_ERROR, (_event, _page, url, error, _certificate, answer) => {
    APPInitLog.error('证书错误', url, error);
    apmTool._log2APM({ certificate_error: 1, url });
    answer(false);
  });
  globalEventHub.on(Event.APP_WILL_QUIT, () => {
    APPInitLog.info('应用进程关闭');
    childProcess.clearCache();
    childProcess.exit();
    // At the end of this process, another computer may have the data folder already.
    localData._close();
  });
  globalEventHub.on(Event.APP_READY, () => void startUp());
  globalEventHub.on(Event.APP_INDEXED_LAUNCHED, () => void homePageLoaded());
  globalEventHub.on(Event.CHILD_PROCESS_GONE, (_event, details) =>
    APPInitLog.error('child-process-gone:子进程崩溃', JSON.stringify(details)),
  );
  endWithClass();
  // The host accepts the client's own schemes only before it is ready.
  customProtocol();
}

async function homePageLoaded(): Promise<void> {
  // The host knows the displays only once it has shown a page.
  systemInfoV2.getScreenInfo();
  await ApmSwitchMatch.getOfflineResourceConfig();
  await ApmSwitchMatch.handleGetGlobalConfig();
  APPInitLog.info('开始请求离线资源包');
  void LocalLoadManager.getInstance().init();
}
