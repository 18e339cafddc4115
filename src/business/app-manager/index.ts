import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { AppManager } from './AppBusinessManager';

export * from '@/business/room/app-flow-entry';
export { AppManager };

/** Downloads and course-ware start a second later, so that the first windows open without delay. */
const SUBMODULES_AFTER_MS = 1000;

export default async function startAppManager(): Promise<void> {
  AppManager.init();
  globalEventHub.on(IAppGlobalEventEnum.APP_READY, () => {
    setTimeout(() => AppManager.initSubmodules(), SUBMODULES_AFTER_MS);
  });
}
