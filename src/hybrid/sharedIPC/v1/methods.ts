import { anything, type Arguments, type Check, type Checked, type Checks, type Entry, shape, text } from '../contract';

/** The channel of all requests. */
export const DELEGATE_METHOD = 'DELEGATE_METHOD';

/** Replies for every frame of the asking page. All others reach only the frame whose id they bear. */
export const unfilteredReplies: ReadonlySet<string> = new Set([
  'ReGetPCPathConfig',
  'RePCTrySpawn',
  'RePCTryExec',
  'RePCTryExecFile',
  'ReisPC',
  'ReFileReader',
  'ReQuerySharedData',
  'ReCacheSharedData',
  'ReFileDelete',
  'RePathChildren',
]);

/**
 * A request of the first generation. If it has `first`, only the page's first argument is sent; if it has `list`, all
 * of them as one list; otherwise none. A call with wrong arguments is logged and gets no reply. Where such a call has
 * to get one, there is no check.
 */
export interface MethodV1 extends Entry {
  readonly first?: Check<unknown>;
  /** The checks of the arguments in their order; further arguments are let through. */
  readonly list?: Checks;
  /** What the page may hear: the payload by the reply's name. Records get the field `fromid`, the id of the caller. */
  readonly reply?: Readonly<Record<string, Check<unknown>>>;
  /** Pages have no method for it. */
  readonly hidden?: true;
}

interface Done {
  errNo: 0;
  errMsg: '';
}

/** If a change cannot be written, because the disk is full for example, it still holds until the client ends. */
interface StoreOutcome {
  callbackString: 'success' | 'fail';
}

const windows = {
  Max: { reply: { RetMax: shape<Done & { isFullScreen: boolean }> } },
  Mini: { reply: { RetMini: shape<Done> } },
  /** A size: {width, height} or that as JSON. Anything else counts as the default. */
  SetMaxSize: { list: [anything] },
  SetMinSize: { list: [anything] },
  onDragAreaMouse: {},
  setBrowserWindowResetZoom: {},
  IsSupportEyepro: { reply: { RetIsSupportEyepro: shape<{ IsSupport: true; EyeState: true }> } },
  /** Whether it is on (the number 1; anything else means off), then time, red, green and blue. */
  EyeproMode: { list: [anything, anything, anything, anything, anything] },
  ErrorExit: {},
  /** The home window hears "OnExitVideoShow". */
  VideoShowExit: { list: [] },
  ExitStudentInfo: {},
} as const satisfies Methods;

/** The home window between its online page, its offline page and the error page. */
const navigation = {
  AppLoadFail: { list: [] },
  ReloadPage: { list: [] },
  online: { list: [] },
  offline: { list: [] },
  IsNetWorkAlive: { list: [], reply: { RetIsNetWorkAlive: shape<{ isAlive: boolean }> } },
  /** All entries of the page's storage, each {key, val}. */
  krvLocalStorage: { list: [anything] },
} as const satisfies Methods;

/** The pupil's session, lessons and updates. */
const session = {
  GoClassRoom: { first: anything },
  /** The home window hears "OnExitVideoShow". */
  ExitClassRoom: { list: [] },
  IsGoClassRoom: { list: [] },
  /** Phone number, user id, login cookie. The reply holds what is known of the machine. */
  Login: { list: [anything, anything, anything], reply: { SystemInfo: shape<Record<string, unknown>> } },
  LogOut: {},
  /** {lessonId, courseId} as JSON. */
  GetCourseInfo: { first: text },
  GetCourseCloudReqCtrl: {
    first: text,
    reply: { RetCourseCloudReqCtrl: shape<Done & { name: 'RetCourseCloudReqCtrl' }> },
  },
  RefreshCloudRules: {},
  NeedUpdate: { list: [] },
  /** The path is empty in a client that cannot install an upgrade. */
  startUpdate: { list: [], reply: { UpdateDir: shape<{ PATH: string }> } },
  endUpdate: { list: [] },
} as const satisfies Methods;

/** Data of pages in the client's store. */
const records = {
  /** {type, name, data, callback} as JSON; `type` is "writefile", "readfile" or "deletefile". */
  FeStorageLocalData: {
    list: [text],
    reply: {
      PC_WriteFileCB: shape<StoreOutcome>,
      /** The stored data under the name that the page asked for. */
      PC_ReadFileCB: shape<Record<string, unknown>>,
      PC_DeleteFileCB: shape<StoreOutcome>,
    },
  },
  /** {data, config: {cover}} */
  CacheSharedData: { first: anything, reply: { ReCacheSharedData: shape<boolean> } },
  QuerySharedData: { first: anything, reply: { ReQuerySharedData: anything } },
} as const satisfies Methods;

