import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { APP_USER_LOCAL_CACHE_PATH } from '@/config/paths';
import { consoleAction } from '@/logger';
import { errorJson } from '@/utils/errors';
import { replaceFile } from './replaceFile';

/** Keeps the before-class page's local storage in a file: a list whose only element is the list of {key, val}. */
export class LocalStorage {
  constructor(private readonly path: string) {}

  /** Writes before it returns: the client may end right after this, or load the offline page, which reads the file. */
  createFile(data: unknown): void {
    try {
      replaceFile(this.path, JSON.stringify(data));
      consoleAction('krvLocalStorage.json 创建成功: ', this.path);
    } catch (error) {
      consoleAction('krvLocalStorage.json 创建失败: ', errorJson(error));
    }
  }

  async readFile(): Promise<unknown> {
    try {
      return JSON.parse(await readFile(this.path, 'utf8'));
    } catch (error) {
      // Before the first sign-in there is no file.
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') {
        consoleAction('krvLocalStorage.json 读取失败: ', errorJson(error));
      }
      return undefined;
    }
  }
}

export const krvLocalStorage = new LocalStorage(join(APP_USER_LOCAL_CACHE_PATH, 'krvLocalStorage.json'));
