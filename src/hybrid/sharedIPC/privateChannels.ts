// The channels through which the page objects reach the main process. Pages do not see them.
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

/** The member tells how the channel is used. It contains the checks of the arguments in their order. */
export interface PrivateChannel extends Entry {
  /** The page does not wait, and gets no answer. */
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

/** The persistent store. A key is text; dots separate its parts. */
export const storeChannels = {
  'localData/read': { sync: [listOf(text)], answer: shape<unknown[]> },
  /** The answer is true once the value has been stored. */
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

const entry = record({ key: text, val: text });

/**
 * The storage of the pages in the home window. The client carries it from the online page to the offline page and back. The
 * last two also serve the players, which share the offline page's storage.
 */
export const homeStorageChannels = {
  /** The changes to make in the page's storage before its first script runs. */
  'homeStorage/take': { sync: [], answer: shape<StorageChange[] | null> },
  /** The same for the entries that the client keeps itself. */
  'homeStorage/kept': { sync: [], answer: shape<StorageChange[] | null> },
  /** The pupil who has signed in, and the entries of the pupil before. The answer replaces them. */
  'homeStorage/pupil': { sync: [text, listOf(entry)], answer: shape<StorageChange[] | null> },
  /** All entries of the offline page after these changes. */
  'homeStorage/begun': { told: [listOf(entry)] },
  /** Keys and values for which built-in pages have found no room in their storage. */
  'homeStorage/unstored': { sync: [], answer: shape<[string, string][]>, from: ['builtin'] },
  /** Such a key, and its value. Without one, the page has stored or removed the entry. */
  'homeStorage/outgrown': { told: [text, shape<string | undefined>], from: ['builtin'] },
} as const satisfies Table;

// No check is needed: with a wrong kind or room, the client finds nothing.
const kind = shape<number>;
const room = shape<string | number>;

/** What only the main process can add to a lesson's data in a page. */
export const lessonChannels = {
  'commonData/runtimeConfig': { sync: [], answer: shape<Readonly<RuntimeConfig>> },
  'commonData/getAllRules': { sync: [], answer: anything },
  'commonData/getThemePath': { sync: [kind, room], answer: shape<string | undefined> },
  /** The first argument names the file. */
  'commonData/getThemeFileById': { asked: [shape<string>, kind, room], answer: anything },
} as const satisfies Table;

/** Facts that players and media devices need. They do not change while the client runs. */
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
  /** Replaces both stream-media servers. */
  streamDomain?: string;
  /** The stream-media server to use if no cloud rule names one. */
  defaultStreamServer: string;
  logsPath: string;
  /** Address of the volume meter's worklet. */
  processorFile: string;
}

/** The system's ids of its sound devices, by the names that people see. */
export interface SoundDeviceIds {
  microphones: Record<string, string>;
  speakers: Record<string, string>;
  /** Ids of the default devices, if the browser does not know them. */
  chosen: string[];
}

const device = record({ deviceId: text });

/** The channels for players and media devices, which live in the page. */
export const mediaChannels = {
  'media/facts': { sync: [], answer: shape<MediaFacts> },
  /** The process of the asking page. From then on, the page counts as one that plays. */
  'media/processId': { asked: [], answer: shape<number> },
  'media/soundDeviceIds': { asked: [], answer: shape<SoundDeviceIds> },
  'media/getVolume': { asked: [], answer: shape<number> },
  /** The answer is "success", or a text that says what went wrong. */
  'media/setDefaultMic': { asked: [device], answer: shape<string> },
  'media/setDefaultSpk': { asked: [device], answer: shape<string> },
} as const satisfies Table;

/**
 * The channels for plug-ins that live in a page. Course-ware may not use them: the pupil's lessons and files are not
 * its business.
 */
export const pluginChannels = {
  /** The path of a kept lesson's playlist. The answer is the path of a playlist that can be played, or "". */
  'plugins/lesson': { asked: [text], answer: shape<string>, from: ['builtin', 'school'] },
  /** The bytes of a picture and its path. The call fails if the picture cannot be written. */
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
  /** The answer to the frames: the same key, and what the page has given to the callback. */
  'parent/answer': { told: [anything, anything], heard: [anything, anything] },
  /** From a framed document to its page, which thereby knows that the document may call: see `framedCallers`. */
  'frame/key': { told: [text], heard: [text] },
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

/** A handler for each channel of a table, except those on which only the main process speaks. */
export type PrivateHandlers<Sender, Channels> = {
  [
    Name in keyof Channels as Channels[Name] extends { told: unknown } | { asked: unknown } | { sync: unknown }
      ? Name
      : never
  ]: HandlerOf<Sender, Channels[Name]>;
};
