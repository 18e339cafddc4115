// Channel names of the second-generation page API for modules that refer to them by constants. They stay letter for
// letter, odd spellings included. A new request needs no entry here: its row in the contract names it.

/** Requests of pages. Each gets one answer. */
export const IpcMainHandleChannel = {
  GetAppInfo: 'GetAppInfo',
  EV2GetOSVersion: 'EV2GetOSVersion',
  EV2IsSupportEyepro: 'EV2IsSupportEyepro',
  EV2IsNetWorkAlive: 'EV2IsNetWorkAlive',
  EV2PingCheck: 'EV2PingCheck',
  EV2ApmSwitchMatch: 'EV2ApmSwitchMatch',
  EV2GetBaseOrigin: 'EV2GetBaseOrigin',
  PCPathConfig: 'GetPCPathConfig',
  GetChildrenPath: 'GetChildrenPath',
  Ev2AssetsCheck: 'AssetsCheck',
  EV2GetAppDataTempDirectory: 'EV2GetAppDataTempDirectory',
  EV2GetScreenShotPath: 'EV2GetScreenShotPath',
  EV2Max: 'EV2Max',
  EV2Mini: 'EV2Mini',
  EV2IsMAx: 'EV2IsMax',
  EV2GetContentSize: 'EV2GetContentSize',
  EV2SetBrowserViewResetZoom: 'EV2SetBrowserViewResetZoom',
  EV2EyeproMode: 'EV2EyeproMode',
  EV2CreateCourseBV: 'EV2CreateCourseBV',
  EV2FeStorageLocalData: 'EV2FeStorageLocalData',
  PCGetMemoryData: 'PCGetMemoryData',
  PCSetMemoryData: 'PCSetMemoryData',
  EV2RegisterContainerConfig: 'EV2RegisterContainerConfig',
  EV2Explorer: 'EV2Explorer',
  EV2ScreenShot: 'EV2ScreenShot',
  EV2SaveImg: 'EV2SaveImg',
  EV2DeletePic: 'EV2DeletePic',
  EV2StartUpload: 'EV2StartUpload',
  EV2UploadFile: 'EV2UploadFile',
  EV2FileReader: 'EV2FileReader',
  PCDownloadFile: 'PCDownloadFile',
  EV2DownloadTheme: 'EV2DownloadTheme',
  EV2DownloadThemeV2: 'EV2DownloadThemeV2',
  EV2GetFeedbackData: 'EV2GetFeedbackData',
  EV2HttpRequest: 'EV2HttpRequest',
  EV2CoreHttpRequest: 'EV2CoreHttpRequest',
  EV2UpLoadPerformanceLog: 'EV2UpLoadPerformanceLog',
  EV2UpLoadHealthLog: 'EV2UpLoadHealthLog',
  EV2logcat: 'EV2logcat',
  EV2MarkPoint: 'EV2MarkPoint',
  EV2GoClassRoom: 'EV2GoClassRoom',
  EV2IsGoClassRoom: 'EV2IsGoClassRoom',
  EV2ExitClassRoom: 'EV2ExitClassRoom',
  EV2RegEnterRoomPageConfig: 'EV2RegEnterRoomPageConfig',
  EV2RegEnterRoomFlowConfig: 'EV2RegEnterRoomFlowConfig',
  EV2PageSwitch: 'EV2PageSwitch',
  PCStageSwitch: 'PCStageSwitch',
  EV2RealTimeClient: 'EV2RealTimeClient',
  TriggerPCEvent: 'TriggerPCEvent',
  EV2ExecuteMethod: 'EV2ExecuteMethod',
  EV2ContainerHookFinished: 'hookFinished',
  EV2ContainerRecoverFinished: 'recoverFinished',
  Ev2TrySpawn: 'PCTrySpawn',
  Ev2TryExec: 'PCTryExec',
  Ev2TryExecFile: 'PCTryExecFile',
  EV2TestAiSdk: 'EV2TestAiSdk',
  EV2OpenDevTool: 'openDevTool',
  IpcLectureDownloadChannel: 'IpcLectureDownloadChannel',
  EV2UploadPhotoToCDN: 'EV2UploadPhotoToCDN',
  EV2MethodNotFound: 'EV2MethodNotFound',
  EV2StartClassService: 'EV2StartClassService',
  Ev2CreateClassRooM: 'Ev2CreateClassRooM',
  EV2SCS: 'EV2SCS',
  EV2mvpExerciseFinish: 'EV2mvpExerciseFinish',
  EV2CoursewareControl: 'EV2CoursewareControl',
  testChannel: '__TEST__',
} as const;
export type IpcMainHandleChannel = (typeof IpcMainHandleChannel)[keyof typeof IpcMainHandleChannel];

