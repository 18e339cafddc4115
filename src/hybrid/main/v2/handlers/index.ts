import { notThereYet } from '@/logger/notThereYet';
import type { RequestNameV2 } from '../../../sharedIPC/v2/requests';
import { downloadFileHandlers } from '../offlineLessons';
import { failure } from '../reply';
import type { HandlersV2 } from '../types';
import { coursewareHandlers } from './courseware';
import { containerHandlers } from './containers';
import { dataHandlers } from './data';
import { httpHandlers } from './http';
import { roomFlowHandlers } from './roomFlow';
import { roomWindowHandlers } from './roomWindow';
import { BrowserViewFunc } from './views';

/** The handlers that exist. */
const ready = {
  ...BrowserViewFunc,
  ...containerHandlers,
  ...roomWindowHandlers,
  ...roomFlowHandlers,
  ...coursewareHandlers,
  ...dataHandlers,
  ...downloadFileHandlers,
  ...httpHandlers,
} satisfies Partial<HandlersV2>;

/** Requests whose part of the client is still to come. */
const awaited = [
  'EV2GetOSVersion',
  'EV2ApmSwitchMatch',
  'EV2TestAiSdk',
  'EV2GetAppDataTempDirectory',
  'GetPCPathConfig',
  'GetChildrenPath',
  'EV2GetScreenShotPath',
  'EV2SaveImg',
  'EV2DeletePic',
  'EV2Explorer',
  'PCTrySpawn',
  'PCTryExec',
  'PCTryExecFile',
  'EV2IsNetWorkAlive',
  'EV2PingCheck',
  'EV2UploadFile',
  'EV2StartUpload',
  'EV2GetFeedbackData',
  'EV2logcat',
  'EV2UpLoadPerformanceLog',
  'EV2UpLoadHealthLog',
  'EV2NodePlayerError',
  'EV2NodePlayerUbs',
  'EV2GetSimpleLog',
  'EV2MarkPerfLog',
  'EV2GetVolume',
  'EV2GetNetwork',
  'EV2GetAppInfo',
  'EV2GetCpuUsage',
  'UICallDialogCreate',
  'UICallDialogDestroy',
  'UICallToastCreate',
  'UICallToastDestroy',
] as const satisfies readonly RequestNameV2[];

/** Compiles only while no request is among both. */
const missing: readonly Exclude<RequestNameV2, keyof typeof ready>[] = awaited;

const later = Object.fromEntries(
  missing.map((name) => [
    name,
    (_event: unknown, _room: unknown, argument: unknown) => failure(name, argument, notThereYet(name)),
  ]),
) as unknown as Pick<HandlersV2, (typeof awaited)[number]>;

/** Compiles only while every request of the contract is among one of them. */
export const handlersV2: HandlersV2 = { ...ready, ...later };
