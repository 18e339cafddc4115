import type { Place } from './arguments';
import type { RequestNameV2 } from './requests';

/** The standard answer to a request. */
export interface EV2Reply<Data = unknown> {
  /** Name of the request. */
  funcName: string;
  /** The argument as it came, or an empty record. */
  arg: unknown;
  /** 1: the error of `errMsg`; 2: a failure with a text of its own. */
  errNo: 0 | 1 | 2;
  /** "success", a text, or the error itself. */
  errMsg: unknown;
  data?: Data;
}

export interface ViewRecord {
  id: number;
  name: string;
  url: string;
  bounding: Place;
  zIndex?: number;
  /** Id of the window. */
  parentId: number;
  type?: string;
}

/** A record that a page has stored, as it was sent. */
interface StoredRecord {
  type: 'write';
  name: string;
  data?: unknown;
}

interface ProxyAnswer {
  errorTips: string;
  errNo?: unknown;
  /** What the school has answered. */
  data?: unknown;
}

/** Answers that hold more than the standard, or something else. All others are a plain `EV2Reply`. */
interface SpecialAnswers {
  EV2CreateBrowserView: EV2Reply<Partial<ViewRecord> & { bvId?: number; errMsg?: unknown }>;
  EV2UpdateBrowserView: EV2Reply<{ bvId?: number; name?: string }>;
  EV2GetTopBrowserView: EV2Reply<ViewRecord | null>;
  EV2GetBottomBrowserView: EV2Reply<ViewRecord | null>;
  EV2GetBrowserViews: EV2Reply<ViewRecord[]>;
  EV2GetBrowserViewInfo: EV2Reply<ViewRecord | null>;
  EV2JudgeTopBrowserView: EV2Reply & { topName?: string };
  EV2CallbackNative: EV2Reply | undefined;
  /** Names by ids. */
  EV2GetBrowserViewIdNameMap: EV2Reply<Map<number, string>>;
  EV2InsertCssToBrowserView: EV2Reply & { insertedKey?: string };
  EV2HasBrowserView: boolean;

  EV2Max: EV2Reply<{ isFullScreen: boolean }>;
  EV2IsMax: EV2Reply & { isMax: boolean };
  EV2GetContentSize: EV2Reply<[width: number, height: number] | undefined>;
  EV2IsSupportEyepro: EV2Reply<{ IsSupport: true; EyeState: true }>;
  EV2ScreenShot: { filePath: string; bufferData: Uint8Array; isScreenShotSuccess: 0; base64: string };

  LectureSwitch: void;
  LectureRestart: void;
  EV2ExitClassRoom: void;
  EV2GoClassRoom: void;
  EV2IsGoClassRoom: void;
  EV2RegEnterRoomFlowConfig: void;
  EV2RegEnterRoomPageConfig: void;
  EV2PageSwitch: void;
  PCStageSwitch: void;
  EV2RegisterContainerConfig: void;
  hookFinished: void;
  recoverFinished: void;
  EV2RealTimeClient: true;
  TriggerPCEvent: EV2Reply<''>;

  EV2FeStorageLocalData: EV2Reply<StoredRecord | null>;
  PCSetMemoryData: EV2Reply<0>;
  EV2GetOSVersion: EV2Reply<{ name: 'RetOSVersion'; versionCode: string | number; versionName: string }>;
  EV2GetBaseOrigin: EV2Reply<string>;
  EV2ApmSwitchMatch: EV2Reply & { apmSwitchMatchData?: unknown };
  EV2TestAiSdk: EV2Reply<0>;

  EV2GetAppDataTempDirectory: EV2Reply<{ path: string }>;
  GetPCPathConfig: EV2Reply<Record<string, string>>;
  EV2GetScreenShotPath: EV2Reply<string>;
  GetChildrenPath: EV2Reply<{ modifyTime: number; path: string }[]>;
  EV2FileReader: EV2Reply<{ content: string }>;
  EV2SaveImg: EV2Reply<{ filePath: string; base64: string }>;
  AssetsCheck: [{ path: string; children: string[] }];
  EV2Explorer: void;
  PCTrySpawn: true;
  PCTryExec: true;
  PCTryExecFile: true;

  EV2IsNetWorkAlive: EV2Reply<{ isAlive: boolean }>;
  EV2PingCheck: EV2Reply & { krvPing?: { host: string; time: number; lost: number; success: boolean } };
  EV2HttpRequest: EV2Reply<ProxyAnswer>;
  /** What the school has answered, as text. */
  EV2UploadFile: EV2Reply<string>;
  EV2StartUpload: EV2Reply<{ status: number; data: string }>;
  EV2CoreHttpRequest: { errorTips: string; errCode: 0 | -1; data: unknown };
  EV2DownloadTheme: void;
  EV2DownloadThemeV2: void;
  /** The content of a theme's file, or its path. */
  EV2GetFeedbackData: unknown;
  EV2UpLoadPerformanceLog: void;
  EV2UpLoadHealthLog: void;

  EV2GetAppInfo: Partial<EV2Reply>;
  /** Percent. */
  EV2GetCpuUsage: Partial<EV2Reply<number>>;
  EV2GetVolume: EV2Reply<number>;
  EV2GetSimpleLog: EV2Reply<string[]>;
  EV2MarkPerfLog: void;
  /** Ids; 0 and false for failures. */
  UICallDialogCreate: number;
  UICallDialogDestroy: boolean;
  UICallToastCreate: number;
  UICallToastDestroy: boolean;
}

export type AnswerV2<Name extends RequestNameV2> = Name extends keyof SpecialAnswers ? SpecialAnswers[Name] : EV2Reply;
