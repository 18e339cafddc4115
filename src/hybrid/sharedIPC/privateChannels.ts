// What the page objects themselves need of the main process. Pages do not see these channels.
import type { RuntimeConfig } from '@/config/runtimeTypes';
import {
  anything,
  type Arguments,
  type Check,
  type Checked,
  type Checks,
  type Entry,
  listOf,
  record,
  shape,
  text,
} from './contract';

/** Its members hold the checks of the arguments, in their order, by the way in which the channel is used. */
export interface PrivateChannel extends Entry {
  /** The page goes on, and hears nothing. */
  readonly told?: Checks;
  /** The page gets the answer later. */
  readonly asked?: Checks;
  /** The page stands still until it has the answer. */
  readonly sync?: Checks;
  /** What the page gets. */
  readonly answer?: Check<unknown>;
  /** The main process speaks to pages. */
  readonly heard?: Checks;
}

type Table = Readonly<Record<string, PrivateChannel>>;

/** The persistent store. Keys are texts, with dots before members. */
export const storeChannels = {
  'localData/read': { sync: [listOf(text)], answer: shape<unknown[]> },
  /** Answered true once the value is kept. */
  'localData/write': { asked: [text, anything], answer: shape<boolean> },
  'localData/remove': { asked: [text], answer: shape<boolean> },
  /** The key of a value that somebody else has changed. */
  'localData/changed': { heard: [text] },
} as const satisfies Table;

/** An entry of a page's storage; null removes it. */
export interface StorageChange {
  key: string;
  val: string | null;
}

/** The storage of the home window's pages, which follows from the online page to the offline one and back. */
export const homeStorageChannels = {
  /** Before the page's first script: the changes that its storage is to begin with. */
  'homeStorage/take': { sync: [], answer: shape<StorageChange[] | null> },
  /** The same of the entries that the client keeps itself. */
  'homeStorage/kept': { sync: [], answer: shape<StorageChange[] | null> },
  /** All entries of the offline page, after these changes. */
  'homeStorage/begun': { told: [listOf(record({ key: text, val: text }))] },
} as const satisfies Table;

// Nothing is found under odd ones.
const kind = shape<number>;
const room = shape<string | number>;

/** What a lesson's data in a page finds in the main process only. */
export const lessonChannels = {
  'commonData/runtimeConfig': { sync: [], answer: shape<Readonly<RuntimeConfig>> },
  'commonData/getAllRules': { sync: [], answer: anything },
  'commonData/getThemePath': { sync: [kind, room], answer: shape<string | undefined> },
  /** The first argument names the file. */
  'commonData/getThemeFileById': { asked: [shape<string>, kind, room], answer: anything },
} as const satisfies Table;

/** What does not change while the client runs, as far as players and media devices need it. */
export interface MediaFacts {
  isMac: boolean;
  /** Model of the first processor. */
  device: string;
  osVersion: string;
  appOs: string;
  appName: string;
  appVersionCode: string | number;
  disableEncryplog?: unknown;
  disableNewPlayerCache: boolean;
  /** Takes the place of both stream-media servers. */
  streamDomain?: string;
  /** The stream-media server where no cloud rule names one. */
  defaultStreamServer: string;
  logsPath: string;
  /** Address of the volume meter's worklet. */
  processorFile: string;
}

/** The system's ids of its sound devices, by the names that people see. */
export interface SoundDeviceIds {
  microphones: Record<string, string>;
  speakers: Record<string, string>;
  /** Ids of the default devices, where the browser does not know them. */
  chosen: string[];
}

const device = record({ deviceId: text });

/** What players and media devices, which live in the page, need. */
export const mediaChannels = {
  'media/facts': { sync: [], answer: shape<MediaFacts> },
  /** Of the asking page, which from then on counts as one that plays. */
  'media/processId': { asked: [], answer: shape<number> },
  'media/soundDeviceIds': { asked: [], answer: shape<SoundDeviceIds> },
  'media/getVolume': { asked: [], answer: shape<number> },
  /** Answered with "success", or with what went wrong. */
  'media/setDefaultMic': { asked: [device], answer: shape<string> },
  'media/setDefaultSpk': { asked: [device], answer: shape<string> },
} as const satisfies Table;

