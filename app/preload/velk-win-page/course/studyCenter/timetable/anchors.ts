// Which anchor of a scroll area is the current one, as the pupil scrolls. All edges are measured in the window.

export interface Edges {
  top: number;
  bottom: number;
}

/** What the scroll area offers to its owner. */
export interface AnchorScroller {
  /** Collects the anchors anew; the first becomes current. */
  initObserver(): void;
  scrollToIndex(index: number, animate?: boolean, done?: () => void): void;
  /** The heights that say how much room the last anchor needs below it to reach the top. */
  measure(): { area: number; lastAnchor: number };
}

/** How far below the area's top an anchor is put, and how far above it one may slip and stay current. */
export const ANCHOR_MARGIN = 10;

export interface Sighting extends Edges {
  index: number;
  /** Its top at the report before. */
  formerTop: number;
  /** The top of the anchor before it. */
  topOfPrevious?: number;
}

/** After an anchor has come into or gone out of sight, in part or whole. */
export function afterSighting(current: number, seen: Sighting, area: Edges): number {
  const { index, top, bottom, formerTop, topOfPrevious = Infinity } = seen;
  if (top < formerTop) return top <= area.top ? Math.max(current, index) : current;
  if (top >= area.top && bottom < area.bottom) return Math.min(current, index);
  return top > formerTop && top >= area.bottom && topOfPrevious <= area.top ? index - 1 : current;
}

/** When the scrolling has come to rest. A fast scroll passes anchors without a report, in either direction. */
export function afterScroll(current: number, anchors: readonly Edges[], area: Edges): number {
  const hasPassed = ({ top, bottom }: Edges) => top < area.top - ANCHOR_MARGIN && bottom < area.bottom;
  let index = current;
  while (index > 0 && anchors[index - 1].top >= area.top) index--;
  while (index < anchors.length - 1 && hasPassed(anchors[index])) index++;
  return index;
}
