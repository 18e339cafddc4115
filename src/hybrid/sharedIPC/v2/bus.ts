import { ContainerManagerIpcEvent } from '@/enum/baseContainer';
import { IpcMainOnChannel } from '@/enum/ipc';
import { AISignalPlayerIpcEvent, SignalManagerIpcEvent, SignalPlayerIpcEvent } from '@/enum/signal';
import { anything, type Check, type Message, record, text } from '../contract';

/** Events between the pages of a room window and the main process. */
export const BUS = IpcMainOnChannel.EV2Emit;

/**
 * The receivers of an event. Without a target, all pages get the event. If the window's own page has sent it, only that
 * page does.
 */
export interface BusTarget {
  targetType?: 'browserWindow' | 'browserView' | 'mainProcess';
  /** "parent" for the window's own page, "mainProcess", or the name of a view. "ROOM" also means "room". */
  targetName?: string;
  /** Id of a view's page. */
  targetId?: number;
  [more: string]: unknown;
}

/** Where the sender expects the answer, if it wants one. */
export interface Callback {
  channel: string;
}

export interface EmitMessage {
  eventName: string;
  data?: unknown;
  options: BusTarget & { _sourceID: number; _sourceContainer: string; _callback?: Callback };
}

/** What a receiver gets in addition to the data. */
export interface ExtInfo {
  sourceContainer: string;
  /** Id of the sending page. */
  sourceID: number;
  _callback?: Callback;
}

const emitMessage = (value: unknown): value is EmitMessage => record({ eventName: text, options: record({}) })(value);

export const busEntry: Message = { args: [emitMessage] };

const event = (data: Check<unknown> = anything): Message => ({ args: [data] });

/** A signal's number, and the page that wants it. */
const registration = record({ cbKey: anything, containerType: text, containerID: anything });

/** The events that the main process knows, with checks of their data. */
export const mainEventsV2: Readonly<Record<string, Message>> = {
  /** The room page's answer to an update of its lecture. */
  RoomRenderUpdate2Main: event(),
  /** {cbKey, data: {name, type}}: a page wants a container closed. */
  [ContainerManagerIpcEvent.ENSURE_CLOSE]: event(record({ cbKey: anything, data: record({}) })),
  /** The times of the media that is playing. */
  [SignalPlayerIpcEvent.UPDATE]: event(),
  [SignalPlayerIpcEvent.SEEK]: event(),
  [SignalPlayerIpcEvent.GET_DATA]: event(),
  /** {timeStamp, createTime, ntpOffset} */
  [SignalPlayerIpcEvent.SYNC_MEDIA_TIMESTAMP]: event(record({})),
  [SignalManagerIpcEvent.REGISTER_EVENT]: event(registration),
  [SignalManagerIpcEvent.UNREGISTER_EVENT]: event(registration),
  [AISignalPlayerIpcEvent.AI_GET_SIGNALIST]: event(),
  [AISignalPlayerIpcEvent.AI_GET_ROOM_CONTAINER]: event(),
  [AISignalPlayerIpcEvent.AI_GET_VIDEO_THUMBNAIL]: event(),
  /** {action, data} */
  [AISignalPlayerIpcEvent.AI_PLAY_ACTION]: event(record({})),
};

export const otherMainEvent: Message = { args: [] };
