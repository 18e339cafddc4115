import type { FILE_METHOD } from '@/enum/file';
import { IpcFileManagerChannel } from '@/enum/ipc';
import { FileManagerLog } from '@/logger';
import { isObject } from '@/utils/kinds';
import { type FileOptions, type FileReply, operations } from './operations';

/** What a page's message says of its sender. */
export interface ExtraInformation {
  sourceContainer?: string;
  sourceID?: unknown;
}

/** The main process's end of the bus between it and the home page. */
export interface PageBus {
  /** Hears every message of a page to the main process, in order. */
  onMainMessage(callback: (eventName: string, data: unknown, extInfo: ExtraInformation) => unknown): void;
  /** Sends to the page of the home window. Without that window, the message is dropped. */
  send2RenderProcess(eventName: string, data: unknown, extInfo: object): void;
}

const LONGEST_LIST = 20;

/**
 * The JSON for the log has only the length of contents and long lists: masking a megabyte takes the client too long.
 */
const textOf = (value: unknown): string =>
  JSON.stringify(value, (name, member: unknown) => {
    if (member instanceof Error) return member.message;
    if (Array.isArray(member) && member.length > LONGEST_LIST) return `<${member.length}>`;
    const isContent = name === 'content' && (typeof member === 'string' || ArrayBuffer.isView(member));
    return isContent ? `<${typeof member === 'string' ? member.length : member.byteLength}>` : member;
  });

/** Works on files for the home page. Each request gets one reply. */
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
