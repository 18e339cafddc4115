import path from 'node:path';
import { AIMODEL_SUB_PATH_ENUM, LOCAL_FE_STATIC_ENUM, LOCAL_PATH_ENUM, TEMP_SUB_PATH_ENUM } from '@/enum/paths';
import { host, type FolderName } from '@/shell';
import { CODE_SRC_PATH, PROJECT_PATH } from './layout';
import { runtimeConfig } from './runtimeConfig';

export { CODE_SRC_PATH, LOCAL_PATH_ENUM, PROJECT_PATH };

type StandardFolders = (name: FolderName) => string;

export interface PathInputs {
  appName: string;
  isWindows: boolean;
  projectFolder: string;
  sourceFolder: string;
  folders: StandardFolders;
}

/** Every folder and file of the client. Folders whose name ends with a slash keep the separator at their end. */
export function buildPaths({ appName, isWindows, projectFolder, sourceFolder, folders }: PathInputs) {
  const system = isWindows ? path.win32 : path.posix;
  const join = (...names: string[]) => system.join(...names);

  const STATIC_PATH = join(projectFolder, 'static');
  const APP_DATA_PATH = folders('appData');
  const APP_EXE_PATH = folders('exe');

  // Windows has a roaming folder and a local one side by side. The client's own files belong in the local one.
  const isRoaming = isWindows && system.basename(APP_DATA_PATH) === 'Roaming';
  const localBase = join(isRoaming ? system.dirname(APP_DATA_PATH) : APP_DATA_PATH, isWindows ? 'Local' : '', appName);
  const APP_USER_LOCAL_DATA_PATH = join(localBase, 'DivoDadeviv/');
  const local = (...names: string[]) => join(APP_USER_LOCAL_DATA_PATH, ...names);

  const APP_USER_LOCAL_TEMP_PATH = local(LOCAL_PATH_ENUM.temp);
  const temp = (...names: string[]) => join(APP_USER_LOCAL_TEMP_PATH, ...names);
  const APP_USER_AIMODEL_PATH = temp(TEMP_SUB_PATH_ENUM.AImodel);

  return {
    STATIC_PATH,
    V2_PRELOAD_PATH: join(sourceFolder, '/hybrid/preloadEntry/v2'),
    V1_PRELOAD_PATH: join(sourceFolder, '/hybrid/preloadEntry/v1'),
    APP_IMG_PATH: join(STATIC_PATH, '/assets/', appName),
    STATIC_COMMON_RESOURCE_PATH: join(STATIC_PATH, LOCAL_FE_STATIC_ENUM.COMMON_RESOURCE),

    APP_HOME_PATH: folders('home'),
    APP_DATA_PATH,
    // Not taken from the host, because the log upload and the installer expect the product's name in these paths.
    APP_USER_DATA_PATH: join(APP_DATA_PATH, appName),
    APP_USER_CODECACHE_PATH: join(APP_DATA_PATH, appName, '/Code Cache'),
    APP_DESKTOP_PATH: folders('desktop'),
    APP_EXE_PATH,
    APP_EXE_ROOT_PATH: system.dirname(APP_EXE_PATH),
    APP_TEMP_PATH: folders('temp'),

    /** This folder is beside the local data folder, not in it, because native parts read the cloud rules there. */
    APP_LOCAL_TEMP_PATH: join(localBase, 'Temp/'),

    APP_USER_LOCAL_DATA_PATH,
    APP_LOG_PATH: local(LOCAL_PATH_ENUM.log),
    APP_LOG_UPLOAD_PATH: local(LOCAL_PATH_ENUM.uploadlog),
    APP_LOG_CONFIG_PATH: local(LOCAL_PATH_ENUM.config),
    APP_LOG_HTTPDNS_PATH: local(LOCAL_PATH_ENUM.httpdns),
    APP_LOG_GLOBAL_PATH: local(LOCAL_PATH_ENUM.global),
    APP_MEDIA_LOG_PATH: local(LOCAL_PATH_ENUM.log, 'krvsdk'),
    APP_USER_LOCAL_Crash_LOG_PATH: local(LOCAL_PATH_ENUM.log, 'crashlog'),
    APP_LCS_LOG_PATH: local(LOCAL_PATH_ENUM.lcslog),
    APP_VIDEO_BUFFER_PATH: local(LOCAL_PATH_ENUM.videoBuffer),
    APP_USER_LOCAL_CACHE_PATH: local(LOCAL_PATH_ENUM.cache),
    APP_USER_LOCAL_OFFLINE_PATH: local(LOCAL_PATH_ENUM.offlineFilePath),
    APP_USER_LOCAL_SANLIVE_OFFLINE_PATH: local(LOCAL_PATH_ENUM.sanLiveOfflineFilePath),

    APP_USER_LOCAL_TEMP_PATH,
    APP_USER_LOCAL_LECTURE_PATH: temp(TEMP_SUB_PATH_ENUM.LECTURE),
    APP_USER_LOCAL_DOWNLOAD_PATH: temp(TEMP_SUB_PATH_ENUM.DOWNLOAD),
    APP_USER_THEME_CACHE_PATH: temp(TEMP_SUB_PATH_ENUM.Theme),
    APP_USER_AIMODEL_PATH,
    APP_USER_AIMODEL_CONTENT_PATH: join(APP_USER_AIMODEL_PATH, AIMODEL_SUB_PATH_ENUM.Content),
    APP_USER_AIMODEL_TEMP_PATH: join(APP_USER_AIMODEL_PATH, AIMODEL_SUB_PATH_ENUM.Temp),
  };
}

