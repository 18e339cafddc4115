import type {
  IpcBrowserViewManagerChannel,
  IpcMainHandleChannel,
  IpcMainUIChannel,
  IpcMonitorChannel,
  IpcSystemInfoChannel,
  LectureServiceLifeCycle,
} from '@/enum/ipc';
import { anything, type Check, record, text } from '../checks';
import { anyPage, type Arguments, type Checks, type Entry } from '../contract';
import type { RoomMove, ScreenshotRequest, StorageRequest, StyleRequest, ViewQuery, ViewRequest } from './arguments';

/** Names that were given once and that nobody answers, and those that are no requests. */
type Unanswered =
  | 'openDevTool'
  | 'IpcLectureDownloadChannel'
  | 'EV2UploadPhotoToCDN'
  | 'EV2MethodNotFound'
  | 'EV2StartClassService'
  | 'Ev2CreateClassRooM'
  | 'EV2SCS'
  | 'EV2mvpExerciseFinish'
  | 'EV2CoursewareControl'
  | '__TEST__'
  | 'LectureUpdate'
  | 'EV2SystemLock'
  | 'EV2ListenNetwork'
  | 'EV2ListentVolume';

type Named = Exclude<
  | IpcMainHandleChannel
  | LectureServiceLifeCycle
  | IpcBrowserViewManagerChannel
  | IpcSystemInfoChannel
  | IpcMonitorChannel
  | IpcMainUIChannel,
  Unanswered
>;

export interface RequestV2 extends Entry {
  /** The standard reply gives the argument back, unless it says false. */
  readonly echo?: false;
}

/**
 * A record. Its members are not looked at: the client looks things up by them, and finds nothing under odd ones, or
 * hands them on.
 */
const like = <Record extends object>(value: unknown): value is Record => typeof value === 'object' && value !== null;

const request = <const Row extends Omit<RequestV2, 'from'>>(row: Row) => ({ from: anyPage, ...row });
/** Most requests have one argument at most, which the standard reply gives back. */
const ask = <Argument>(check: Check<Argument>) => request({ args: [check] });
const quiet = <Argument>(check: Check<Argument>) => request({ args: [check], echo: false });
/** Nothing but the ids. */
const plain = ask(anything);

/**
 * Every request of the second generation: its argument and who may ask. Most arguments hold the ids of the asking window
 * and page besides, which nobody needs. Requests with arguments that the checks refuse, or of pages that may not ask, get
 * the standard reply with the number 1.
 */
