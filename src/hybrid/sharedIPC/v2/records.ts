// Records that pages of the second generation send with their requests and get as answers.
import type { ViewQuery } from '@/enum/views';
import type { Rect } from '@/shell';

export interface StyleRequest extends ViewQuery {
  cssCode: string;
}

export interface ScreenshotRequest {
  /** "browserWindow" for the window's own page. Otherwise the id or the name chooses a view. */
  containerType?: string;
  containerId?: number;
  containerName?: string;
  /** Without it, the whole page. */
  rect?: Rect | null;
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
