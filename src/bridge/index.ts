// One import for modules that hook into the application's life. The client itself loads none of it; `src/app` does.
export * as CONSTANTS from '@/config';
export { studentAppConfig as appConfig } from '@/config/studentAppConfig';
export * from '@/enum';
export { default as AppEvent } from '@/lifecycle/AppEvent';
export * as utils from '@/utils';
export { App } from './App';
export * from './facades';

/** Names that are kept free for further facades. */
export const exportObj = {
  store: { memoryData: {}, commonData: {}, storeData: {} },
  launchWindow: {},
  liveRoomWindow: {},
  lcsClient: { subscribe(_signData: unknown): void {} },
  signalManager: {},
  globalEvents: {},
  hybridManager: {},
  updateManager: {},
  doubleCloud: {},
  grayManager: {},
  monitorManager: {},
  lectureDownloadManager: {},
};