export const requestsV2 = {
  // Views of the room window.
  EV2CreateBrowserView: ask(like<ViewRequest>),
  EV2DestroyBrowserView: ask(like<ViewQuery>),
  EV2UpdateBrowserView: ask(like<ViewRequest>),
  EV2SetTopBrowserView: ask(like<{ options: string | ViewQuery }>),
  EV2SetBottomBrowserView: ask(like<{ options: string | ViewQuery }>),
  EV2DestroyAllBrowserView: plain,
  EV2GetTopBrowserView: plain,
  EV2GetBottomBrowserView: plain,
  EV2GetBrowserViews: plain,
  EV2JudgeTopBrowserView: ask(like<ViewQuery[]>),
  EV2CallbackNative: ask(like<{ name: string; data?: unknown }>),
  EV2SetBrowserViewStatus: ask(like<ViewQuery & { status: string }>),
  EV2GetBrowserViewIdNameMap: plain,
  EV2InsertCssToBrowserView: ask(like<StyleRequest>),
  EV2RemoveBrowserViewInsertedCss: ask(like<ViewQuery & { key: string }>),
  EV2ExecuteJavaScript: ask(like<ViewQuery & { code: string }>),
  EV2GetBrowserViewInfo: ask(like<ViewQuery>),
  EV2HasBrowserView: ask(like<ViewQuery>),
  /** Out of sight and out of the way; its page goes on running. */
  EV2SetMiniSizeBrowserView: ask(like<ViewQuery>),
  /** In sight again, at the place that is given. */
  EV2SetDefaultSizeBrowserView: ask(like<ViewRequest>),

  // The room window.
  EV2Max: plain,
  EV2Mini: plain,
  EV2IsMax: plain,
  EV2GetContentSize: plain,
  EV2SetBrowserViewResetZoom: plain,
  EV2IsSupportEyepro: plain,
  EV2EyeproMode: ask(like<{ isOpen: boolean; color?: string }>),
  EV2ScreenShot: ask(like<ScreenshotRequest>),
  EV2CreateCourseBV: plain,

  // The way into the class, through it and out of it.
  LectureBootstrap: ask(anything),
  LectureStart: ask(anything),
  LectureClose: ask(anything),
  LectureSwitch: ask(anything),
  LectureRestart: ask(anything),
  EV2ExitClassRoom: ask(anything),
  /** A list with the page's options as its only element. */
  EV2GoClassRoom: ask(like<unknown[]>),
  EV2IsGoClassRoom: ask(anything),
  /** Names of the steps, in their order. */
  EV2RegEnterRoomFlowConfig: ask(anything),
  /** Addresses of the pages by their steps. */
  EV2RegEnterRoomPageConfig: ask(anything),
  EV2PageSwitch: ask(like<RoomMove>),
  PCStageSwitch: ask(like<{ stage: string; options?: object }>),
  EV2RegisterContainerConfig: ask(anything),
  hookFinished: ask(anything),
  recoverFinished: plain,
  /** {type, data}; `type` is "start" or "stop". */
  EV2RealTimeClient: ask(anything),
  TriggerPCEvent: quiet(like<{ eventName: string; data?: unknown }>),

  // Data.
  EV2FeStorageLocalData: ask(like<StorageRequest>),
  PCGetMemoryData: quiet(like<{ key: string }>),
  PCSetMemoryData: quiet(like<{ key: string; value?: unknown }>),
  GetAppInfo: plain,
  EV2GetOSVersion: plain,
  EV2GetBaseOrigin: quiet(anything),
  EV2ApmSwitchMatch: plain,
  EV2TestAiSdk: ask(anything),

  // Folders, files, programs.
  EV2GetAppDataTempDirectory: plain,
  GetPCPathConfig: quiet(anything),
  GetChildrenPath: quiet(like<{ parentPath: string; desc?: boolean }>),
  EV2GetScreenShotPath: quiet(anything),
  EV2FileReader: quiet(like<{ filePath?: string; opts?: { encoding?: string } }>),
  EV2SaveImg: ask(like<{ data?: string; fileType?: string; saveTo?: string; fileName?: string }>),
  EV2DeletePic: ask(record({ path: text })),
  AssetsCheck: ask(text),
  EV2Explorer: ask(record({ url: text })),
  /** A program, or {cmd, args, options}. */
  PCTrySpawn: ask(anything),
  PCTryExec: ask(anything),
  PCTryExecFile: ask(anything),

  // Network, downloads.
  EV2IsNetWorkAlive: plain,
  EV2PingCheck: plain,
  EV2HttpRequest: ask(like<{ url: string; params?: unknown }>),
  /** {url, type, params, headers}. Odd ones fail in the shape of its own answer, where pages look for `errCode`. */
  EV2CoreHttpRequest: ask(anything),
  EV2UploadFile: ask(like<{ filePath?: string; fileType?: string }>),
  EV2StartUpload: ask(record({ path: text })),
  PCDownloadFile: quiet(like<{ config: object }>),
  EV2DownloadTheme: ask(like<{ resourceList: unknown[]; courseIdOrLessonId?: string | number }>),
  EV2DownloadThemeV2: ask(like<{ resourceList: unknown[] }>),
  EV2GetFeedbackData: ask(like<{ name: string; type: number | string; primaryKey?: number | string }>),

  // Logs and measurements.
  EV2logcat: ask(anything),
  EV2UpLoadPerformanceLog: ask(anything),
  EV2UpLoadHealthLog: ask(like<{ data?: unknown }>),
  EV2MarkPoint: quiet(like<{ type: string; data?: unknown }>),
  EV2ExecuteMethod: quiet(like<{ method: string; options?: unknown }>),
  EV2NodePlayerError: ask(like<{ catch?: number | string; extcode?: string }>),
  EV2NodePlayerUbs: ask(like<{ target?: number | string }>),
  EV2GetSimpleLog: plain,
  EV2MarkPerfLog: ask(like<{ extMsg?: string }>),

  // The machine.
  EV2GetVolume: plain,
  EV2GetNetwork: plain,
  EV2GetAppInfo: plain,
  EV2GetCpuUsage: plain,

  // Toasts and dialogs: a `DialogRequest` as JSON text, a `ToastRequest`, ids. Odd ones are answered with 0 or false.
  UICallDialogCreate: ask(anything),
  UICallDialogDestroy: ask(anything),
  UICallToastCreate: ask(anything),
  UICallToastDestroy: ask(anything),
} as const satisfies Record<Named, RequestV2> & Record<string, RequestV2>;

export type RequestNameV2 = keyof typeof requestsV2;

/** What the handler gets of the call's arguments. */
export type ArgumentV2<Name extends RequestNameV2> = (typeof requestsV2)[Name]['args'] extends infer Args extends Checks
  ? Arguments<Args>[0]
  : undefined;
