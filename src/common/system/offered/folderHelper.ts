// @offered: this file.
import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs';
import { cp, mkdir } from 'node:fs/promises';
import { FolderLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { unpack } from '../archive';
import { copyEntry, copyEntrySync, type CopyChoice, moveEntry, removeSync, renameInFolder } from '../file/entries';
import { inspectTree, type SubFolder, subFolders, type TreeRecord } from '../file/fs2';

/** Returns whether the work succeeded, and logs how it ended. */
async function tried(work: Promise<unknown>, success: string, failure: (error: unknown) => void): Promise<boolean> {
  try {
    // The work has started before this call; awaiting it here turns its rejection into false, so
    // callers need no catch.
    await work;
  } catch (error) {
    failure(error);
    return false;
  }
  // Logged outside the try, so that an error in logging is not taken for a failure of the work.
  FolderLog.info(success);
  return true;
}

/** Everyday work on folders. Each step is logged. */
export class FolderHelper {
  private static instance: FolderHelper | undefined;

  static getInstance(): FolderHelper {
    return (this.instance ??= new FolderHelper());
  }

  /**
   * Throws when nothing is there, and follows a link to what it leads to.
   */
  _isFolder(path: string): boolean {
    return statSync(path).isDirectory();
  }

  /**
   * Undefined stands for an empty path and false for a missing folder; _copy stops on either.
   */
  _isExit(path: string): boolean | undefined {
    if (!path) {
      FolderLog.error('缺少文件夹路径');
      return undefined;
    }
    const isThere = existsSync(path);
    FolderLog.info(isThere ? `文件夹存在,路径为${path}` : '文件夹不存在');
    return isThere;
  }

  _isBatchExit(paths: readonly string[]): boolean | undefined {
    if (!Array.isArray(paths)) {
      FolderLog.error('批量检查路径为数组');
      return undefined;
    }
    // An empty list gives true.
    return (paths as readonly string[]).every((path) => existsSync(path));
  }

  _create(path: string): void {
    // Makes missing parents too, and accepts a folder that exists.
    if (path) mkdirSync(path, { recursive: true });
    else FolderLog.error('文件路径不能为空');
  }

  _batchCreate(paths: readonly string[]): void {
    if (!Array.isArray(paths)) {
      FolderLog.error('批量创建文件夹，请输入数组格式');
      return;
    }
    FolderLog.info('开始批量创建文件夹');
    // An empty path is logged and passed over, while an error from mkdirSync ends the loop and
    // reaches the caller.
    for (const path of paths as readonly string[]) this._create(path);
    FolderLog.info('文件夹创建完毕');
  }

  /**
   * Gives undefined for a missing path, but throws for a file.
   */
  _list(path: string): string[] | undefined {
    return existsSync(path) ? readdirSync(path) : undefined;
  }

  /**
   * Gives undefined for a file and rejects for a missing folder; desc puts the latest change
   * first.
   */
  _listDir = (parent: string, desc?: boolean): Promise<SubFolder[] | undefined> => subFolders(parent, desc);

  _move(from: string, to: string): Promise<boolean> {
    // The failure line leaves the cause out, and the caller gets only false.
    return tried(moveEntry(from, to), `移动文件从${from}到${to}成功`, () =>
      FolderLog.info(`移动文件从${from}到${to}失败`),
    );
  }

  _remove(path: string | readonly string[]): void {
    if (typeof path === 'string') FolderLog.info(`删除文件夹 ----> ${path}`);
    else FolderLog.info(`批量删除文件夹 ---> ${JSON.stringify(path)}`);
    for (const one of [path].flat()) removeSync(one);
  }

  /** Copies before it returns. When that fails, it tries once more in the background. */
  _copy(from: string, to: string, options?: CopyChoice): void {
    if (!this._isExit(from)) return;
    FolderLog.info(`拷贝文件夹从 ${from} 拷贝到 ${to}`);
    try {
      copyEntrySync(from, to, options);
    } catch (error) {
      FolderLog.error(`拷贝文件夹从 ${from} 拷贝到 ${to}失败，失败详情: ${errorJson(error)},开始使用第二种方式拷贝`);
      // The source may have gone in the meantime, and then a second try has no use.
      if (!this._isExit(from)) return;
      // Nobody awaits this: _copy returns before it ends, and only the log tells the outcome.
      // Since tried catches the rejection, none is left unhandled.
      void tried(copyEntry(from, to, options), '拷贝文件夹重试后成功了', () =>
        FolderLog.error('拷贝文件夹重试后也失败了'),
      );
    }
  }

  _copyAsync(from: string, to: string, options?: CopyChoice): Promise<boolean> {
    const text = `拷贝文件夹从 ${from} 拷贝到 ${to}`;
    return tried(copyEntry(from, to, options), `${text} 成功`, () => FolderLog.info(`${text} 错误`));
  }

  _rename(path: string, newName: string): void {
    try {
      // A failure ends here as a log line, whereas _rename of FileHelper lets it reach the caller.
      renameInFolder(path, newName);
    } catch (error) {
      FolderLog.error(`文件夹改名失败: ${errorJson(error)}`);
    }
  }

  /** Returns the folder or file with its times, and everything below it. */
  async _inspect(path: string): Promise<TreeRecord | undefined> {
    try {
      // Without this await a rejection would pass by the catch below.
      return await inspectTree(path);
    } catch (error) {
      FolderLog.error(`获取目标路径${path}错误，错误信息:${errorJson(error)}`);
      return undefined;
    }
  }

  /** Unpacks a tar archive into a folder. */
  _decompress(path: string, target: string): Promise<boolean> {
    const paths = `解压路径: ${path}, 目标路径: ${target}`;
    return tried(unpack(path, target, { kind: 'tar' }), `文件解压成功, ${paths}`, (error) =>
      FolderLog.error(`文件解压失败, ${paths}, 错误详情:${errorJson(error)}`),
    );
  }

  /** Copies the content of a folder over that of another, which keeps its other files. */
  _merge(from: string, to: string): Promise<boolean> {
    const paths = `源目录: ${from}, 目标目录: ${to}`;
    return tried(cp(from, to, { recursive: true, force: true }), `文件合并成功, ${paths}`, (error) =>
      FolderLog.error(`文件合并失败, ${paths}, 错误详情:${errorJson(error)}`),
    );
  }

  async _createTempDir(path: string): Promise<boolean> {
    // Whatever exists at the path counts, and no line is logged.
    if (existsSync(path)) return true;
    return tried(mkdir(path, { recursive: true }), `文件夹创建成功, 目录: ${path}`, (error) =>
      FolderLog.error(`文件夹创建失败, 目录: ${path}, 错误详情:${errorJson(error)}`),
    );
  }
}

export const folderHelper = FolderHelper.getInstance();
