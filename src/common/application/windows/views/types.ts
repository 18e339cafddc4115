import type { ProcessGone, Rect } from '@/shell';

export interface EyeModeOptions {
  isOpen: boolean;
  /** Red, green and blue, "202,239,209". */
  color?: string;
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
