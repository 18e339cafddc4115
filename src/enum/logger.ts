export const LogLevel = {
  ALL: 'ALL',
  TRACE: 'TRACE',
  DEBUG: 'DEBUG',
  INFO: 'INFO',
  ERROR: 'ERROR',
  FATAL: 'FATAL',
  MARK: 'MARK',
  OFF: 'OFF',
  WARN: 'WARN',
} as const;
export type LogLevel = (typeof LogLevel)[keyof typeof LogLevel];

/** @offered */
export const Appenders = {
  OUT: 'out',
  HTTP_LOG: 'httpLog',
  FE_LOG: 'feLog',
  SIMPLE_LOG: 'simpleLog',
  UBS_LOG: 'ubsLog',
  CONTAINER_LOG: 'containerLog',
  ERROR_LOG: 'errorLog',
} as const;
export type Appenders = (typeof Appenders)[keyof typeof Appenders];

/** @offered */
export const AppenderType = {
  STDOUT: 'stdout',
  FILE: 'file',
  FILE_SYNC: 'fileSync',
  DATE_FILE: 'dateFile',
  MULTI_FILE: 'multiFile',
  CONSOLE: 'console',
  STDERR: 'stderr',
  LOG_LEVEL_FILTER: 'logLevelFilter',
  CATEGORY_FILTER: 'categroyFilter',
} as const;
export type AppenderType = (typeof AppenderType)[keyof typeof AppenderType];

export const LOG_KEYS = {
  SIMPLE_LOG_PATH: 'SIMPLE_LOG_PATH',
  FE_LOG_PATH: 'FE_LOG_PATH',
  ERROR_LOG_PATH: 'ERROR_LOG_PATH',
  HTTP_LOG_PATH: 'HTTP_LOG_PATH',
  SPECIAL_LOG_PATH: 'SPECIAL_LOG_PATH',
  UBS_LOG_PATH: 'UBS_LOG_PATH',
  CONTAINER_LOG_PATH: 'CONTAINER_LOG_PATH',
  LCS_LOG_PATH: 'LCS_LOG_PATH',
} as const;
export type LOG_KEYS = (typeof LOG_KEYS)[keyof typeof LOG_KEYS];
