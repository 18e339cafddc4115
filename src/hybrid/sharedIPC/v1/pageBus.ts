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
  /** The page's end of the bus adds the sender's container. */
  options: EmitOptions & { _sourceID: number; _sourceContainer: string };
}

/**
 * The events that the main process knows, with checks of their data. It answers only the home page, under the same
 * name.
 */
export const eventsV1: Readonly<Record<string, Message>> = {
  /** An operation on files, with its options. The answer has its result, its name and the same options. */
  FileManagerChannel: { args: [record({ event: text, data: record({}) })] },
  /** Lessons for offline use. The answer is {event: "return_call", data: {subEvent, data}}. */
  IpcLectureDownloadChannel: { args: [record({ event: text, data: anything })] },
};

/** For events of any other name. */
export const otherEvent: Message = { args: [] };
