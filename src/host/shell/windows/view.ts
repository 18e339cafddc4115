import { Page } from '../pages/page';
import type { PageServices } from '../pages/page';
import type { HostView, PageOptions, Rect } from '../types';
import type { Window } from './window';

export class View implements HostView {
  readonly page: Page;
  private rect: Rect;
  private sides = { width: false, height: false };
  private known: [number, number];

  constructor(
    readonly window: Window,
    services: PageServices,
    options: PageOptions & { bounds?: Rect },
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
    this.rect = { x, y, width, height };
    this.window.place(this);
  }

  follow(sides: { width?: boolean; height?: boolean }): void {
    this.sides = { ...this.sides, ...sides };
    this.known = this.window.contentSize();
  }

  /** The window has another size; a side that follows grows by the same amount. */
  windowResized(): void {
    const [width, height] = this.window.contentSize();
    const [before, beforeHeight] = this.known;
    this.known = [width, height];
    if (!this.sides.width && !this.sides.height) return;
    this.setBounds({
      ...this.rect,
      width: Math.max(0, this.rect.width + (this.sides.width ? width - before : 0)),
      height: Math.max(0, this.rect.height + (this.sides.height ? height - beforeHeight : 0)),
    });
  }

  destroy(): void {
    this.window.removeView(this);
  }
}
