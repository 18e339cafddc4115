// Records that pages of the second generation send with their requests and get as answers.

export interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Names a view. The name counts only if there is no id. */
export interface ViewQuery {
  id?: number;
  name?: string;
}

export interface ViewRequest extends ViewQuery {
  name: string;
  url?: string;
  urlSearch?: { search?: string; hash?: string };
  bounding?: Place;
  /** "UIBV" for an overlay. */
  type?: string;
  /** Id of a page of the window. The overlay is removed when that page is reloaded, crashes or ends. */
  endsWith?: number;
  /** The view only shows something: clicks and keys reach what lies below it. */
  isClickedThrough?: boolean;
  /** Only for an update: the view gets the keyboard now, and gives it back when it is hidden or ends. */
  takesKeys?: boolean;
  zIndex?: number;
  /** Name of the view to which this one belongs. */
  parentBVName?: string;
  sourceType?: number | string;
}

export interface StyleRequest extends ViewQuery {
  cssCode: string;
}

export interface ScreenshotRequest {
  /** "browserWindow" for the window's own page. Otherwise the id or the name chooses a view. */
  containerType?: string;
  containerId?: number;
  containerName?: string;
  /** Without it, the whole page. */
  rect?: Place | null;
  fileType?: string;
  saveTo?: string;
  fileName?: string;
}

/** A step from one page to another on the way into a room. */
export interface RoomMove {
  from: string;
  /** If it is empty, the next step. */
  to?: string;
  config?: { isSanLive?: boolean; backgroundColor?: string };
}

export interface StorageRequest {
  /** "write", "read" or "delete". */
  type: string;
  name: string;
  data?: unknown;
}

export interface ViewRecord {
  id: number;
  name: string;
  url: string;
  bounding: Place;
  zIndex?: number;
  /** Id of the window. */
  parentId: number;
  type?: string;
}

/** A record that a page has stored, as it was sent. */
export interface StoredRecord {
  type: 'write';
  name: string;
  data?: unknown;
}

export interface ProxyAnswer {
  errorTips: string;
  errNo?: unknown;
  /** What the school has answered. */
  data?: unknown;
}
