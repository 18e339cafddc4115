// The page's method for each request. What the method sends is said by the key before its name:
// - `bare`: the ids of the asking window and page;
// - `signed`: these ids, with the method's options, which win over them;
// - `plain`: the method's argument as it is;
// - `empty`: nothing;
// - `told`: the argument as it is, and the page gets nothing back;
// - `own`: whatever the function of that name in `invoke.ts`, `schoolAndFiles.ts` or beside them sends.
// The rows stay apart from the contract's, whose checks would make every page's bootstrap script a tenth slower.
import type { commonMessages, systemMessages } from '../../sharedIPC/v2/messages';
import type { commonRequests } from '../../sharedIPC/v2/requests';
import type { monitorRequests, systemRequests } from '../../sharedIPC/v2/requests/machine';
import type { nativeUIRequests, viewRequests } from '../../sharedIPC/v2/requests/room';
import type { MethodTable } from './requests';

const nested = (options: unknown) => ({ options });
const done = (): true => true;
const nothing = (): void => {};

/** `ZI2Dodeve.invokeMethod` */
export const commonMethods = {
  // The room window itself.
  EV2Max: { bare: 'max' },
  EV2Mini: { bare: 'mini' },
  EV2IsMax: { bare: 'isMax' },
  EV2GetContentSize: { bare: 'getContentSize' },
  EV2SetBrowserViewResetZoom: { bare: 'setBrowserViewResetZoom' },
  EV2IsSupportEyepro: { bare: 'isSupportEyepro' },
  EV2EyeproMode: { signed: 'eyeproMode' },
  EV2ScreenShot: { signed: 'screenShot' },
  EV2CreateCourseBV: { signed: 'createCourseBV' },

  // The way into the class, through it and out of it.
  LectureBootstrap: { signed: 'lectureBootstrap' },
  LectureStart: { signed: 'lectureStart' },
  LectureClose: { signed: 'lectureClose' },
  LectureSwitch: { signed: 'lectureSwitch' },
  LectureRestart: { signed: 'lectureRestart' },
  EV2ExitClassRoom: { bare: 'exitClassRoom' },
  EV2GoClassRoom: { plain: 'goClassRoom', send: (options) => [options], gives: done, otherwise: '' },
  EV2IsGoClassRoom: { signed: 'isGoClassRoom' },
  EV2RegEnterRoomFlowConfig: { plain: 'registerEnterRoomFlowConfig', gives: done, otherwise: false },
  EV2RegEnterRoomPageConfig: { plain: 'registerEnterRoomPageConfig', gives: done, otherwise: undefined, logName: '' },
  EV2PageSwitch: { plain: 'pageSwitch', send: (from, to, config) => ({ from, to, config }), otherwise: undefined },
  PCStageSwitch: {
    plain: 'PCStageSwitch',
    send: (stage, options) => ({ stage, options }),
    gives: done,
    otherwise: false,
  },
  EV2RegisterContainerConfig: { told: 'registerContainerConfig' },
  hookFinished: { told: 'hookFinished' },
  recoverFinished: { told: 'recoverFinished', send: nothing },
  EV2RealTimeClient: {
    plain: 'realTimeClient',
    send: (type, data) => ({ type, data }),
    gives: 'data',
    otherwise: undefined,
  },
  TriggerPCEvent: {
    plain: 'triggerPCEvent',
    send: (eventName, data) => ({ eventName, data }),
    gives: done,
    otherwise: {},
  },

  // Data of pages and of the client.
  EV2FeStorageLocalData: { signed: 'feStorageLocalData' },
  PCGetMemoryData: { plain: 'getMemoryData', send: (key) => ({ key }), gives: 'data', otherwise: undefined },
  PCSetMemoryData: {
    plain: 'setMemoryData',
    send: (key, value) => ({ key, value }),
    gives: done,
    otherwise: undefined,
  },
  GetAppInfo: { bare: 'getAppInfo' },
  EV2GetBaseOrigin: { empty: 'getBaseOrigin', gives: 'data', otherwise: undefined },
  EV2MarkPoint: { plain: 'markPoint', send: (type, data) => ({ type, data }), gives: 'data', otherwise: undefined },
  EV2ExecuteMethod: {
    plain: 'executeMethod',
    send: (method, options) => ({ method, options }),
    gives: 'data',
    otherwise: null,
  },

  // Folders, files, uploads, and programs that pages start.
  EV2GetAppDataTempDirectory: { bare: 'getAppDataTempDirectory' },
  GetPCPathConfig: { empty: 'getPCPathConfig', gives: 'data', otherwise: {} },
  GetChildrenPath: {
    plain: 'getChildrenPath',
    send: (parentPath, desc = true) => ({ parentPath, desc }),
    gives: 'data',
    otherwise: {},
  },
  EV2GetScreenShotPath: { empty: 'getScreenShotPath', gives: 'data', otherwise: undefined },
  EV2FileReader: { own: 'fileReader' },
  EV2SaveImg: { plain: 'saveImg' },
  EV2DeletePic: { signed: 'deletePic' },
  EV2UploadFile: { signed: 'uploadFile' },
  EV2GetFeedbackData: { plain: 'getFeedbackData' },
  EV2Explorer: { signed: 'explorer' },
  PCTrySpawn: { plain: 'trySpawn', gives: done, otherwise: true },
  PCTryExec: { plain: 'tryExec', gives: done, otherwise: true },
  PCTryExecFile: { plain: 'tryExecFile', gives: done, otherwise: true },

  // Course-ware, skins and other downloads.
  PCDownloadFile: { plain: 'downloadFile', send: (config) => ({ config }), gives: 'data', otherwise: {} },
  EV2DownloadTheme: {
    plain: 'DownloadTheme',
    send: (resourceList, courseIdOrLessonId) => ({ resourceList, courseIdOrLessonId }),
    gives: nothing,
    otherwise: false,
  },
  EV2DownloadThemeV2: {
    plain: 'downloadThemeV2',
    send: (resourceList) => ({ resourceList }),
    gives: nothing,
    otherwise: false,
    logName: 'DownloadThemeV2',
  },
  AssetsCheck: { own: 'AssetsCheck' },

  // Requests to the school, which the client makes for pages that cannot make them themselves.
  EV2HttpRequest: { own: 'httpRequst' },
  EV2CoreHttpRequest: { own: 'core_httpRequest' },

  // The machine and its network, as `ZI2Dodeve.invokeMethod` has them.
  EV2GetOSVersion: { bare: 'getOSVersion' },
  EV2ApmSwitchMatch: { bare: 'apmSwitchMatch' },
  EV2TestAiSdk: { signed: 'testAiSdk' },
  EV2IsNetWorkAlive: { bare: 'isNetWorkAlive' },
  EV2PingCheck: { bare: 'pingCheck' },

  // Logs of pages.
  EV2UpLoadPerformanceLog: { signed: 'upLoadPerformanceLog' },
  EV2UpLoadHealthLog: { signed: 'upLoadHealthLog' },
} as const satisfies MethodTable<typeof commonRequests>;

