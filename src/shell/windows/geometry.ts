import type { Rect, Size } from '../types';

/**
 * The browser's border around a window's page, both sides together. Rectangles of windows do not include it. This is the
 * one on Linux. `Windows` measures those of other systems.
 */
export const border: Size = { width: 8, height: 8 };

export interface Limits {
  min: Size;
  max: Size;
}

/** Gives a window the allowed size that is nearest to its own. None is larger than the area. */
export function limited(rect: Rect, { min, max }: Limits, area: Size): Rect {
  const limit = (side: 'width' | 'height'): number => {
    const wanted = Math.max(1, min[side], Math.min(max[side], Math.round(rect[side])));
    return Math.min(wanted, area[side] - border[side]);
  };
  return { ...rect, width: limit('width'), height: limit('height') };
}

/** Moves a window so that all of it lies in the area. */
export function within(rect: Rect, area: Rect): Rect {
  const limit = (at: number, start: number, room: number): number => Math.max(start, Math.min(at, start + room));
  return {
    ...rect,
    x: limit(rect.x, area.x, area.width - rect.width - border.width),
    y: limit(rect.y, area.y, area.height - rect.height - border.height),
  };
}

export function centered(rect: Rect, area: Rect): Rect {
  const x = Math.round(area.x + (area.width - rect.width) / 2);
  const y = Math.round(area.y + (area.height - rect.height) / 2);
  return within({ ...rect, x, y }, area);
}
