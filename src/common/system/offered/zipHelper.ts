// @offered: this file.
import { resolve } from 'node:path';
import { FolderLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { pack } from '../archive';

/** Packs folders. */
export class ZipHelper {
  private static instance: ZipHelper | undefined;

  static getInstance(): ZipHelper {
    return (this.instance ??= new ZipHelper());
  }

  /** Packs the content of a folder into an archive beside it, for example "logs" into "logs.zip". */
  async zip(target: string, callback?: () => void): Promise<void> {
    try {
      FolderLog.info(`添加${target}`);
      // Some of the client's folders end with a separator; `resolve` removes it.
      await pack(target, `${resolve(target)}.zip`, { kind: 'zip', contentOnly: true });
      FolderLog.info('文件写入到Zip包,开始执行回调');
      if (typeof callback === 'function') callback();
    } catch (error) {
      FolderLog.info(`文件压缩执行错误， 错误详情: ${errorJson(error)}`);
    }
  }

  unzip(_target: string): never {
    throw new Error('Method not implemented.');
  }
}

export const zipHelper = ZipHelper.getInstance();
