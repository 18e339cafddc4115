import { host } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { APPInitLog } from '@/logger';
import { BeforeClass, getMainWindow } from '../BaseLaunchService';
import { startUp } from './startUp';
import { steps } from './steps';

/** Listens for what happens to the application. Before the host is ready, since that is one of these things. */
export default async function initBiz(): Promise<void> {
  globalEventHub.on(Event.ACTIVATE, () => {
    if (getMainWindow()?.isDestroyed()) BeforeClass.createMainWindow(host.network.isOnline());
  });
  // No lesson is worth a connection that somebody else may read.
  globalEventHub.on(Event.APP_CERTIFICATE_ERROR, (_page, url, error, answer) => {
    APPInitLog.error('证书错误', url, error);
    answer(false);
  });
  globalEventHub.on(Event.APP_WILL_QUIT, () => {
    APPInitLog.info('应用进程关闭');
    steps.clearCache();
    steps.endOtherProcesses();
  });
  globalEventHub.on(Event.APP_READY, () => void startUp());
  globalEventHub.on(Event.APP_INDEXED_LAUNCHED, () => void homePageLoaded());
  globalEventHub.on(Event.CHILD_PROCESS_GONE, (details) =>
    APPInitLog.error('child-process-gone:子进程崩溃', JSON.stringify(details)),
  );
  steps.registerSchemes();
}

async function homePageLoaded(): Promise<void> {
  await steps.readOfflineResourceSwitch();
  await steps.readGlobalConfiguration();
  APPInitLog.info('开始请求离线资源包');
  steps.startModulePackages();
}
