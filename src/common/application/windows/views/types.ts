import type { ProcessGone, Rect } from '@/shell';
import type { LoadOptions } from '../open';

/** Names a view. An id decides alone; the name counts only without one. */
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
  /** It only shows something: clicks reach what lies below it, and with them the keys. */
  isClickedThrough?: boolean;
  /** Only reported back; the order in the window does not follow it. */
  zIndex?: number;
  /** Makes the view one that belongs to another. */
  parentBVName?: string;
  /** Kind of course-ware that the page shows. */
  sourceType?: number | string;
  /** Callers send it, and nothing follows from it: what a page may do depends on the view's kind, not on who asks. */
  webPreferences?: Record<string, unknown>;
}

export type ViewUpdate = ViewQuery & Pick<ViewOptions, 'bounding' | 'url' | 'isClickedThrough'>;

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

/** Where a message comes from and, for answers, how the sender is reached. */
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
