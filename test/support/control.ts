// What the client's control channel takes and answers.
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
  /** Those in sight, the lowest first. */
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
  /** Answers a PNG in base64. */
  picture: { args: { window: number; rect?: Rect }; answer: string };
  keys: { args: { page: number } & ({ text: string } | { keys: string }); answer: unknown };
  mouse: { args: { window: number; x: number; y: number; type?: string }; answer: unknown };
  /** An event of the system ("power", "network", "desktop", "plugin", "app") or of one of the client's own buses ("hub", "bus"). */
  raise: { args: { where: string; event: string; args?: unknown[] }; answer: unknown };
  /** Answers the next dialog. */
  dialog: { args: { answer: unknown }; answer: unknown };
  /** The boxes that were shown, the oldest first. */
  dialogs: { args: Record<never, never>; answer: { type: string; title: string; message?: string }[] };
  /** Ids of those who keep the display awake. */
  awake: { args: Record<never, never>; answer: number[] };
  /** Ends the process of a page, or that of a window's own document. */
  crash: { args: { page: number } | { window: number }; answer: unknown };
  /** The main process closes a window. */
  close: { args: { window: number }; answer: unknown };
  /** The browser is asked to close a window, as by its own cross. */
  cross: { args: { window: number }; answer: unknown };
  /** What the system was asked to open. */
  asked: { args: Record<never, never>; answer: Asked[] };
  /** The main process writes these values, then answers the one that is asked for. */
  store: { args: { set?: Record<string, unknown>; get?: string }; answer: unknown };
  /** A further window, with the page API of the first generation or another script; answered when its page has loaded. */
  open: { args: { url: string; script?: string }; answer: WindowInfo };
  /** Unpacks an archive by its extension. */
  unpack: { args: { archive: string; target: string; ignoreBase?: boolean }; answer: unknown };
  /** Lays the eye protection over a page, or takes it away. */
  eyeCare: { args: { page: number; on: boolean; seconds?: number }; answer: unknown };
  /** Writes a picture of a page and answers its path. */
  shoot: { args: { page: number; options?: object }; answer: string };
  quit: { args: Record<never, never>; answer: unknown };
}

export interface ControlEvent {
  event: string;
  [detail: string]: unknown;
}

export type ControlAnswer = { id: number; ok: true; result?: unknown } | { id: number; ok: false; error: string };
