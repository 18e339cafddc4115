// Finds the current anchor of a scroll area while the pupil scrolls. All edges are relative to the window.

export interface Edges {
  top: number;
  bottom: number;
}

/** What the scroll area offers to its parent component. */
export interface AnchorScroller {
  /** Collects the anchors again. The first one becomes current. */
  initObserver(): void;
  scrollToIndex(index: number, animate?: boolean, done?: () => void): void;
  /** The heights that determine how much space the last anchor needs below it to reach the top. */
  measure(): { area: number; lastAnchor: number };
}

/** How far below the area's top an anchor is placed, and how far above the top it may move and still be current. */
export const ANCHOR_MARGIN = 10;

export interface Sighting extends Edges {
  index: number;
  /** The anchor's top at the previous report. */
  formerTop: number;
  /** The top of the previous anchor. */
  topOfPrevious?: number;
}

/** Returns the current anchor after one has come into view or left it, partly or completely. */
export function afterSighting(current: number, seen: Sighting, area: Edges): number {
  const { index, top, bottom, formerTop, topOfPrevious = Infinity } = seen;
  if (top < formerTop) return top <= area.top ? Math.max(current, index) : current;
  if (top >= area.top && bottom < area.bottom) return Math.min(current, index);
  return top > formerTop && top >= area.bottom && topOfPrevious <= area.top ? index - 1 : current;
}

/** Returns the current anchor when the scrolling has stopped. A fast scroll can pass anchors without a report. */
export function afterScroll(current: number, anchors: readonly Edges[], area: Edges): number {
  const hasPassed = ({ top, bottom }: Edges) => top < area.top - ANCHOR_MARGIN && bottom < area.bottom;
  let index = current;
  while (index > 0 && anchors[index - 1].top >= area.top) index--;
  while (index < anchors.length - 1 && hasPassed(anchors[index])) index++;
  return index;
}
