import { FILE_METHOD } from '@/enum/file';
import { IpcFileManagerChannel } from '@/enum/ipc';
import { clockKey } from '../clockKey';
import { write } from '../pageConsole';
import type { KCefClientEmitOn } from './emitOnFront';

interface Options {
  type?: string | number;
  [more: string]: unknown;
}

interface Answer {
  name: string;
  options?: Options;
}

type Callback = (answer: Answer) => void;

/** Operations for which the page chooses the `type`. All others get a number there, which identifies their answer. */
const typedByPage: readonly string[] = [
  FILE_METHOD.setDir,
  FILE_METHOD.getDir,
  FILE_METHOD.openDir,
  FILE_METHOD.checkDiskSpace,
  FILE_METHOD.getLectureTotalCache,
  FILE_METHOD.removeLecture,
];

/** The answers of these operations are not logged, since they may be long. */
const silent: readonly string[] = [FILE_METHOD.readFile, FILE_METHOD.listDir, FILE_METHOD.getLectureTotalCache];

const CHANNEL = IpcFileManagerChannel.FileManagerChannel;

/** Uses a text, since the type may come back as a text or as a number. */
const keyOf = (name: string, { type }: Options = {}): string => `${name} ${type ?? ''}`;

/** Gives pages access to the client's files. Each callback is called once, with the whole answer. */
export function fileManagerOf(bus: KCefClientEmitOn) {
  return class FileManager {
    private readonly waiting = new Map<string, Callback[]>();

    constructor() {
      bus.on(CHANNEL, (data) => this.take(data as Answer));
    }

    setDir = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.setDir, options, cb);
    getDir = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.getDir, options, cb);
    openDir = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.openDir, options, cb);
    checkDiskSpace = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.checkDiskSpace, options, cb);
    getLectureTotalCache = (options: Options, cb: Callback): void =>
      this.ask(FILE_METHOD.getLectureTotalCache, options, cb);
    removeLecture = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.removeLecture, options, cb);
    createDir = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.createDir, options, cb);
    getPCPathConfig = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.getPcPathConfig, options, cb);
    readFile = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.readFile, options, cb);
    writeFile = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.writeFile, options, cb);
    deleteFile = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.deleteFile, options, cb);
    exists = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.exists, options, cb);
    listDir = (options: Options, cb: Callback): void => this.ask(FILE_METHOD.listDir, options, cb);

    private ask(name: FILE_METHOD, given: Options, callback: Callback): void {
      const options = typedByPage.includes(name) ? given : { ...given, type: clockKey() };
      const key = keyOf(name, options);
      this.waiting.set(key, [...(this.waiting.get(key) ?? []), callback]);
      // The log of the pages is sent to the school, so it must not hold the contents of files.
      write(name, { ...options, content: undefined });
      bus.emit(CHANNEL, { event: name, data: { options } }, { targetType: 'mainProcess' });
    }

    private take(answer: Answer): void {
      if (!silent.includes(answer.name)) write(answer);
      const key = keyOf(answer.name, answer.options);
      const callbacks = this.waiting.get(key) ?? [];
      this.waiting.delete(key);
      for (const callback of callbacks) callback(answer);
    }
  };
}
