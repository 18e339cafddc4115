/*
 * Asks the client through the page API for its name, id and system, and answers simple questions
 * about them. A failed request is logged and replaced by a description of Korvani on Windows, so
 * callers get a usable record instead of a rejection. The name and the id are kept after their
 * first read, while the system is requested anew on each call of isWinOS.
 */
import { write, writeError } from './log';
import { pageApi } from './pageApi';

export const AppName = { TAMSEL: 'Tamsel', KORVANI: 'Korvani', KORVANIAPP: 'KorvaniAPP' } as const;
export const AppId = { TAMSEL: 'rovoduzuz', KORVANI: 'winorvo', KORVANIAPP: 'winkorvani' } as const;

const WINDOWS = 'win_stu';
const TAG = '[kernel]:';

export interface AppInfo {
  appName: string;
  appId: string;
  os: string;
  uid?: string | number;
  version?: string;
  versionCode?: string | number;
}

/** The name, id, system and version of the client, as it reports them. */
export class AppInfoKernel {
  private readonly cached = { appName: '', appId: '' };

  async getAppInfo(): Promise<AppInfo> {
    try {
      const { data, errMsg } = await pageApi.system.getAppInfo();
      // An answer without data is thrown so that it takes the same path as a rejected request and
      // ends in the default record below.
      if (!data) throw new Error(String(errMsg));
      write(TAG, 'EV2 getAppInfo', data);
      return data as AppInfo;
    } catch (error) {
      writeError(TAG, 'EV2 getAppInfo has error', error);
      return { appName: AppName.KORVANI, appId: AppId.KORVANI, os: WINDOWS };
    }
  }

  // @offered: the next three.
  getAppId = (): Promise<string> => this.once('appId', 'getAppId');
  getAppName = (): Promise<string> => this.once('appName', 'getAppName');
  isTamsel = async (): Promise<boolean> => (await this.getAppName()) === AppName.TAMSEL;

  async isWinOS(): Promise<boolean> {
    const { os } = await this.getAppInfo();
    write(TAG, os, os === WINDOWS);
    return os === WINDOWS;
  }

  private async once(field: keyof typeof this.cached, logName: string): Promise<string> {
    // An empty text stands for "not read yet". Calls that overlap before the first answer arrives
    // each send their own request, and the default record's value is kept just like a reported
    // one.
    if (!this.cached[field]) {
      this.cached[field] = (await this.getAppInfo())[field];
      write(TAG, logName, this.cached[field]);
    }
    return this.cached[field];
  }
}

export const appInfoKernel = new AppInfoKernel();
