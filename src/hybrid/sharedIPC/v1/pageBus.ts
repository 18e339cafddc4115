import { anything, record, text } from '../checks';
import type { Message } from '../contract';

/** Events between the pages of the first generation and the main process. */
export const PAGE_BUS = 'KCEFEmit';

export interface EmitOptions {
  targetType?: 'browserWindow' | 'browserView' | 'mainProcess';
  /** "parent", "mainProcess" or the name of a view. */
  targetName?: string;
  targetId?: number;
  [more: string]: unknown;
}

export interface EmitMessage {
  eventName: string;
  data: unknown;
  /** With the sender's container, which the page's end of the bus fills in. */
  options: EmitOptions & { _sourceID: number; _sourceContainer: string };
}

/** Events that the main process knows, with their data. It answers under the same name, to the home page alone. */
export const eventsV1: Readonly<Record<string, Message>> = {
  /** An operation on files and its options; answered with its result, its name and the same options. */
  FileManagerChannel: { args: [record({ event: text, data: record({}) })] },
  /** Lessons for offline use; answered with {event: "return_call", data: {subEvent, data}}. */
  IpcLectureDownloadChannel: { args: [record({ event: text, data: anything })] },
};

/** Events of other names are for whoever listens. */
export const otherEvent: Message = { args: [] };
