import { once } from 'node:events';
import { createWriteStream, type WriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, extname } from 'node:path';
import { print } from '@/utils/print';
import { copyDirToAnotherDir, doesFileExit, dropFiles, emptyDir, JudgeAndReturnAnExitPath } from './folders';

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

/** Appends lines to a text file. Until the file is open the latest of them wait. Failures are only printed. */
export class FileBase {
  static readonly fsExists = doesFileExit;
  static readonly doesFileExit = doesFileExit;
  static readonly JudgeAndReturnAnExitPath = JudgeAndReturnAnExitPath;
  static readonly emptyDir = emptyDir;
  static readonly copyDirToAnotherDir = copyDirToAnotherDir;
  static readonly dropFiles = dropFiles;

  /** For the life of the process and all writers. Each attempt to make a file counts two, which gives it three. */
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
        // The stream tells its own failure.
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

  /** With `storemessage` nothing is added: only what waits is written. */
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
