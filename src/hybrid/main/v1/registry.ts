import type { MethodNameV1 } from '../../sharedIPC/v1/methods';
import { notThereYet } from '../notThereYet';
import type { HandlersV1, RequestEvent } from './types';

/** The handlers that exist, from the files in `handlers`. */
const ready = {} satisfies Partial<HandlersV1>;

/** Methods whose part of the client is still to come. */
const awaited = [
  'Max',
  'Mini',
  'SetMaxSize',
  'SetMinSize',
  'onDragAreaMouse',
  'setBrowserWindowResetZoom',
  'IsSupportEyepro',
  'EyeproMode',
  'ErrorExit',
  'VideoShowExit',
  'ExitStudentInfo',
  'AppLoadFail',
  'ReloadPage',
  'online',
  'offline',
  'IsNetWorkAlive',
  'krvLocalStorage',
  'GoClassRoom',
  'ExitClassRoom',
  'IsGoClassRoom',
  'Login',
  'LogOut',
  'GetCourseInfo',
  'GetCourseCloudReqCtrl',
  'RefreshCloudRules',
  'NeedUpdate',
  'startUpdate',
  'endUpdate',
  'FeStorageLocalData',
  'CacheSharedData',
  'QuerySharedData',
  'ScreenShot',
  'savePic',
  'DeletePic',
  'uploadPhotoToCDN',
  'StartUpload',
  'UploadFile',
  'GetAppDataTemDirectory ',
  'GetAppDataTempDirectory',
  'GetTestAudioFile',
  'Explorer',
  'OpenUrl',
  'HttpRequest',
  'pingCheck',
  'ApmSwitchMatch',
  'upLoadHealthLog',
  'upLoadPerformanceLog',
  'SetTargetOrigin',
  'getOSVersion',
  'GetAppInfo',
  'isPC',
  'PCTrySpawn',
  'PCTryExec',
  'PCTryExecFile',
  'TESTMETHOD',
  'DevTestForce',
] as const satisfies Exclude<MethodNameV1, keyof typeof ready>[];

type Refusing = (event: Pick<RequestEvent, 'refuse'>) => void;

const later = Object.fromEntries(
  awaited.map((name): [string, Refusing] => [name, (event) => event.refuse(notThereYet(name))]),
) as Record<(typeof awaited)[number], Refusing>;

/** Does not compile while a method of the contract has neither a handler nor its place among the awaited ones. */
export const handlersV1: HandlersV1 = { ...ready, ...later };
