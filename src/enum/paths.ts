// Names of the client's folders. Some end with a slash, because callers append file names directly to their paths.

/** Folders in the client's local data folder. */
export const LOCAL_PATH_ENUM = {
  log: 'log/',
  uploadlog: 'uploadlog/',
  speciallog: 'speciallog/',
  temp: 'Temp/',
  errorlog: 'errorlog',
  cache: 'cache',
  codeCache: 'Code Cache',
  config: 'config',
  httpdns: 'httpdns',
  global: 'GlobalLog',
  crash: 'carsh',
  lcslog: 'lcslog',
  offlineFilePath: 'offlineFiles',
  sanLiveOfflineFilePath: 'CacheFiles',
  videoBuffer: 'videoBuffer',
} as const;
export type LOCAL_PATH_ENUM = (typeof LOCAL_PATH_ENUM)[keyof typeof LOCAL_PATH_ENUM];

/** Folders in the local temporary folder. */
export const TEMP_SUB_PATH_ENUM = {
  Theme: 'Theme',
  UIConfig: 'uiconfig',
  AImodel: 'AIModeResource',
  DOWNLOAD: 'download',
  LECTURE: 'lecture',
} as const;
export type TEMP_SUB_PATH_ENUM = (typeof TEMP_SUB_PATH_ENUM)[keyof typeof TEMP_SUB_PATH_ENUM];

/** Folders of the AI resource package. */
export const AIMODEL_SUB_PATH_ENUM = {
  Content: 'content',
  Temp: 'temp',
} as const;
export type AIMODEL_SUB_PATH_ENUM = (typeof AIMODEL_SUB_PATH_ENUM)[keyof typeof AIMODEL_SUB_PATH_ENUM];

/** Folders of the offline lessons. */
export const OfflineFile_SUB_PATH_ENUM = {
  VIDEO: 'video',
  NOTES: 'notes',
  NORMAL: 'normal',
} as const;
export type OfflineFile_SUB_PATH_ENUM = (typeof OfflineFile_SUB_PATH_ENUM)[keyof typeof OfflineFile_SUB_PATH_ENUM];

export const LOCAL_FE_STATIC_ENUM = {
  COMMON_RESOURCE: 'common_resource',
} as const;
export type LOCAL_FE_STATIC_ENUM = (typeof LOCAL_FE_STATIC_ENUM)[keyof typeof LOCAL_FE_STATIC_ENUM];
