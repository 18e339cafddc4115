import type { FILE_METHOD } from '@/enum/file';
import { IpcFileManagerChannel } from '@/enum/ipc';
import { FileManagerLog } from '@/logger';
import { isObject } from '@/utils/kinds';
import { type FileOptions, type FileReply, operations } from './operations';
import type { PageBus } from './pageBus';

export type { ExtraInformation, PageBus } from './pageBus';

const LONGEST_LIST = 20;

/** JSON for the log: of a file's content and of a long list only the length. Masking a megabyte holds the client up. */
const textOf = (value: unknown): string =>
  JSON.stringify(value, (name, member: unknown) => {
    if (member instanceof Error) return member.message;
    if (Array.isArray(member) && member.length > LONGEST_LIST) return `<${member.length}>`;
    const isContent = name === 'content' && (typeof member === 'string' || ArrayBuffer.isView(member));
    return isContent ? `<${typeof member === 'string' ? member.length : member.byteLength}>` : member;
  });

/** The files of the home page: each of its requests gets one answer. */
export class FileManager {
  constructor(private readonly bus: PageBus) {
    bus.onMainMessage((eventName, data) => {
      if (eventName === IpcFileManagerChannel.FileManagerChannel) return this.answer(data);
    });
  }

  /** Sends the reply with the options of the request, by which the page finds who waits for it. */
  send2JSAPI(event: string, data: FileReply, options: unknown): void {
    const reply = { ...data, options };
    FileManagerLog.info(`IpcFileManagerMain_end_{res: ${textOf(reply)}}`);
    this.bus.send2RenderProcess(event, reply, {});
  }

  private async answer(request: unknown): Promise<void> {
    FileManagerLog.info(`IpcFileManagerMain_start_{data: ${textOf(request)}}`);
    const { event, data } = isObject(request) ? request : {};
    const name = String(event);
    const options = isObject(data) ? data.options : undefined;
    const reply = await run(name, options).catch((error: unknown): FileReply => {
      FileManagerLog.error(`IpcFileManagerMain_${name}_{error: ${String(error)}}`);
      return { code: 500, name, data: {} };
    });
    this.send2JSAPI(IpcFileManagerChannel.FileManagerChannel, reply, options);
  }
}

async function run(name: string, options: unknown): Promise<FileReply> {
  if (!Object.hasOwn(operations, name)) return { code: 500, name, data: {} };
  const given = (options ?? {}) as Omit<FileOptions, 'config'> & { config?: object | null };
  return operations[name as FILE_METHOD]({ ...given, config: given.config ?? {} });
}
