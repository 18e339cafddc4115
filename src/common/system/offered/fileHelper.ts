// @offered: this file.
import { createReadStream, createWriteStream, existsSync, readFileSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { FileLog } from '@/logger';
import { errorJson } from '@/utils/errors';
import { removeSync, renameInFolder } from '../file/entries';
import { writeWhole, writeWholeSync } from '@/utils/writeWhole';

type ReadOptions = Parameters<typeof createReadStream>[1];
type WriteOptions = Parameters<typeof createWriteStream>[1];

/** Returns false for an empty path, and logs the error. */
function isGiven(path: string | readonly string[], what: string): boolean {
  if (path) return true;
  FileLog.error(`${what}，文件路径入参为空`);
  return false;
}

/** Everyday work on files. Each step is logged. */
export class FileHelper {
  private static instance: FileHelper | undefined;

  static getInstance(): FileHelper {
    return (this.instance ??= new FileHelper());
  }

  /** Returns whether the file was created more than `expires` ms ago. */
  _checkCreateTime(path: string, expires: number): boolean | undefined {
    if (!isGiven(path, '检查创建时间是否过期')) return undefined;
    return statSync(path).birthtimeMs + expires < Date.now();
  }

  _checkModifyTime(path: string, expires: number): boolean | undefined {
    if (!isGiven(path, '检查更新时间是否过期')) return undefined;
    return statSync(path).mtimeMs + expires < Date.now();
  }

  /** Returns at once and writes in the background. Of several writes, the last one stays. */
  _writeFile(path: string, data: unknown): void {
    if (!isGiven(path, '异步写入文件')) return;
    writeWhole(path, JSON.stringify(data)).then(
      () => FileLog.info(`文件写入成功，文件路径: ${path}`),
      (error: unknown) => FileLog.error(`文件写入失败，文件路径：${path}, 错误详情: ${errorJson(error)}`),
    );
  }

  _writeFileSync(path: string, data: unknown): void {
    if (!isGiven(path, '同步写入文件')) return;
    try {
      writeWholeSync(path, JSON.stringify(data));
    } catch (error) {
      FileLog.info(`同步写入文件错误，文件路径：${path}, 错误详情：${errorJson(error)}`);
    }
  }

  /** Returns the file's text, or null. */
  async _readFile(path: string): Promise<string | null | undefined> {
    if (!isGiven(path, '异步读取文件')) return undefined;
    try {
      return await readFile(path, 'utf8');
    } catch (error) {
      FileLog.error(`异步读取文件错误，文件路径：${path}, 错误详情: ${errorJson(error)}`);
      return null;
    }
  }

  /** Reads the file before it returns its promise. */
  async _readFileSync(path: string): Promise<Buffer | undefined> {
    return isGiven(path, '同步读取文件') ? readFileSync(path) : undefined;
  }

  _remove(path: string | readonly string[]): void {
    if (!isGiven(path, '删除文件')) return;
    if (typeof path === 'string') FileLog.info(`删除文件, 文件路径: ${path}`);
    else FileLog.info(`批量删除文件, 文件列表: ${JSON.stringify(path)}`);
    for (const one of [path].flat()) removeSync(one);
  }

  _createReadStream(path: string, options?: ReadOptions): ReturnType<typeof createReadStream> | undefined {
    if (!isGiven(path, '读取文件流')) return undefined;
    FileLog.info(`读取文件流，文件路径：${path}`);
    return createReadStream(path, options);
  }

  _createWriteStream(path: string, options?: WriteOptions): ReturnType<typeof createWriteStream> | undefined {
    if (!isGiven(path, '写入文件流')) return undefined;
    FileLog.info(`写入文件流，文件路径：${path}`);
    return createWriteStream(path, options);
  }

  /** Returns whether something exists at the path, or at every path of a list. */
  _isExit(path: string | readonly string[]): boolean | undefined {
    if (!isGiven(path, '检查文件')) return undefined;
    if (typeof path === 'string') {
      const isThere = existsSync(path);
      FileLog.info(`文件路径${path}`, isThere);
      return isThere;
    }
    FileLog.info(`文件列表${JSON.stringify(path)}`);
    return path.every((one) => existsSync(one));
  }

  _rename(path: string, newName: string): void {
    if (isGiven(path, '修改文件名')) renameInFolder(path, newName);
  }
}

export const fileHelper = FileHelper.getInstance();
