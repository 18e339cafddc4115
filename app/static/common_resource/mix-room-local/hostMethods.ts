// The client's methods, by the names that the pages of the school's rooms use.
import { mirrored } from '@kit/classroom/mirrored';

/** For `executeHostMethod`. */
export const OfflineHostMethod = mirrored('saveOfflinePlayProgress', 'getDecodeM3U8Path', 'getOfflineThemeFile');

// @offered: all that follows.

export const RoomHostMethod = {
  IsSupportEyepro: 'isSupportEyepro',
  getOSVersion: 'getOSVersion',
  EyeproMode: 'eyeproMode',
  ScreenShot: 'screenShot',
  ExitClassRoom: 'exitClassRoom',
} as const;

export const HostMethodName = {
  ...RoomHostMethod,
  FeStorageLocalData: 'feStorageLocalData',
  IsNetWorkAlive: 'isNetWorkAlive',
  GetAppDataTempDirectory: 'getAppDataTempDirectory',
  UploadFile: 'uploadFile',
  SetTargetOrigin: 'setTargetOrigin',
  GeneralGetFile: 'generalGetFile',
  EV2ReadyPage: 'EV2ReadyPage',
  CloseClassWindow: 'closeClassWindow',
  watchSignalContainerChange: 'watchSignalContainerChange',
} as const;

export const SystemMethodName = { GetVolume: 'getVolume' } as const;