/** What the plug-ins that live in a page need. Course-ware has no business with the pupil's lessons and files. */
export const pluginChannels = {
  /** The path of a kept lesson's playlist. The answer is the path of a playlist that can be played, or "". */
  'plugins/lesson': { asked: [text], answer: shape<string>, from: ['builtin', 'school'] },
  /** The bytes of a picture and its path. Fails when the picture is not written. */
  'plugins/picture': { asked: [anything, text], answer: shape<void>, from: ['builtin', 'school'] },
} as const satisfies Table;

export const windowOperations = ['close', 'focus', 'center', 'setFullScreen', 'setResizable'] as const;
export type WindowOperation = (typeof windowOperations)[number];
export type WindowEvent = 'show' | 'hide';

const operation = (value: unknown): value is WindowOperation => windowOperations.includes(value as WindowOperation);

/** The page, its frames and its window. */
export const pageChannels = {
  /** A frame inside a page wants to hear what is for the whole page. */
  'pageObject/frameListens': { told: [] },
  /** From a frame of another host to its page: key of the call, action and parameters for `h5PluginAction`. */
  'parent/call': { told: [anything, text, anything], heard: [anything, text, anything] },
  /** Back to the frames: that key, and what the page has given to the callback. */
  'parent/answer': { told: [anything, anything], heard: [anything, anything] },
  /** An operation of the window that shows the page, and its argument. */
  currentWindow: { told: [operation, anything] },
  /** From then on the page is told when its window is shown and hidden. */
  'currentWindow/watch': { told: [] },
  'currentWindow/event': { heard: [shape<WindowEvent>] },
  /** The kind of a page whose process the crash reporter should watch. */
  crashReport: { told: [text] },
} as const satisfies Table;

type All = typeof storeChannels &
  typeof homeStorageChannels &
  typeof lessonChannels &
  typeof mediaChannels &
  typeof pluginChannels &
  typeof pageChannels;

type Way = 'told' | 'asked' | 'sync' | 'heard';
type Using<By extends Way> = { [Name in keyof All]: All[Name] extends Record<By, Checks> ? Name : never }[keyof All];
/** What is sent on a channel. */
export type Sent<Name extends keyof All, By extends Way> =
  All[Name] extends Record<By, infer Args extends Checks> ? Arguments<Args> : never;
type AnswerOf<Row> = Row extends { answer: infer Answer } ? Checked<Answer> : void;

/** The page's messenger, with the types of these channels. */
export interface PrivateMessenger {
  send<Name extends Using<'told'>>(channel: Name, ...args: Partial<Sent<Name, 'told'>>): void;
  invoke<Name extends Using<'asked'>>(channel: Name, ...args: Sent<Name, 'asked'>): Promise<AnswerOf<All[Name]>>;
  callSync<Name extends Using<'sync'>>(channel: Name, ...args: Sent<Name, 'sync'>): AnswerOf<All[Name]>;
  on<Name extends Using<'heard'>>(channel: Name, listener: (...args: Sent<Name, 'heard'>) => void): () => void;
}

type HandlerOf<Sender, Row> = Row extends { told: infer Args extends Checks }
  ? (sender: Sender, ...args: Arguments<Args>) => void
  : Row extends { asked: infer Args extends Checks }
    ? (sender: Sender, ...args: Arguments<Args>) => AnswerOf<Row> | Promise<AnswerOf<Row>>
    : Row extends { sync: infer Args extends Checks }
      ? (sender: Sender, ...args: Arguments<Args>) => AnswerOf<Row>
      : never;

/** A handler for each channel of a table on which pages speak. */
export type PrivateHandlers<Sender, Channels> = {
  [
    Name in keyof Channels as Channels[Name] extends { told: unknown } | { asked: unknown } | { sync: unknown }
      ? Name
      : never
  ]: HandlerOf<Sender, Channels[Name]>;
};
