// @offered: this file.
import { once } from 'node:events';
import { createWriteStream, type WriteStream } from 'node:fs';
import { access, copyFile, mkdir, readdir, unlink } from 'node:fs/promises';
import { dirname, extname, join, normalize } from 'node:path';
import { print } from '@/utils/print';
import { emptyFolder, remove } from '../file/entries';
import { givenPath } from '../file/guard';

// These are the folder operations of `FileBase`. Their failures are printed and reach no caller.

const doesFileExit = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

/** Makes the folder if it does not exist. Returns its path in normal form, or the empty text when it cannot be made. */
async function JudgeAndReturnAnExitPath(dirpath: string): Promise<string> {
  try {
    const path = normalize(givenPath(dirpath));
    if (!(await doesFileExit(path))) await mkdir(path, { recursive: true });
    return path;
  } catch (error) {
    print(error);
    return '';
  }
}

async function emptyDir(filePath: string, droppath = true): Promise<void> {
  try {
    emptyFolder(filePath);
    if (droppath) await remove(filePath);
  } catch (error) {
    print(error);
  }
}

/** Copies nothing unless the target is given in its normal form. An entry that fails does not stop the others. */
async function copyDirToAnotherDir(dirname: string, targetpath: string, classexit = false): Promise<void> {
  if (!targetpath || (await JudgeAndReturnAnExitPath(targetpath)) !== targetpath) return;
  const entries = await readdir(dirname, { withFileTypes: true }).catch((error: unknown) => print(error));
  for (const entry of entries?.reverse() ?? []) {
    const [from, to] = [join(dirname, entry.name), join(targetpath, entry.name)];
    try {
      await (entry.isDirectory() ? copyDirToAnotherDir(from, to, classexit) : copyFile(from, to));
    } catch {
      console.error(`${classexit ? '下课' : '初始化'}状态拷贝${entry.name}出问题`);
    }
  }
}

async function dropFiles(filePath: string | readonly string[]): Promise<void> {
  const outcomes = await Promise.allSettled([filePath].flat().map((path) => unlink(path)));
  if (outcomes.some(({ status }) => status === 'rejected')) print('删除文件出错');
}

type StreamOptions = Exclude<Parameters<typeof createWriteStream>[1], string>;

const forced = {
  flags: 'a+',
  encoding: 'utf8',
  fd: undefined,
  mode: 0o666,
  autoClose: true,
  emitClose: false,
} as const;

const MOST_LINES = 149;

/** Appends lines to a text file. Until the file is open, the latest lines wait. Failures are only printed. */
export class FileBase {
  static readonly fsExists = doesFileExit;
  static readonly doesFileExit = doesFileExit;
  static readonly JudgeAndReturnAnExitPath = JudgeAndReturnAnExitPath;
  static readonly emptyDir = emptyDir;
  static readonly copyDirToAnotherDir = copyDirToAnotherDir;
  static readonly dropFiles = dropFiles;

  /** Counts the attempts to make each file, for all writers. Every attempt counts two, so a file gets three. */
  static readonly trytimes = new Map<string, number>();
  static readonly maxtrytimes = 5;

  writeStreame: WriteStream | undefined;
  fileReady = false;
  canWrite = true;
  messageTable: string[] = [];
  fileReadyCb: (() => void) | undefined;
  /** Settles when the file is ready, or has been given up. */
  readonly opened: Promise<void>;

  constructor(filepath: string, options?: StreamOptions) {
    this.opened = FileBase.judgeAndMakFile(filepath, this, options);
  }

  static initFileEvent(fb: FileBase): void {
    fb.writeStreame
      ?.on('error', (error) => print('写入发生异常', error))
      .on('open', (descriptor) => print('文件已打开', descriptor))
      .on('finish', () => print('文件写入完成'))
      .on('close', () => print('文件已关闭'))
      .on('drain', () => {
        print('监控区内存已全部写完');
        fb.changeWriteStatus(true);
        fb.writeWaiting();
      });
  }

  static async judgeAndMakFile(filepath: string, fb: FileBase, options?: StreamOptions, cb?: () => void) {
    const open = (): WriteStream => {
      const stream = (fb.writeStreame = createWriteStream(filepath, { ...options, ...forced }));
      this.initFileEvent(fb);
      return stream;
    };
    try {
      while (!(await doesFileExit(filepath))) {
        if (extname(filepath).length < 2) throw new Error('文件格式有问题');
        if (!(await doesFileExit(dirname(filepath)))) await mkdir(dirname(filepath));
        const count = this.trytimes.get(filepath) ?? 0;
        if (count > this.maxtrytimes) return;
        this.trytimes.set(filepath, count + 2);
        // The stream prints its own failure.
        await once(open(), 'open').catch(() => undefined);
      }
    } catch (error) {
      return console.error('创建文件出错', error);
    }
    if (!fb.writeStreame) open();
    fb.fileReady = true;
    try {
      fb.fileReadyCb?.();
      cb?.();
    } catch (error) {
      console.error(error);
    }
  }

  /** With `storemessage`, only the waiting lines are written, and `mes` is not added to them. */
  stroeMessage(mes: string, storemessage = false): void {
    if (!storemessage) this.messageTable = [...this.messageTable, `${mes}\n`].slice(-MOST_LINES);
    if (this.fileReady) this.writeWaiting();
  }

  streamClose(): void {
    this.fileReady = false;
    this.writeStreame?.end();
  }

  changeWriteStatus(status: boolean): void {
    this.canWrite = status;
  }

  emptyMessageTable(): void {
    this.messageTable = [];
  }

  private writeWaiting(): void {
    if (this.messageTable.length > 0) this.writeStreame?.write(this.messageTable.join(''));
    this.emptyMessageTable();
  }
}
