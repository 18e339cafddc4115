import type { AnswerV2, EV2Reply } from '../../sharedIPC/v2/answers';
import type { RequestNameV2 } from '../../sharedIPC/v2/requests';

/** Methods that tell who asks, and answer as the client does. */
export const bareMethods = {
  max: 'EV2Max',
  mini: 'EV2Mini',
  isMax: 'EV2IsMax',
  getContentSize: 'EV2GetContentSize',
  setBrowserViewResetZoom: 'EV2SetBrowserViewResetZoom',
  isNetWorkAlive: 'EV2IsNetWorkAlive',
  getAppDataTempDirectory: 'EV2GetAppDataTempDirectory',
  exitClassRoom: 'EV2ExitClassRoom',
  pingCheck: 'EV2PingCheck',
  apmSwitchMatch: 'EV2ApmSwitchMatch',
  getOSVersion: 'EV2GetOSVersion',
  getAppInfo: 'GetAppInfo',
  isSupportEyepro: 'EV2IsSupportEyepro',
} as const satisfies Record<string, RequestNameV2>;

/** The same with a record of options. */
export const signedMethods = {
  createCourseBV: 'EV2CreateCourseBV',
  lectureBootstrap: 'LectureBootstrap',
  lectureStart: 'LectureStart',
  lectureClose: 'LectureClose',
  lectureSwitch: 'LectureSwitch',
  lectureRestart: 'LectureRestart',
  feStorageLocalData: 'EV2FeStorageLocalData',
  uploadFile: 'EV2UploadFile',
  isGoClassRoom: 'EV2IsGoClassRoom',
  explorer: 'EV2Explorer',
  testAiSdk: 'EV2TestAiSdk',
  upLoadPerformanceLog: 'EV2UpLoadPerformanceLog',
  upLoadHealthLog: 'EV2UpLoadHealthLog',
  deletePic: 'EV2DeletePic',
  screenShot: 'EV2ScreenShot',
  eyeproMode: 'EV2EyeproMode',
} as const satisfies Record<string, RequestNameV2>;

/** A method whose argument and result have a shape of their own. */
export interface ShapedMethod {
  readonly channel: RequestNameV2;
  /** Makes the request's argument; without it that is the method's first one. */
  readonly argument?: (...args: unknown[]) => unknown;
  /** What the page gets of the client's answer. */
  readonly result: (answer: unknown) => unknown;
  /** What it gets when the request fails. */
  readonly otherwise?: unknown;
  /** Name under which a failure is logged, where it is not the method's own; none with an empty one. */
  readonly logName?: string;
}

/** The mark tells the types below that the page gets the answer's `data`. */
const data = Object.assign((answer: unknown): unknown => (answer as EV2Reply).data, { isData: true });
const whole = (answer: unknown): unknown => answer;
const done = (): true => true;
const nothing = (): void => {};
const noArgument = (): void => {};

export const shapedMethods = {
  pageSwitch: { channel: 'EV2PageSwitch', argument: (from, to, config) => ({ from, to, config }), result: whole },
  registerEnterRoomFlowConfig: { channel: 'EV2RegEnterRoomFlowConfig', result: done, otherwise: false },
  registerEnterRoomPageConfig: { channel: 'EV2RegEnterRoomPageConfig', result: done, logName: '' },
  PCStageSwitch: {
    channel: 'PCStageSwitch',
    argument: (stage, options) => ({ stage, options }),
    result: done,
    otherwise: false,
  },
  DownloadTheme: {
    channel: 'EV2DownloadTheme',
    argument: (resourceList, courseIdOrLessonId) => ({ resourceList, courseIdOrLessonId }),
    result: nothing,
    otherwise: false,
  },
  downloadThemeV2: {
    channel: 'EV2DownloadThemeV2',
    argument: (resourceList) => ({ resourceList }),
    result: nothing,
    otherwise: false,
    logName: 'DownloadThemeV2',
  },
  getPCPathConfig: { channel: 'GetPCPathConfig', argument: noArgument, result: data, otherwise: {} },
  getChildrenPath: {
    channel: 'GetChildrenPath',
    argument: (parentPath, desc = true) => ({ parentPath, desc }),
    result: data,
    otherwise: {},
  },
  downloadFile: { channel: 'PCDownloadFile', argument: (config) => ({ config }), result: data, otherwise: {} },
  triggerPCEvent: {
    channel: 'TriggerPCEvent',
    argument: (eventName, data) => ({ eventName, data }),
    result: done,
    otherwise: {},
  },
  getMemoryData: { channel: 'PCGetMemoryData', argument: (key) => ({ key }), result: data },
  setMemoryData: { channel: 'PCSetMemoryData', argument: (key, value) => ({ key, value }), result: done },
  getBaseOrigin: { channel: 'EV2GetBaseOrigin', argument: noArgument, result: data },
  getScreenShotPath: { channel: 'EV2GetScreenShotPath', argument: noArgument, result: data },
  markPoint: { channel: 'EV2MarkPoint', argument: (type, data) => ({ type, data }), result: data },
  realTimeClient: { channel: 'EV2RealTimeClient', argument: (type, data) => ({ type, data }), result: data },
  executeMethod: {
    channel: 'EV2ExecuteMethod',
    argument: (method, options) => ({ method, options }),
    result: data,
    otherwise: null,
  },
  /** The list marks it as an entry of this generation. */
  goClassRoom: { channel: 'EV2GoClassRoom', argument: (options) => [options], result: done, otherwise: '' },
  trySpawn: { channel: 'PCTrySpawn', result: done, otherwise: true },
  tryExec: { channel: 'PCTryExec', result: done, otherwise: true },
  tryExecFile: { channel: 'PCTryExecFile', result: done, otherwise: true },
} as const satisfies Record<string, ShapedMethod>;

type DataOf<Answer> = Answer extends EV2Reply<infer Data> ? Data | undefined : unknown;

type ResultOf<Row extends ShapedMethod> =
  | (Row['result'] extends typeof data ? DataOf<AnswerV2<Row['channel']>> : ReturnType<Row['result']>)
  | (Row extends { otherwise: infer Otherwise }
      ? object extends Otherwise
        ? Record<string, never>
        : Otherwise
      : undefined);

type Bare = typeof bareMethods;
type Signed = typeof signedMethods;
type Shaped = typeof shapedMethods;

/** The methods that these tables make, as pages see them. */
export type TableMethods = { [Name in keyof Bare]: () => Promise<AnswerV2<Bare[Name]>> } & {
  [Name in keyof Signed]: (options?: object) => Promise<AnswerV2<Signed[Name]>>;
} & { [Name in keyof Shaped]: (...args: unknown[]) => Promise<ResultOf<Shaped[Name]>> };