/** Requests to the view manager of the page's window. */
export const IpcBrowserViewManagerChannel = {
  EV2GetBrowserViewIdNameMap: 'EV2GetBrowserViewIdNameMap',
  EV2InsertCssToBrowserView: 'EV2InsertCssToBrowserView',
  EV2RemoveBrowserViewInsertedCss: 'EV2RemoveBrowserViewInsertedCss',
  EV2GetTopBrowserView: 'EV2GetTopBrowserView',
  EV2GetBottomBrowserView: 'EV2GetBottomBrowserView',
  EV2GetBrowserViews: 'EV2GetBrowserViews',
  EV2JudgeTopBrowserView: 'EV2JudgeTopBrowserView',
  EV2SetBrowserViewStatus: 'EV2SetBrowserViewStatus',
  EV2CreateBrowserView: 'EV2CreateBrowserView',
  EV2DestroyBrowserView: 'EV2DestroyBrowserView',
  EV2UpdateBrowserView: 'EV2UpdateBrowserView',
  EV2SetTopBrowserView: 'EV2SetTopBrowserView',
  EV2SetBottomBrowserView: 'EV2SetBottomBrowserView',
  EV2DestroyAllBrowserView: 'EV2DestroyAllBrowserView',
  EV2CallbackNative: 'EV2CallbackNative',
  EV2ExecuteJavaScript: 'EV2ExecuteJavaScript',
  EV2GetBrowserViewInfo: 'EV2GetBrowserViewInfo',
} as const;
export type IpcBrowserViewManagerChannel =
  (typeof IpcBrowserViewManagerChannel)[keyof typeof IpcBrowserViewManagerChannel];

/** Requests to the monitoring manager. */
export const IpcMonitorChannel = {
  EV2NodePlayerError: 'EV2NodePlayerError',
  EV2NodePlayerUbs: 'EV2NodePlayerUbs',
  EV2GetSimpleLog: 'EV2GetSimpleLog',
  EV2MarkPerfLog: 'EV2MarkPerfLog',
} as const;
export type IpcMonitorChannel = (typeof IpcMonitorChannel)[keyof typeof IpcMonitorChannel];

/** Requests with which the room page drives its lecture. */
export const LectureServiceLifeCycle = {
  LectureBootstrap: 'LectureBootstrap',
  LectureStart: 'LectureStart',
  LectureClose: 'LectureClose',
  LectureUpdate: 'LectureUpdate',
  LectureRestart: 'LectureRestart',
  LectureSwitch: 'LectureSwitch',
} as const;
export type LectureServiceLifeCycle = (typeof LectureServiceLifeCycle)[keyof typeof LectureServiceLifeCycle];

/**
 * `EV2ListenNetwork`, `EV2ListentVolume` and `EV2SystemLock` are subscriptions, whose answers come on the same channel.
 * The others are requests.
 */
export const IpcSystemInfoChannel = {
  EV2GetVolume: 'EV2GetVolume',
  EV2GetNetwork: 'EV2GetNetwork',
  EV2ListenNetwork: 'EV2ListenNetwork',
  EV2ListentVolume: 'EV2ListentVolume',
  EV2SystemLock: 'EV2SystemLock',
  EV2GetAppInfo: 'EV2GetAppInfo',
  EV2GetCpuUsage: 'EV2GetCpuUsage',
} as const;
export type IpcSystemInfoChannel = (typeof IpcSystemInfoChannel)[keyof typeof IpcSystemInfoChannel];

/** File requests of the before-class pages. Answers come on the same channel. */
export const IpcFileManagerChannel = {
  FileManagerChannel: 'FileManagerChannel',
} as const;
export type IpcFileManagerChannel = (typeof IpcFileManagerChannel)[keyof typeof IpcFileManagerChannel];

