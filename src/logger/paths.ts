/*
 * Gives the logger and its users their paths: the folders from the configuration under other
 * names, the store's file, and the log files of this run. The run's paths are built once, when the
 * module is loaded, so they stay the same until the process ends, even past midnight.
 */
import { join } from 'node:path';
import {
  APP_DATA_PATH,
  APP_LCS_LOG_PATH,
  APP_LOG_CONFIG_PATH,
  APP_LOG_GLOBAL_PATH,
  APP_LOG_HTTPDNS_PATH,
  APP_LOG_PATH,
  APP_LOG_UPLOAD_PATH,
  APP_MEDIA_LOG_PATH,
  APP_USER_DATA_PATH,
  APP_USER_LOCAL_CACHE_PATH,
  APP_USER_LOCAL_DATA_PATH,
  APP_USER_LOCAL_TEMP_PATH,
} from '@/config/paths';
import { LOG_KEYS } from '@/enum/logger';
import { logDateFormat } from '@/utils/date';

/**
 * Importers use the names on the right, and these do not always resemble the left ones:
 * `configBasePath` is the local temp folder, while `configStudentPath` is the log configuration
 * path.
 */
export {
  APP_LCS_LOG_PATH as LCSLogPath,
  APP_LOG_CONFIG_PATH as configStudentPath,
  APP_LOG_GLOBAL_PATH as GlobalLogBasePath,
  APP_LOG_HTTPDNS_PATH as dnsBasePath,
  APP_LOG_PATH as logBasePath,
  APP_LOG_UPLOAD_PATH as fockLogBasePath,
  APP_MEDIA_LOG_PATH as MediaSDKLogPath,
  APP_USER_LOCAL_CACHE_PATH as cacheBasePath,
  APP_USER_LOCAL_DATA_PATH as BasePath,
  APP_USER_LOCAL_TEMP_PATH as configBasePath,
};

/** The persistent store's file. */
export const localDataPath = join(APP_USER_DATA_PATH, 'config.json');

/** @offered */
export const DIR_PATHS = { LOG_DIR: APP_DATA_PATH, UPLOAD_ZIP_DIR: '' } as const;

/** The folder's path ends with a separator. */
const ofThisRun = (name: string) => ({ name, location: `${APP_LOG_PATH}${logDateFormat()}${name}` });

/** The log files of this run. The client writes the first three. @offered: the other names. */
export const LOG_PATHS = {
  [LOG_KEYS.SIMPLE_LOG_PATH]: ofThisRun('simple.log'),
  [LOG_KEYS.FE_LOG_PATH]: ofThisRun('fe.log'),
  [LOG_KEYS.HTTP_LOG_PATH]: ofThisRun('http.log'),
  [LOG_KEYS.ERROR_LOG_PATH]: ofThisRun('error.log'),
  [LOG_KEYS.UBS_LOG_PATH]: ofThisRun('ubs.log'),
  [LOG_KEYS.CONTAINER_LOG_PATH]: ofThisRun('container.log'),
};
