import { Page } from '../pages/page';
import type { PageServices } from '../pages/page';
import type { HostView, Rect, ViewOptions } from '../types';
import type { Window } from './window';

export class View implements HostView {
  readonly page: Page;
  private rect: Rect;
  private sides = { width: false, height: false };
  private known: [number, number];
  /** For a view that keeps its relative place: where it lay, and how large the window was then. */
  private share: { rect: Rect; of: [width: number, height: number] } | null = null;

  constructor(
    readonly window: Window,
    services: PageServices,
    options: ViewOptions,
  ) {
    this.page = new Page(window, services, options, false);
    this.rect = options.bounds ?? { x: 0, y: 0, width: 10, height: 10 };
    this.known = window.contentSize();
  }

  isAttached(): boolean {
    return this.window.views().includes(this);
  }

  bounds(): Rect {
    return { ...this.rect };
  }

  setBounds({ x, y, width, height }: Rect): void {
    this.put({ x, y, width, height });
    if (this.share) this.keepShare();
  }

  follow(sides: { width?: boolean; height?: boolean }): void {
    this.sides = { ...this.sides, ...sides };
    this.known = this.window.contentSize();
  }

  keepShare(): void {
    this.share = { rect: this.rect, of: this.window.contentSize() };
  }

  /** The window's size has changed. A side that follows it grows or shrinks by the same amount. */
  windowResized(): void {
    const [width, height] = this.window.contentSize();
    if (this.share) return this.put(scaled(this.share.rect, this.share.of, [width, height]));
    const [before, beforeHeight] = this.known;
    this.known = [width, height];
    if (!this.sides.width && !this.sides.height) return;
    this.put({
      ...this.rect,
      width: Math.max(0, this.rect.width + (this.sides.width ? width - before : 0)),
      height: Math.max(0, this.rect.height + (this.sides.height ? height - beforeHeight : 0)),
    });
  }

  letClicksThrough(on: boolean): void {
    this.window.shell('letClicksThrough', this.page.name, on);
  }

  destroy(): void {
    this.window.removeView(this);
  }

  private put(rect: Rect): void {
    this.rect = rect;
    this.window.place(this);
  }
}

/** Each edge is scaled and rounded by itself, so that views that touch each other still do afterwards. */
function scaled({ x, y, width, height }: Rect, from: [number, number], to: [number, number]): Rect {
  const [left, right] = [x, x + width].map((side) => Math.round((side * to[0]) / from[0]));
  const [top, bottom] = [y, y + height].map((side) => Math.round((side * to[1]) / from[1]));
  return { x: left, y: top, width: right - left, height: bottom - top };
}
