// The views of a room window, as pages ask for them and as the client makes them.
import type { Rect } from '@/shell';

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
  /** What follows the path of a local page. Web addresses contain it themselves. */
  urlSearch?: { search?: string; hash?: string };
  bounding?: Rect;
  /** "UIBV" for an overlay, which stays above the ordinary views. */
  type?: string;
  /** Id of a page of the window. The overlay is removed when that page is reloaded, crashes or ends. */
  endsWith?: number;
  /** The view only shows something: clicks and keys reach what lies below it. */
  isClickedThrough?: boolean;
  /** Only reported back. It does not change the order in the window. */
  zIndex?: number;
  /** Name of the view to which this one belongs. */
  parentBVName?: string;
  /** Kind of course-ware that the page shows. */
  sourceType?: number | string;
  /** Callers send it, but it has no effect: what a page may do depends on the kind of its view. */
  webPreferences?: Record<string, unknown>;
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
