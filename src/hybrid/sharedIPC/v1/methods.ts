import { anything, text } from '../checks';
import { anyPage } from '../contract';
import type { Arguments, Entry } from '../contract';
import type { KCefClientInvokeMethod } from './names';
import type { ReplyNameV1 } from './replies';

/** What of a call's arguments travels: nothing, the first one as it is, or all of them as one list. */
export type Payload = 'none' | 'first' | 'list';

export interface MethodV1 extends Entry {
  readonly payload: Payload;
  /** Names under which the caller is answered. */
  readonly reply: readonly ReplyNameV1[];
  /** Pages have no sender for it. */
  readonly hidden?: true;
}

const none = [] as const;

/** Keeps the row's own types, so that the handler knows its arguments and its replies. */
const method = <const Row extends Omit<MethodV1, 'from'>>(row: Row) => ({ from: anyPage, ...row });

/**
 * Every request of the first generation: its arguments, who may call, and what the caller hears. A call with arguments
 * that the checks refuse is said in the log and has no reply. Where odd arguments have a reply, there is no check.
 */
export const methodsV1 = {
  // Windows.
  Max: method({ payload: 'none', args: none, reply: ['RetMax'] }),
  Mini: method({ payload: 'none', args: none, reply: ['RetMini'] }),
  /** A size: {width, height} or that as JSON; whatever else it is counts as the default. */
  SetMaxSize: method({ payload: 'list', args: [anything], reply: none }),
  SetMinSize: method({ payload: 'list', args: [anything], reply: none }),
  onDragAreaMouse: method({ payload: 'none', args: none, reply: none }),
  setBrowserWindowResetZoom: method({ payload: 'none', args: none, reply: none }),
  IsSupportEyepro: method({ payload: 'none', args: none, reply: ['RetIsSupportEyepro'] }),
  /** On (the number 1; all else is off), time, red, green, blue. */
  EyeproMode: method({ payload: 'list', args: [anything, anything, anything, anything, anything], reply: none }),
  ErrorExit: method({ payload: 'none', args: none, reply: none }),
  /** The home window hears "OnExitVideoShow". */
  VideoShowExit: method({ payload: 'list', args: none, reply: none }),
  ExitStudentInfo: method({ payload: 'none', args: none, reply: none }),

  // The home window between its online page, its offline page and the error page.
  AppLoadFail: method({ payload: 'list', args: none, reply: none }),
  ReloadPage: method({ payload: 'list', args: none, reply: none }),
  online: method({ payload: 'list', args: none, reply: none }),
  offline: method({ payload: 'list', args: none, reply: none }),
  IsNetWorkAlive: method({ payload: 'list', args: none, reply: ['RetIsNetWorkAlive'] }),
  /** All entries of the page's storage, each {key, val}. */
  krvLocalStorage: method({ payload: 'list', args: [anything], reply: none }),

  // Session, lessons, updates.
  GoClassRoom: method({ payload: 'first', args: [anything], reply: none }),
  /** The home window hears "OnExitVideoShow". */
  ExitClassRoom: method({ payload: 'list', args: none, reply: none }),
  IsGoClassRoom: method({ payload: 'list', args: none, reply: none }),
  /** Phone number, user id, login cookie. */
  Login: method({ payload: 'list', args: [anything, anything, anything], reply: ['SystemInfo'] }),
  LogOut: method({ payload: 'none', args: none, reply: none }),
  /** {lessonId, courseId} as JSON. */
  GetCourseInfo: method({ payload: 'first', args: [text], reply: none }),
  GetCourseCloudReqCtrl: method({ payload: 'first', args: [text], reply: ['RetCourseCloudReqCtrl'] }),
  RefreshCloudRules: method({ payload: 'none', args: none, reply: none }),
  NeedUpdate: method({ payload: 'list', args: none, reply: none }),
  startUpdate: method({ payload: 'list', args: none, reply: ['UpdateDir'] }),
  endUpdate: method({ payload: 'list', args: none, reply: none }),

  // Data and files.
  /** {type, name, data, callback} as JSON; `type` is "writefile", "readfile" or "deletefile". */
  FeStorageLocalData: method({
    payload: 'list',
    args: [text],
    reply: ['PC_WriteFileCB', 'PC_ReadFileCB', 'PC_DeleteFileCB'],
  }),
  /** {data, config: {cover}} */
  CacheSharedData: method({ payload: 'first', args: [anything], reply: ['ReCacheSharedData'] }),
  QuerySharedData: method({ payload: 'first', args: [anything], reply: ['ReQuerySharedData'] }),
  /** Path, left, top, right, bottom. */
  ScreenShot: method({
    payload: 'list',
    args: [text, anything, anything, anything, anything],
    reply: ['RetScreenShot'],
  }),
  /** A picture as a data address, and its path. */
  savePic: method({ payload: 'list', args: [anything, anything], reply: ['RetSavePic'] }),
  DeletePic: method({ payload: 'list', args: [text], reply: ['RetDeletePic'] }),
  /** A picture as a data address. */
  uploadPhotoToCDN: method({ payload: 'list', args: [text], reply: ['RetUploadPhotoToCDN'] }),
  /** Path of a picture. */
  StartUpload: method({ payload: 'list', args: [anything], reply: ['RetUpload'] }),
  /** Path and kind of a file. */
  UploadFile: method({ payload: 'list', args: [text, anything], reply: ['RetUploadFile'] }),
  'GetAppDataTemDirectory ': method({ payload: 'list', args: none, reply: ['RetGetAppDataTemDirectory'] }),
  GetAppDataTempDirectory: method({ payload: 'list', args: none, reply: ['RetAppDataTempDirectory'] }),
  GetTestAudioFile: method({ payload: 'list', args: none, reply: ['RetTestAudioFile'] }),
  /** An address or a path. */
  Explorer: method({ payload: 'first', args: [text], reply: none }),
  OpenUrl: method({ payload: 'list', args: [text], reply: ['RetOpenUrl'] }),

  // Network, system, processes.
  /** {url, params, additional} as JSON. */
  HttpRequest: method({ payload: 'list', args: [text], reply: ['RetHttpRequest'] }),
  pingCheck: method({ payload: 'list', args: none, reply: ['RetPingCheck'] }),
  ApmSwitchMatch: method({ payload: 'list', args: none, reply: ['ReApmSwitchMatch'] }),
  upLoadHealthLog: method({ payload: 'list', args: [anything], reply: none }),
  upLoadPerformanceLog: method({ payload: 'list', args: none, reply: none }),
  SetTargetOrigin: method({ payload: 'first', args: [anything], reply: none }),
  getOSVersion: method({ payload: 'none', args: none, reply: ['RetOSVersion'] }),
  GetAppInfo: method({ payload: 'list', args: none, reply: ['RetGetAppInfo'] }),
  isPC: method({ payload: 'none', args: none, reply: ['ReisPC'] }),
  /** A command, or {cmd, args, options}. The reply does not tell whether it has started. */
  PCTrySpawn: method({ payload: 'first', args: [anything], reply: ['RePCTrySpawn'] }),
  PCTryExec: method({ payload: 'first', args: [anything], reply: ['RePCTryExec'] }),
  PCTryExecFile: method({ payload: 'first', args: [anything], reply: ['RePCTryExecFile'] }),
  TESTMETHOD: method({ payload: 'list', args: none, reply: ['TESTMETHOD'], hidden: true }),
  DevTestForce: method({ payload: 'list', args: none, reply: none, hidden: true }),
} as const satisfies Partial<Record<KCefClientInvokeMethod, MethodV1>>;

type Methods = typeof methodsV1;
export type MethodNameV1 = keyof Methods;
export type ReplyToV1<Name extends MethodNameV1> = Methods[Name]['reply'][number];

/** What the handler gets of the call's arguments. */
export type PayloadV1<Name extends MethodNameV1> = {
  none: undefined;
  first: Arguments<Methods[Name]['args']>[0];
  list: readonly [...Arguments<Methods[Name]['args']>, ...unknown[]];
}[Methods[Name]['payload']];
