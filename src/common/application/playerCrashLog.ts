import { mkdirSync } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_NAME } from '@/config/coreConfig';
import { APP_LOG_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { LocalDataKey } from '@/enum/storeKeys';
import type { HostPage } from '@/shell';
import { CrashLog } from '@/logger';
import { errorJson } from '@/utils/errors';

const playerPages = new WeakSet<HostPage>();
let logFile: string | undefined;

/** The store has no folder for these logs until a class has been entered. */
export const mediaLogPath = (): string => String(localData.get(LocalDataKey.LOG_PATH) ?? APP_LOG_PATH);

/** After this call, each crash of a player adds a line to a file beside the logs. */
export function setupNodePlayerCrashLog(): void {
  try {
    const folder = mediaLogPath();
    mkdirSync(folder, { recursive: true });
    logFile = join(folder, 'player-crash.log');
  } catch (error) {
    CrashLog.error('setupCrashLog error ', (error as Error).message);
  }
}

/** A player decodes in the process of its page. If this process is lost, the player has crashed. */
export function watchPlayerPage(page: HostPage): void {
  if (playerPages.has(page)) return;
  playerPages.add(page);
  page.once('gone', (details) => {
    playerPages.delete(page);
    if (!logFile) return;
    const record = { time: new Date().toISOString(), app: APP_NAME, version: runtimeConfig.appVersion, ...details };
    appendFile(logFile, `${JSON.stringify(record)}\n`).catch((error: unknown) =>
      CrashLog.error('crash of a player not recorded', errorJson(error)),
    );
  });
}
