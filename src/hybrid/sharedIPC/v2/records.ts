// Records that pages of the second generation send with their requests and get as answers.

export interface Place {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Names a view. An id decides alone; the name counts only without one. */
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
  /** Id of a page of the window: the overlay goes when that page is reloaded, crashes or ends. */
  endsWith?: number;
  /** It only shows something: clicks reach what lies below it, and with them the keys. */
  isClickedThrough?: boolean;
  zIndex?: number;
  /** Makes it a view that belongs to another. */
  parentBVName?: string;
  sourceType?: number | string;
}

export interface StyleRequest extends ViewQuery {
  cssCode: string;
}

export interface ScreenshotRequest {
  /** "browserWindow" for the window's own page; otherwise id or name choose a view. */
  containerType?: string;
  containerId?: number;
  containerName?: string;
  /** The whole page when absent. */
  rect?: Place | null;
  fileType?: string;
  saveTo?: string;
  fileName?: string;
}

/** From one page of the way into a room to another. */
export interface RoomMove {
  from: string;
  /** The next step when empty. */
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
