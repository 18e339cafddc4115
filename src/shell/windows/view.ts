import { Page } from '../pages/page';
import type { PageServices } from '../pages/page';
import type { HostView, Rect, ViewOptions } from '../types';
import type { Window } from './window';

type WindowSize = [width: number, height: number];

export class View implements HostView {
  readonly page: Page;
  private rect: Rect;
  private sides = { width: false, height: false };
  private keepsShare = false;
  /** Where the view was last laid, and how large the window was then. The size is missing until it is known. */
  private laid: { rect: Rect; within?: WindowSize; isOutdated?: true };

  constructor(
    readonly window: Window,
    services: PageServices,
    options: ViewOptions,
  ) {
    this.page = new Page(window, services, options, false);
    this.rect = options.bounds ?? { x: 0, y: 0, width: 10, height: 10 };
    this.laid = { rect: this.rect, within: window.contentSize() };
  }

  isAttached(): boolean {
    return this.window.views().includes(this);
  }

  bounds(): Rect {
    return { ...this.rect };
  }

  setBounds({ x, y, width, height }: Rect): void {
    void this.lay({ x, y, width, height });
  }

  follow(sides: { width?: boolean; height?: boolean }): void {
    this.sides = { ...this.sides, ...sides };
    void this.lay(this.rect);
  }

  keepShare(): void {
    this.keepsShare = true;
    void this.lay(this.rect);
  }

  /**
   * When a window changes its size, its page may notice that first and lay its views anew before the client knows of the
   * change. So the window's document says to which size the new place belongs.
   */
  private async lay(rect: Rect): Promise<void> {
    const laid: View['laid'] = { rect };
    this.laid = laid;
    const size = await this.put(rect);
    laid.within = size ?? this.window.contentSize();
    if (laid.isOutdated && laid === this.laid) this.windowResized();
  }

  /** The window's size has changed. A side that follows it grows or shrinks by the same amount. */
  windowResized(): void {
    const { rect, within } = this.laid;
    if (!within) {
      this.laid.isOutdated = true;
      return;
    }
    const size = this.window.contentSize();
    if (this.keepsShare) return void this.put(scaled(rect, within, size));
    if (!this.sides.width && !this.sides.height) return;
    void this.put({
      ...rect,
      width: Math.max(0, rect.width + (this.sides.width ? size[0] - within[0] : 0)),
      height: Math.max(0, rect.height + (this.sides.height ? size[1] - within[1] : 0)),
    });
  }

  letClicksThrough(on: boolean): void {
    this.window.shell('letClicksThrough', this.page.name, on);
  }

  destroy(): void {
    this.window.removeView(this);
  }

  private put(rect: Rect): Promise<WindowSize | undefined> {
    this.rect = rect;
    return this.window.place(this);
  }
}

/** Each edge is scaled and rounded by itself, so that views that touch each other still do afterwards. */
function scaled({ x, y, width, height }: Rect, from: WindowSize, to: WindowSize): Rect {
  const [left, right] = [x, x + width].map((side) => Math.round((side * to[0]) / from[0]));
  const [top, bottom] = [y, y + height].map((side) => Math.round((side * to[1]) / from[1]));
  return { x: left, y: top, width: right - left, height: bottom - top };
}
