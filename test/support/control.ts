// The commands of the client's control channel, and their answers.
import type { Rect } from '@/shell';

export interface PageInfo {
  id: number;
  /** Number of the page, for `run` and `keys`. */
  pageId: number;
  url: string;
  title: string;
  bounds: Rect;
  visible: boolean;
}

export type ViewInfo = PageInfo;

export interface WindowInfo extends PageInfo {
  /** The visible views, the lowest first. */
  views: ViewInfo[];
}

export interface Asked {
  what: 'path' | 'address' | 'folder' | 'scheme';
  value: string;
}

/** Each command with its arguments and its answer. */
export interface Commands {
  windows: { args: Record<never, never>; answer: WindowInfo[] };
  run: { args: { page: number; code: string }; answer: unknown };
  /** Returns a PNG in base64. */
  picture: { args: { window: number; rect?: Rect }; answer: string };
  keys: { args: { page: number } & ({ text: string } | { keys: string }); answer: unknown };
  mouse: { args: { window: number; x: number; y: number; type?: string }; answer: unknown };
  /** Spreads two fingers. Returns how many times larger that has made the window. */
  pinch: { args: { window: number; x: number; y: number; on: 'screen' | 'pad' }; answer: number };
  /** Drags with a finger. Halfway, another one touches the window and moves, too. */
  swipe: { args: { window: number; x: number; y: number; right: number; down: number }; answer: unknown };
  /** Raises an event of the system ("power", "network", "desktop", "plugin", "app") or of an own bus ("hub", "bus"). */
  raise: { args: { where: string; event: string; args?: unknown[] }; answer: unknown };
  /** Answers the next dialog. */
  dialog: { args: { answer: unknown }; answer: unknown };
  /** The dialogs that were shown, the oldest first. */
  dialogs: { args: Record<never, never>; answer: { type: string; title: string; message?: string }[] };
  /** The ids of all requests that keep the display awake at the moment. */
  awake: { args: Record<never, never>; answer: number[] };
  /** Ends the process of a page, or that of a window's own document. */
  crash: { args: { page: number } | { window: number }; answer: unknown };
  /** Closes a window from the main process. */
  close: { args: { window: number }; answer: unknown };
  /** Asks the browser to close a window, as its own close button does. */
  cross: { args: { window: number }; answer: unknown };
  /** What the system was asked to open. */
  asked: { args: Record<never, never>; answer: Asked[] };
  /** Writes these values into the client's store, then returns the one that is asked for. */
  store: { args: { set?: Record<string, unknown>; get?: string }; answer: unknown };
  /** Opens a window with the first generation of the page API, or another script. The answer comes after the load. */
  open: { args: { url: string; script?: string }; answer: WindowInfo };
  /** Unpacks an archive. Its extension says of which kind it is. */
  unpack: { args: { archive: string; target: string; ignoreBase?: boolean }; answer: unknown };
  /** Turns the eye protection of a page on or off. */
  eyeCare: { args: { page: number; on: boolean; seconds?: number }; answer: unknown };
  /** Writes a picture of a page to a file and returns the file's path. */
  shoot: { args: { page: number; options?: object }; answer: string };
  quit: { args: Record<never, never>; answer: unknown };
}

export interface ControlEvent {
  event: string;
  [detail: string]: unknown;
}

export type ControlAnswer = { id: number; ok: true; result?: unknown } | { id: number; ok: false; error: string };