/** Screenshots, pictures and other files of pages. */
const pictures = {
  /** Path, left, top, right, bottom. In the reply 0 is success, and `data` is the JPEG in base64. */
  ScreenShot: {
    list: [text, anything, anything, anything, anything],
    reply: { RetScreenShot: shape<{ isScreenShotSuccess: 0 | 1; data: string | null; screenShotPath: string }> },
  },
  /** A picture as a data address, and its path. */
  savePic: { list: [anything, anything], reply: { RetSavePic: shape<{ isSaveSuccess: number; errMsg: string }> } },
  DeletePic: { list: [text], reply: { RetDeletePic: shape<{ isDeleteSuccess: 0 }> } },
  /** A picture as a data address. */
  uploadPhotoToCDN: { list: [text], reply: { RetUploadPhotoToCDN: shape<{ strResponse: string }> } },
  /** The path of a picture. */
  StartUpload: { list: [anything], reply: { RetUpload: shape<{ name: 'RetUpload'; strResponse?: string }> } },
  /** The path and the kind of a file. */
  UploadFile: { list: [text, anything], reply: { RetUploadFile: shape<{ strResponse: string }> } },
} as const satisfies Methods;

/** Folders that pages ask for, and what they have the system open. */
const places = {
  'GetAppDataTemDirectory ': {
    list: [],
    reply: { RetGetAppDataTemDirectory: shape<{ name: 'RetGetAppDataTemDirectory'; path: string }> },
  },
  GetAppDataTempDirectory: { list: [], reply: { RetAppDataTempDirectory: shape<{ path: string }> } },
  GetTestAudioFile: { list: [], reply: { RetTestAudioFile: shape<{ file: string }> } },
  /** An address or a path. */
  Explorer: { first: text },
  OpenUrl: { list: [text], reply: { RetOpenUrl: shape<{ isOpenUrlSuccess: true }> } },
} as const satisfies Methods;

/** Requests, the network and measurements. */
const network = {
  /** {url, params, additional} as JSON. `httpContent` is the answer as JSON. */
  HttpRequest: {
    list: [text],
    reply: {
      RetHttpRequest: shape<
        Done & {
          httpErrorCode: 200;
          httpErrorMsg: '';
          httpContent: string;
          name: 'RetHttpRequest';
          additional: unknown;
        }
      >,
    },
  },
  pingCheck: {
    list: [],
    reply: { RetPingCheck: shape<{ host: string; time: number; lost: number; success: boolean }> },
  },
  /** The reply is the switch's record as it is stored, if there is one. */
  ApmSwitchMatch: { list: [], reply: { ReApmSwitchMatch: anything } },
  upLoadHealthLog: { list: [anything] },
  upLoadPerformanceLog: { list: [] },
  SetTargetOrigin: { first: anything },
} as const satisfies Methods;

/** The machine, the client, and programs that pages start. */
const system = {
  /** The reply is empty until something is known of the machine. */
  getOSVersion: {
    reply: {
      RetOSVersion: shape<{ name: 'RetOSVersion'; versionCode: string; versionName: string } | Record<string, never>>,
    },
  },
  /** The reply is the whole runtime configuration. */
  GetAppInfo: { list: [], reply: { RetGetAppInfo: shape<object> } },
  isPC: { reply: { ReisPC: shape<true> } },
  /** A command, or {cmd, args, options}. The reply does not tell whether it has started. */
  PCTrySpawn: { first: anything, reply: { RePCTrySpawn: shape<true> } },
  PCTryExec: { first: anything, reply: { RePCTryExec: shape<true> } },
  PCTryExecFile: { first: anything, reply: { RePCTryExecFile: shape<true> } },
  TESTMETHOD: { list: [], reply: { TESTMETHOD: shape<'ok'> }, hidden: true },
  DevTestForce: { list: [], hidden: true },
} as const satisfies Methods;

type Methods = Readonly<Record<string, MethodV1>>;

/** Every request of the first generation. The topics are those of the handlers. */
export const methodsV1 = {
  ...windows,
  ...navigation,
  ...session,
  ...records,
  ...pictures,
  ...places,
  ...network,
  ...system,
};

type Table = typeof methodsV1;
export type MethodNameV1 = keyof Table;

/** What the handler gets of the call's arguments. */
export type PayloadV1<Name extends MethodNameV1> = Table[Name] extends { first: Check<infer First> }
  ? First
  : Table[Name] extends { list: infer List extends Checks }
    ? readonly [...Arguments<List>, ...unknown[]]
    : undefined;

type RepliesOf<Row> = Row extends { reply: infer Replies } ? Replies : Record<never, never>;
export type ReplyToV1<Name extends MethodNameV1> = keyof RepliesOf<Table[Name]> & ReplyNameV1;

type AllReplies = { [Name in MethodNameV1]: RepliesOf<Table[Name]> }[MethodNameV1];
type NameIn<Replies> = Replies extends unknown ? keyof Replies : never;
type PayloadIn<Replies, Name extends PropertyKey> = Replies extends Record<Name, infer Reply> ? Checked<Reply> : never;

/** What pages hear by its name: the replies, and what the home window is told when a room has closed. */
export type RepliesV1 = { [Name in NameIn<AllReplies>]: PayloadIn<AllReplies, Name> } & {
  OnExitVideoShow: { name: 'OnExitVideoShow'; arg: unknown };
};
export type ReplyNameV1 = keyof RepliesV1;
