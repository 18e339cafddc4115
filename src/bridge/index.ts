// Offered to modules that hook into the application's life, which import everything from here. The client itself does
// not load this folder; `src/app` does.
export * as CONSTANTS from './constants';
export { studentAppConfig as appConfig } from '@/config/studentAppConfig';
export * from './enumerations';
export { default as AppEvent } from '@/lifecycle/AppEvent';
export * as utils from './utilities';
export { App } from './App';
export * from './facades';

/** Names that are reserved for further facades. */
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
