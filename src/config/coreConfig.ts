import { LCS_WEBSOCKET } from '@/enum/commonData/defaultData';
import { isMac } from '@/utils/platform';
import { runtimeConfig, secretSetting } from './runtimeConfig';

// @offered: the client itself imports these from their own files.
export { COMMONDATA_CACHE_PREFIX, LCS_WEBSOCKET } from '@/enum/commonData/defaultData';
export { IGNORE_CLOUD_MATCH, MAX_RETRY_COUNTER, TIPS } from '@/utils/constants';

export const APP_NAME = isMac ? 'mac_stu' : 'win_stu';

/** Version of the page API that pages are told. */
export const API_VERSION = '2.6';

/** The school's main web origins. */
export const CORE_DOMAIN: readonly string[] = runtimeConfig.coreDomain ?? [
  'https://korvani.test',
  'https://velkina.test',
];

/** Opens the text files of the AI resource package. */
export const AI_DECRYPTO_KEY = secretSetting('aiDecryptoKey', 'QeptRvo');

/** Field `fileToken` of file uploads. */
export const UPLOAD_FILE_TOKEN = secretSetting('uploadFileToken', 'e41f0c9a7d35b28e6f19a04c3b7d52e8');

// @offered: the next two.
export const CONTAINER_USERAGENT = '';

/** Settings of the long connection over the native socket. */
export const LCS_NSOCK = { ...LCS_WEBSOCKET, protoVersion: 2, extra: { ...LCS_WEBSOCKET.extra } };

/**
 * Megabytes that count as free for the course-ware of coming lessons if the system does not tell the free space. The
 * limit for lessons that a pupil downloads is `DISK_MIN_SIZE`.
 */
export const MINI_TEMP_DISK_SIZE = 500;

/** What is made faster in class. These settings hold until the school has sent its own. */
export const ZUZEVOZ_OPTIMIZE_DEFAULT_CONFIG = { cosCpy: 0, preDownload: 0, classStep: 0 };

/** Settings for performance records of windows and views. They hold until the school has sent its own. */
export const ZUZEVOZ_OPTIMIZE_BWBVCONFIG: { hit: number; list: unknown[] } = { hit: 0, list: [] };

/** Which performance records are sent; times in milliseconds. */
export const PERFROMANCE_UPLOAD_CONFIG = {
  pr: 1,
  hl: 1,
  vi: 1,
  detetime: 30_000,
  sign: 1,
  bwbv: 0,
  bwbvtime: 60_000,
  ...runtimeConfig.performanceUpload,
};
