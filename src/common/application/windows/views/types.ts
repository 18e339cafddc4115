import type { ProcessGone, Rect } from '@/shell';
import type { LoadOptions } from '../open';

/** Names a view by its id, or by its name if there is no id. */
export interface ViewQuery {
  id?: number;
  name?: string;
}

export interface ViewOptions {
  /** No two views of a window share a name. */
  name: string;
  /** An address of the web, or a local path. */
  url?: string;
  urlSearch?: LoadOptions;
  bounding?: Rect;
  /** "UIBV" keeps the view above the ordinary ones. */
  type?: string;
  /** Id of a page of the window: the overlay goes when that page is reloaded, crashes or ends. */
  endsWith?: number;
  /** The view only shows something. Clicks go to what lies below it, and so do the keys. */
  isClickedThrough?: boolean;
  /** Only reported back. It does not change the order in the window. */
  zIndex?: number;
  /** Name of the view that this one belongs to. */
  parentBVName?: string;
  /** Kind of course-ware that the page shows. */
  sourceType?: number | string;
  /** Callers send it, but it has no effect: what a page may do depends on the kind of its view. */
  webPreferences?: Record<string, unknown>;
}

export interface EyeModeOptions {
  isOpen: boolean;
  /** Red, green and blue, "202,239,209". */
  color?: string;
}

export interface ViewUpdate extends ViewQuery, Pick<ViewOptions, 'bounding' | 'url' | 'isClickedThrough'> {
  /** The view gets the keyboard now, and gives it back when it is hidden or ends. */
  takesKeys?: boolean;
}

export interface ViewInfo {
  id: number;
  name: string;
  url: string;
  bounding: Rect;
  zIndex?: number;
  /** Id of the window. */
  parentId: number;
  type?: string;
}

/** The process of a page has ended. `name` is the view's, or "mainWindow" for the page of the room window. */
export interface CrashNotice extends ProcessGone {
  name: string;
  type: 'browserWindow' | 'browserView';
}

/** Where a message comes from, and where an answer to it goes. */
export type MessageInfo = Record<string, unknown>;

export interface MessageTarget {
  targetName?: string;
  targetId?: number;
}

/** A view that another service lays on the window itself. */
export interface OtherView {
  id: number;
  name?: string;
  bounding?: Rect;
  zIndex?: number;
  url?: string;
}
