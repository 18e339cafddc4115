import { commandLine } from '@/config/commandLine';
import { isDev } from '@/config/devMode';
import { runtimeConfig } from '@/config/runtimeConfig';
import { studentAppConfig } from '@/config/studentAppConfig';
import { localData } from '@/data/localData';
import {
  cacheBasePath,
  configBasePath,
  configStudentPath,
  dnsBasePath,
  fockLogBasePath,
  GlobalLogBasePath,
  LCSLogPath,
  localDataPath,
  logBasePath,
  MediaSDKLogPath,
} from '@/logger/paths';
import { time } from '@/service/time';
import { sleep } from '@/utils/timer';

export interface LogUploadSettings {
  logFolder: string;
  uploadFolder: string;
  storeFile: string;
  /** Further folders that parts of the client expect to find. */
  folders: readonly string[];
  /** In a development run, the logs of earlier runs stay on the disk for the developer. */
  isDev: boolean;
  /** The kind of client, as the upload service knows it. */
  appOs: string;
  /** Returns the pupil who is logged in, or else the last one who was. */
  userId: () => string | number | undefined;
  sleep: (ms: number) => Promise<void>;
  /** Resolves once the clock is known to be right. */
  clockConfirmed: Promise<void>;
}

export const realSettings: LogUploadSettings = {
  logFolder: logBasePath,
  uploadFolder: fockLogBasePath,
  storeFile: localDataPath,
  folders: [
    configBasePath,
    cacheBasePath,
    configStudentPath,
    dnsBasePath,
    GlobalLogBasePath,
    LCSLogPath,
    MediaSDKLogPath,
  ],
  // A run from the source tree with a school of its own behaves like a pupil's client.
  isDev: isDev && (commandLine.demo === true || !commandLine.runtime),
  appOs: runtimeConfig.appOs,
  userId: () => studentAppConfig._getUid() || localData.get<string | number>('appInfo.uid') || undefined,
  sleep,
  clockConfirmed: time.confirmed,
};
