import type { KCefClientListenMethod } from './names';

interface Done {
  errNo: 0;
  errMsg: '';
}

/** A change that has failed, on a full disk for one, holds until the client ends. */
interface StoreOutcome {
  callbackString: 'success' | 'fail';
}

/** What pages hear by its name. Records get the field `fromid` on their way: the id of the caller. */
export interface RepliesV1 {
  TESTMETHOD: 'ok';
  RetIsSupportEyepro: { IsSupport: true; EyeState: true };
  /** Empty as long as nothing is known of the machine. */
  RetOSVersion: { name: 'RetOSVersion'; versionCode: string; versionName: string } | Record<string, never>;
  RetMax: Done & { isFullScreen: boolean };
  RetMini: Done;
  RetCourseCloudReqCtrl: Done & { name: 'RetCourseCloudReqCtrl' };
  RetHttpRequest: Done & {
    httpErrorCode: 200;
    httpErrorMsg: '';
    /** The answer as JSON. */
    httpContent: string;
    name: 'RetHttpRequest';
    additional: unknown;
  };
  RetIsNetWorkAlive: { isAlive: boolean };
  PC_DeleteFileCB: StoreOutcome;
  PC_WriteFileCB: StoreOutcome;
  /** The stored data under the name that the page asked for. */
  PC_ReadFileCB: Record<string, unknown>;
  /** 0 is success. `data` is the JPEG in base64. */
  RetScreenShot: { isScreenShotSuccess: 0 | 1; data: string | null; screenShotPath: string };
  RetSavePic: { isSaveSuccess: number; errMsg: string };
  RetUploadPhotoToCDN: { strResponse: string };
  /** Empty in a client that can install no upgrade. */
  UpdateDir: { PATH: string };
  /** What is known of the machine. */
  SystemInfo: Record<string, unknown>;
  RetTestAudioFile: { file: string };
  RetOpenUrl: { isOpenUrlSuccess: true };
  RetGetAppDataTemDirectory: { name: 'RetGetAppDataTemDirectory'; path: string };
  RetUpload: { name: 'RetUpload'; strResponse?: string };
  RetDeletePic: { isDeleteSuccess: 0 };
  RetAppDataTempDirectory: { path: string };
  RetUploadFile: { strResponse: string };
  OnExitVideoShow: { name: 'OnExitVideoShow'; arg: unknown };
  RetPingCheck: { host: string; time: number; lost: number; success: boolean };
  /** The switch's record as it is stored, if it is. */
  ReApmSwitchMatch: unknown;
  ReisPC: true;
  /** The whole runtime configuration. */
  RetGetAppInfo: object;
  RePCTrySpawn: true;
  RePCTryExec: true;
  RePCTryExecFile: true;
  ReCacheSharedData: boolean;
  ReQuerySharedData: unknown;
}

export type ReplyNameV1 = keyof RepliesV1 & KCefClientListenMethod;
