import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import {
  DEV_PPAPI_PATH,
  engineSettings,
  pluginList,
  PPAPI_FILE,
  storedTel,
  writePPAPIJson,
} from '@/common/application/app-commandline';
import { isDev } from '@/config/devMode';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { host } from '@/shell';
import { systemProgram } from '@/shell/system/windows';
import { PPAPILog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { isMac, isWindows } from '@/utils/platform';

/** The engine's default. The client's own user agent replaces it everywhere. */
const DEFAULT_USER_AGENT =
  'Mozilla/5.0 (Windows NT 6.1; WOW64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/80.0.2623.110 Safari/537.36 ' +
  's_kyform_vc/273 s_kyform_vcname/6.7.0';

/** Returns whether this process is the only instance with its data folder. */
export const getLockStatus = (): boolean => host.app.hasLock();

export function setupCommandLine(): void {
  PPAPILog.info('设置浏览器启动参数');
  for (const [name, value] of engineSettings(DEFAULT_USER_AGENT)) host.app.addSwitch(name, value);
}

/** Writes the plug-ins' file if there is none. At the very first start nothing is known yet, so the login writes it. */
export function createPPAPIJson(config: RuntimeConfig): void {
  if (existsSync(PPAPI_FILE)) {
    PPAPILog.info('ppapi.json文件已存在，文件路径：', PPAPI_FILE);
    return;
  }
  const tel = storedTel();
  if (tel === undefined) return;
  try {
    writePPAPIJson(config, tel);
    PPAPILog.info('ppapi.json文件写入完毕，文件路径：', PPAPI_FILE);
  } catch (error) {
    PPAPILog.error('写入ppapi.json错误，错误详情:', errorJson(error));
  }
}

export function setupPlugins(): void {
  const list = pluginList();
  host.app.addSwitch('register-pepper-plugins', list);
  PPAPILog.info('ppapi插件加载目录与文件', list);
}

export interface HostCallResult {
  /** Whether the program has been started. */
  result: boolean;
  message: string;
}

/** Starts the helper process, which loads the native logger, unless it runs already. Never fails. */
export async function tryCallHost({ appName }: RuntimeConfig): Promise<HostCallResult> {
  if (isMac) return { result: false, message: 'the helper process belongs to Windows' };
  const program = `${appName}host.exe`;
  try {
    if ((await processList()).toLowerCase().includes(program.toLowerCase())) {
      return { result: false, message: 'tryCallHost done, code = 0' };
    }
  } catch (error) {
    return { result: false, message: (error as Error).message };
  }
  const folder = isDev ? DEV_PPAPI_PATH : process.cwd();
  const child = spawn(join(folder, program), ['**Entry=EntryPoint**Path=kLoggerWrapper.dll'], {
    cwd: folder,
    stdio: 'ignore',
    windowsHide: true,
  });
  // The client also works without this program.
  child.on('error', () => undefined);
  child.unref();
  return { result: true, message: 'tryCallHost spawn done' };
}

const run = promisify(execFile);

async function processList(): Promise<string> {
  // Not as a table, because a table would cut long names.
  const [command, args] = isWindows
    ? [systemProgram('tasklist.exe'), ['/nh', '/fo', 'csv']]
    : ['ps', ['-A', '-o', 'args=']];
  const { stdout } = await run(command, args, { maxBuffer: 16 * 1024 * 1024, windowsHide: true });
  return stdout;
}
