import { type ChildProcess, spawn } from 'node:child_process';
import { join } from 'node:path';
import { childProcess } from '@/common/application/child-process';
import { runtimeOption } from '@/config/commandLine';
import { CODE_SRC_PATH } from '@/config/layout';
import { studentAppConfig } from '@/config/studentAppConfig';
import { TalvikLog } from '@/logger';
import type { DownloadMessage } from '@/utils/preload';

/** Environment variable that tells the download process the user agent for its requests. */
export const USER_AGENT = 'CLIENT_USER_AGENT';

function start(): ChildProcess {
  const code = join(CODE_SRC_PATH, 'common/localLoadManager/download.child.js');
  const child = spawn(process.execPath, [code, ...runtimeOption], {
    env: { ...process.env, [USER_AGENT]: studentAppConfig._getUserAgent() },
    // Only the client itself may read from its standard input.
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    windowsHide: true,
  });
  child.on('error', (error) => TalvikLog.error('子进程错误', error));
  childProcess.endAtExit(child);
  child.unref();
  child.channel?.unref();
  return child;
}

/** Hands packages to the download process. The first package starts it, and so does the first after its end. */
export function useDownload(): (message: DownloadMessage) => void {
  let child: ChildProcess | undefined;
  return (message) => {
    if (!child?.connected) child = start();
    if (child.connected) child.send(message);
    else TalvikLog.error('子进程已退出', message.params.filename);
  };
}
