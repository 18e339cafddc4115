import { anything, type Message, record, text } from '../contract';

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

/**
 * The events that the main process knows, with checks of their data. It answers under the same name, and only the home
 * page.
 */
export const eventsV1: Readonly<Record<string, Message>> = {
  /** An operation on files and its options; answered with its result, its name and the same options. */
  FileManagerChannel: { args: [record({ event: text, data: record({}) })] },
  /** Lessons for offline use; answered with {event: "return_call", data: {subEvent, data}}. */
  IpcLectureDownloadChannel: { args: [record({ event: text, data: anything })] },
};

/** For events of any other name. */
export const otherEvent: Message = { args: [] };
