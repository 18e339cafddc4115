import { isDev } from '@/config/devMode';
import { runtimeConfig } from '@/config/runtimeConfig';
import { LogLevel } from '@/enum/logger';
import { BackgroundFile } from './backgroundFile';
import { consoleAction, hookConsole } from './consoleHook';
import { LogBook, type LogBookOptions } from './logBook';
import { LogFile } from './logFile';
import { LOG_PATHS } from './paths';
import { logState, useBook } from './state';

const opensAll = Number(runtimeConfig.logLevelOpenAll) === 1;

export const configure = (): LogBookOptions => ({
  threshold: isDev || opensAll ? LogLevel.ALL : LogLevel.INFO,
  files: {
    simple: new BackgroundFile(LOG_PATHS.SIMPLE_LOG_PATH.location),
    http: new BackgroundFile(LOG_PATHS.HTTP_LOG_PATH.location),
    fe: new LogFile(LOG_PATHS.FE_LOG_PATH.location),
  },
  print: isDev ? consoleAction : undefined,
});

/** Opens the log files of this run and turns category lines into log lines. Call this once, early at the start. */
export default function setUpLogging(): void {
  if (logState.book) return;
  logState.allPageLines = opensAll;
  const book = new LogBook(configure());
  book.open();
  process.on('exit', () => book.end());
  useBook(book);
  hookConsole();
  // Tells developers where to find the log. `npm start` shows this line.
  if (isDev) consoleAction(`Log: ${LOG_PATHS.SIMPLE_LOG_PATH.location}`);
}