export const {
  STATIC_PATH,
  V2_PRELOAD_PATH,
  V1_PRELOAD_PATH,
  APP_IMG_PATH,
  STATIC_COMMON_RESOURCE_PATH,
  APP_HOME_PATH,
  APP_DATA_PATH,
  APP_USER_DATA_PATH,
  APP_USER_CODECACHE_PATH,
  APP_DESKTOP_PATH,
  APP_EXE_PATH,
  APP_EXE_ROOT_PATH,
  APP_TEMP_PATH,
  APP_LOCAL_TEMP_PATH,
  APP_USER_LOCAL_DATA_PATH,
  APP_LOG_PATH,
  APP_LOG_UPLOAD_PATH,
  APP_LOG_CONFIG_PATH,
  APP_LOG_HTTPDNS_PATH,
  APP_LOG_GLOBAL_PATH,
  APP_MEDIA_LOG_PATH,
  APP_USER_LOCAL_Crash_LOG_PATH,
  APP_LCS_LOG_PATH,
  APP_VIDEO_BUFFER_PATH,
  APP_USER_LOCAL_CACHE_PATH,
  APP_USER_LOCAL_OFFLINE_PATH,
  APP_USER_LOCAL_SANLIVE_OFFLINE_PATH,
  APP_USER_LOCAL_TEMP_PATH,
  APP_USER_LOCAL_LECTURE_PATH,
  APP_USER_LOCAL_DOWNLOAD_PATH,
  APP_USER_THEME_CACHE_PATH,
  APP_USER_AIMODEL_PATH,
  APP_USER_AIMODEL_CONTENT_PATH,
  APP_USER_AIMODEL_TEMP_PATH,
} = buildPaths({
  appName: runtimeConfig.appName,
  isWindows: process.platform === 'win32',
  projectFolder: PROJECT_PATH,
  sourceFolder: CODE_SRC_PATH,
  folders: (name) => host.app.path(name),
});

/** Returns the paths that pages may ask for, in a new record. */
export const getAllPathConfig = () => ({
  STATIC_PATH,
  APP_LOG_PATH,
  APP_MEDIA_LOG_PATH,
  PROJECT_PATH,
  APP_DATA_PATH,
  APP_EXE_PATH,
  APP_EXE_ROOT_PATH,
  APP_DESKTOP_PATH,
  APP_HOME_PATH,
  APP_LCS_LOG_PATH,
  APP_USER_LOCAL_DATA_PATH,
  APP_USER_LOCAL_TEMP_PATH,
  APP_USER_LOCAL_CACHE_PATH,
  APP_USER_THEME_CACHE_PATH,
  APP_USER_AIMODEL_PATH,
  APP_USER_AIMODEL_TEMP_PATH,
  APP_LOG_UPLOAD_PATH,
  APP_USER_AIMODEL_CONTENT_PATH,
  APP_LOG_CONFIG_PATH,
  APP_USER_LOCAL_LECTURE_PATH,
  APP_USER_LOCAL_DOWNLOAD_PATH,
  APP_VIDEO_BUFFER_PATH,
});