/** `ZI2Dodeve.bvManager` */
export const viewMethods = {
  EV2CreateBrowserView: { signed: 'createBrowserView', send: (options) => ({ zIndex: 4999, ...(options as object) }) },
  EV2DestroyBrowserView: { signed: 'destroyBrowserView' },
  EV2UpdateBrowserView: { signed: 'updateBrowserView' },
  EV2SetTopBrowserView: { signed: 'setTopBrowserView', send: nested },
  EV2SetBottomBrowserView: { signed: 'setBottomBrowserView', send: nested },
  EV2DestroyAllBrowserView: { bare: 'destroyAllBrowserView' },
  EV2GetTopBrowserView: { empty: 'getTopBrowserView' },
  EV2GetBottomBrowserView: { empty: 'getBottomBrowserView' },
  EV2JudgeTopBrowserView: { plain: 'judgeTopBrowserView', send: (...views) => views.reverse() },
  EV2CallbackNative: {
    signed: 'callbackNative',
    send: (name, data) => ({ name, data }),
    otherwise: undefined,
    logName: 'IPCEV2CallbackNative:',
  },
  EV2SetBrowserViewStatus: { signed: 'setBrowserViewStatus' },
  EV2GetBrowserViewIdNameMap: { empty: 'getBrowserViewIdNameMap' },
  EV2InsertCssToBrowserView: { plain: 'insertCssToBrowserView' },
  EV2RemoveBrowserViewInsertedCss: { plain: 'removeBrowserViewInsertedCss' },
  EV2ExecuteJavaScript: { plain: 'executeJavaScript' },
  EV2GetBrowserViewInfo: { plain: 'getBrowserViewInfo' },
  EV2HasBrowserView: { plain: 'hasBrowserView', gives: (answer) => answer === true },
  EV2SetMiniSizeBrowserView: { signed: 'setMiniSizeBrowserView' },
  EV2SetDefaultSizeBrowserView: { signed: 'setDefaultSizeBrowserView' },
} as const satisfies MethodTable<typeof viewRequests>;

/** `ZI2Dodeve.system` */
export const systemMethods = {
  EV2GetVolume: { empty: 'getVolume' },
  EV2GetNetwork: { empty: 'getNetwork' },
  EV2GetAppInfo: { empty: 'getAppInfo' },
  EV2GetCpuUsage: { empty: 'getCpuUsage' },
} as const satisfies MethodTable<typeof systemRequests>;

/** `ZI2Dodeve.monitor` */
export const monitorMethods = {
  EV2NodePlayerError: { plain: 'nodePlayerError' },
  EV2NodePlayerUbs: { plain: 'nodePlayerUbs' },
  EV2GetSimpleLog: { empty: 'getSimpleLog' },
  EV2MarkPerfLog: { plain: 'markPerfLog', send: (extMsg) => ({ extMsg }) },
} as const satisfies MethodTable<typeof monitorRequests>;

/** `ZI2Dodeve.clientUI` */
export const nativeUIMethods = {
  UICallToastCreate: { own: 'toast' },
  UICallToastDestroy: { own: 'toast' },
  UICallDialogCreate: { own: 'dialog' },
  UICallDialogDestroy: { own: 'dialog' },
} as const satisfies MethodTable<typeof nativeUIRequests>;

/** Messages that `ZI2Dodeve.invokeMethod` sends, and those of `ZI2Dodeve.system`. */
export const commonSenders = {
  EV2StartIdleDownload: { own: 'startIdleDownload' },
  EV2Courseware2: { own: 'courseware' },
  EV2CoursewareAI: { own: 'coursewareAI' },
  EV2ReadyPage: { own: 'EV2ReadyPage' },
  EV2GeneralGetFile: { own: 'generalGetFile' },
  EV2BeforeBwClose: { own: 'beforeBwClose' },
  EV2ContainerPeriod: { own: 'watchSignalContainerChange' },
  EV2Notice: { own: 'notice' },
} as const satisfies MethodTable<typeof commonMessages>;
export const systemSenders = {
  EV2SystemLock: { own: 'systemLock' },
  EV2ListenNetwork: { own: 'listenNetwork' },
  EV2ListentVolume: { own: 'listenVolume' },
} as const satisfies MethodTable<typeof systemMessages>;
