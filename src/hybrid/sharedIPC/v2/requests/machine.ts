// What pages ask about data, files, the network and the machine.
import { anything, record, shape, text } from '../../contract';
import type { ProxyAnswer, StorageRequest, StoredRecord } from '../records';
import { type EV2Reply, like, reply, type RequestTable } from '../request';

/** Data of pages and of the client. */
export const dataRequests = {
  EV2FeStorageLocalData: { argument: like<StorageRequest>, answer: reply<StoredRecord | null> },
  PCGetMemoryData: { argument: like<{ key: string }>, echo: false },
  PCSetMemoryData: { argument: like<{ key: string; value?: unknown }>, echo: false, answer: reply<0> },
  GetAppInfo: {},
  EV2GetBaseOrigin: { echo: false, answer: reply<string> },
  EV2MarkPoint: { argument: like<{ type: string; data?: unknown }>, echo: false },
  EV2ExecuteMethod: { argument: like<{ method: string; options?: unknown }>, echo: false },
} as const satisfies RequestTable;

/** Folders, files, uploads, and programs that pages start. */
export const fileRequests = {
  EV2GetAppDataTempDirectory: { answer: reply<{ path: string }> },
  GetPCPathConfig: { echo: false, answer: reply<Record<string, string>> },
  GetChildrenPath: {
    argument: like<{ parentPath: string; desc?: boolean }>,
    echo: false,
    answer: reply<{ modifyTime: number; path: string }[]>,
  },
  EV2GetScreenShotPath: { echo: false, answer: reply<string> },
  EV2FileReader: {
    argument: like<{ filePath?: string; opts?: { encoding?: string } }>,
    echo: false,
    answer: reply<{ content: string }>,
    failed: { content: '' },
  },
  EV2SaveImg: {
    argument: like<{ data?: string; fileType?: string; saveTo?: string; fileName?: string }>,
    answer: reply<{ filePath: string; base64: string }>,
  },
  EV2DeletePic: { argument: record({ path: text }) },
  /** The answer's `data` is what the school has answered, as text. */
  EV2UploadFile: { argument: like<{ filePath?: string; fileType?: string }>, answer: reply<string> },
  EV2StartUpload: { argument: record({ path: text }), answer: reply<{ status: number; data: string }>, hidden: true },
  /**
   * {name, type, primaryKey}. The answer is the content of a theme's file, or its path. Pages would take a refusal for
   * the file, so the call fails if this is wrong.
   */
  EV2GetFeedbackData: { argument: anything, answer: anything },
  EV2Explorer: { argument: record({ url: text }), answer: shape<void> },
  /** A program, or {cmd, args, options}. */
  PCTrySpawn: { argument: anything, answer: shape<true> },
  PCTryExec: { argument: anything, answer: shape<true> },
  PCTryExecFile: { argument: anything, answer: shape<true> },
} as const satisfies RequestTable;

/** Course-ware, skins and other downloads. */
export const coursewareRequests = {
  PCDownloadFile: { argument: like<{ config: object }>, echo: false, failed: '' },
  EV2DownloadTheme: {
    argument: like<{ resourceList: unknown[]; courseIdOrLessonId?: string | number }>,
    answer: shape<void>,
  },
  EV2DownloadThemeV2: { argument: like<{ resourceList: unknown[] }>, answer: shape<void> },
  AssetsCheck: { argument: text, answer: shape<[{ path: string; children: string[] }]> },
} as const satisfies RequestTable;

/** Requests to the school, which the client makes for pages that cannot make them themselves. */
export const httpRequests = {
  EV2HttpRequest: { argument: like<{ url: string; params?: unknown }>, answer: reply<ProxyAnswer> },
  /**
   * {url, type, params, headers}. If this is wrong, the failure has the form of this answer too, since pages look for
   * `errCode`.
   */
  EV2CoreHttpRequest: { argument: anything, answer: shape<{ errorTips: string; errCode: 0 | -1; data: unknown }> },
} as const satisfies RequestTable;

/** The machine and its network: methods of `ZI2Dodeve.invokeMethod`. New requests of this topic belong here. */
export const machineRequests = {
  EV2GetOSVersion: { answer: reply<{ name: 'RetOSVersion'; versionCode: string | number; versionName: string }> },
  EV2ApmSwitchMatch: { answer: shape<EV2Reply & { apmSwitchMatchData?: unknown }> },
  EV2TestAiSdk: { argument: anything, answer: reply<0> },
  EV2IsNetWorkAlive: { answer: reply<{ isAlive: boolean }> },
  EV2PingCheck: {
    answer: shape<EV2Reply & { krvPing?: { host: string; time: number; lost: number; success: boolean } }>,
  },
} as const satisfies RequestTable;

/** These are about the machine, too, but pages call them on `ZI2Dodeve.system`. */
export const systemRequests = {
  EV2GetVolume: { answer: reply<number> },
  EV2GetNetwork: {},
  EV2GetAppInfo: { answer: shape<Partial<EV2Reply>> },
  /** Percent. */
  EV2GetCpuUsage: { answer: shape<Partial<EV2Reply<number>>> },
} as const satisfies RequestTable;

/** Logs of pages. */
export const logRequests = {
  EV2logcat: { argument: anything, hidden: true },
  EV2UpLoadPerformanceLog: { argument: anything, answer: shape<void> },
  EV2UpLoadHealthLog: { argument: like<{ data?: unknown }>, answer: shape<void> },
} as const satisfies RequestTable;

/** What players and pages report: `ZI2Dodeve.monitor`. */
export const monitorRequests = {
  EV2NodePlayerError: { argument: like<{ catch?: number | string; extcode?: string }> },
  EV2NodePlayerUbs: { argument: like<{ target?: number | string }> },
  EV2GetSimpleLog: { answer: reply<string[]> },
  EV2MarkPerfLog: { argument: like<{ extMsg?: string }>, answer: shape<void> },
} as const satisfies RequestTable;
