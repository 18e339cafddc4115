import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { CRASH } from '@/apis';
import { isDev } from '@/config/devMode';
import { APP_LOG_CONFIG_PATH, PROJECT_PATH } from '@/config/paths';
import type { RuntimeConfig } from '@/config/runtimeTypes';
import { studentAppConfig } from '@/config/studentAppConfig';
import { localData } from '@/data/localData';
import { replaceFile } from '@/data/replaceFile';
import { LocalDataKey } from '@/enum/storeKeys';
import { host } from '@/shell';

type Setting = readonly [name: string, value?: string];

/** The engine's settings in their order. The user agent is only a default: windows and requests set their own. */
export const engineSettings = (userAgent: string): readonly Setting[] => [
  ['page-process-reuse', 'allowed'],
  ['no-sandbox'],
  ['allow-file-access'],
  ['no-proxy-server'],
  ['disable-features', 'OutOfBlinkCors'],
  ['disable-site-isolation-trials'],
  ['user-agent', userAgent],
  ['js-flags', '--expose_gc'],
  ['autoplay-policy', 'no-user-gesture-required'],
];

const plugins = [
  'klivingplayer',
  'krecordplayer',
  'kppfilemanager',
  'kpplogger',
  'kppscswrapper',
  'kdevicetestwrapper',
  'kpprecognizer',
  'kppfiletransfer',
  'kppplayback',
  'kppzego',
  'kppvideotrans',
  'kppzegohx',
  'kppsys',
];

/** The native parts when the client runs from the source tree. An installed client has them beside its executable. */
export const DEV_PPAPI_PATH = join(PROJECT_PATH, 'others/ppapi');

/** Returns the plug-ins in the engine's format: the file and MIME type of each. */
export function pluginList(fromSourceTree = isDev): string {
  return plugins
    .map((name) => {
      const file = `${name}.dll`;
      return `${fromSourceTree ? join(DEV_PPAPI_PATH, file) : file};application/x-ppapi-${name}`;
    })
    .join(',');
}

/** The file from which the plug-ins learn about the client. */
export const PPAPI_FILE = join(APP_LOG_CONFIG_PATH, 'ppapi.json');

/** Returns the pupil's phone number, "0" before a login, or nothing before the first look at the machine. */
export function storedTel(): string | undefined {
  const appInfo = localData.get<{ tel?: string }>(LocalDataKey.APP_INFO);
  return appInfo ? String(appInfo.tel || '0') : undefined;
}

export function writePPAPIJson({ appName = '', appVersion, appVersionCode = '' }: RuntimeConfig, tel: string): void {
  mkdirSync(APP_LOG_CONFIG_PATH, { recursive: true });
  const record = {
    'app-name': appName,
    'app-version': `${appVersion}_${appVersionCode}`,
    'app-version-code': appVersionCode,
    tel,
    'crash-url': CRASH,
  };
  replaceFile(PPAPI_FILE, JSON.stringify(record), { isFlushed: false });
}

/**
 * Gives the engine all its settings, and writes the plug-ins' file anew. @offered: the client itself does this in
 * `host/helper.ts`.
 */
export class AppCommandLine {
  static setup(config = studentAppConfig): void {
    for (const [name, value] of engineSettings(config._getUserAgent())) host.app.addSwitch(name, value);
    host.app.addSwitch('register-pepper-plugins', pluginList());
    if (config._config) writePPAPIJson(config._config, storedTel() ?? '0');
  }
}