/** Answers to file requests. Nothing sends them. */
export const IpcMainHandleListenChannel = {
  EV2PC_WriteFileCB: 'EV2PC_WriteFileCB',
  EV2PC_ReadFileCB: 'EV2PC_ReadFileCB',
  EV2PC_DeleteFileCB: 'EV2PC_DeleteFileCB',
} as const;
export type IpcMainHandleListenChannel = (typeof IpcMainHandleListenChannel)[keyof typeof IpcMainHandleListenChannel];

/**
 * One-way messages of pages. If there are answers, they come on the same channel. `EV2EmitReturnData` is only the
 * beginning of a name, because each relayed event has an answer channel of its own.
 */
export const IpcMainOnChannel = {
  EV2Courseware: 'EV2Courseware',
  EV2Courseware2: 'EV2Courseware2',
  EV2StartIdleDownload: 'EV2StartIdleDownload',
  EV2PreloadCourseware: 'EV2PreloadCourseware',
  EV2StopPreloadCourseware: 'EV2StopPreloadCourseware',
  EV2CoursewareAI: 'EV2CoursewareAI',
  EV2GeneralGetFile: 'EV2GeneralGetFile',
  EV2Emit: 'EV2Emit',
  EV2EmitReturnData: 'EV2EmitReturnData',
  EV2ReadyPage: 'EV2ReadyPage',
  EV2BeforeBwClose: 'EV2BeforeBwClose',
  EV2ContainerPeriod: 'EV2ContainerPeriod',
  EV2Notice: 'EV2Notice',
} as const;
export type IpcMainOnChannel = (typeof IpcMainOnChannel)[keyof typeof IpcMainOnChannel];

/** Requests for native toasts and dialogs. */
export const IpcMainUIChannel = {
  UICallToastCreate: 'UICallToastCreate',
  UICallToastDestroy: 'UICallToastDestroy',
  UICallDialogCreate: 'UICallDialogCreate',
  UICallDialogDestroy: 'UICallDialogDestroy',
} as const;
export type IpcMainUIChannel = (typeof IpcMainUIChannel)[keyof typeof IpcMainUIChannel];

/** Messages between the dialog overlay's page and the main process. */
export const IpcRenderUIChannel = {
  UICallDialogEvent: 'renderUIDialogEvent',
  UIDialogOnClick: 'renderUIDialogOnClick',
  UICallDialogDestroy: 'renderUICallDialogDestroy',
  UICallToastDestroy: 'renderUICallDialogDestroy',
} as const;
export type IpcRenderUIChannel = (typeof IpcRenderUIChannel)[keyof typeof IpcRenderUIChannel];

/** Buttons of the dialog overlay. */
export const IpcRenderUIDialogEvent = {
  CloseBtnClick: 'closeBtnClick',
  ConfirmBtnClick: 'confirmBtnClick',
  RightCloseBtnClick: 'rightCloseBtnClick',
} as const;
export type IpcRenderUIDialogEvent = (typeof IpcRenderUIDialogEvent)[keyof typeof IpcRenderUIDialogEvent];

/** Kinds of receiver of a relayed event. */
export const TargetType = {
  BW: 'browserWindow',
  BV: 'browserView',
  MAINPROCESS: 'mainProcess',
} as const;
export type TargetType = (typeof TargetType)[keyof typeof TargetType];

/** Named receivers of a relayed event. `PARENT` is the window that holds the sending view. */
export const TargetName = {
  PARENT: 'parent',
  MAINPROCESS: 'mainProcess',
} as const;
export type TargetName = (typeof TargetName)[keyof typeof TargetName];

/** Events inside pages. */
export const IpcChannelEventName = {
  DEFAULT: 'message',
  FEH5PLUGIN: '__h5PluginAction__',
  DEVPREFLOG: '__BVPrefLog__',
} as const;
export type IpcChannelEventName = (typeof IpcChannelEventName)[keyof typeof IpcChannelEventName];

/** A view's page and its manager get this event when the page's process is gone. */
export const CrashedEventName = {
  RenderProcessGone: 'RenderProcessGone',
} as const;
export type CrashedEventName = (typeof CrashedEventName)[keyof typeof CrashedEventName];
