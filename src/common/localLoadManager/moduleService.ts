import { runtimeConfig } from '@/config/runtimeConfig';
import { withNumbers } from '@/enum/answers';
import { TalvikLog } from '@/logger';
import { ask } from '../network/simple/ask';

export interface ModuleEntry {
  name: string;
  priority?: number;
  host?: string;
  prefix_path?: string;
  routes?: string[] | Record<string, string>;
  resources?: {
    /** Names the version. */
    hash?: string;
    /** Address of its package. */
    url?: string;
  } | null;
}

export interface ModuleAnswer {
  errNo?: number;
  data?: {
    host?: string;
    prefix_path?: string;
    modules?: (ModuleEntry | null)[] | Record<string, ModuleEntry | null>;
  };
}

export const TALVIK_REQUEST = runtimeConfig.talvikUrl ?? '';
export const TALVIK_APPID = runtimeConfig.talvikAppId || 'pcskyform';

/** The next request follows after five minutes. A request without an answer by then has failed. */
const LIMIT_MS = 300_000;

/** Asks the school which front-end modules there are. */
export async function askModuleService(options: Readonly<Record<string, string>>): Promise<ModuleAnswer | null> {
  TalvikLog.info(`------ 开始请求Talvik服务, 请求地址：${TALVIK_REQUEST} ------`);
  // The packages are the same for every system, so this one type stands for all.
  const data = { appId: TALVIK_APPID, osType: 'android', ...options };
  const { data: answer } = await ask(TALVIK_REQUEST, { timeout: LIMIT_MS, data, dataType: 'json' });
  return withNumbers(answer as ModuleAnswer | null);
}
